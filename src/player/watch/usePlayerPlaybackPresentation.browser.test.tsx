import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { EpgWindowRetryError } from '../../epg/archive/EpgWindowRetryError';
import type { EpgRecord } from '../../library/epgTypes';
import type { PlaybackPresentationInput } from './usePlayerPlaybackPresentation';

installShellDevice(androidTv());
await import('../../core/i18n/translationService');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { IPTVEpgLibraryContext, IPTVGuideContext } = await import('../../state/contexts/iptvContexts');
const { usePlayerPlaybackPresentation } = await import('./usePlayerPlaybackPresentation');

const channel = { id: 'tv:live:1', libraryKey: 'tv:live:1', name: 'One' };
const catchup = { channelId: channel.id, startMs: 0, endMs: 10, durationMs: 10 };
const recording = {
  canSeek: true,
  currentChannel: channel,
  currentStream: { id: 'past', name: 'Yesterday', catchup },
  videoMetadata: null,
} as unknown as PlaybackPresentationInput;

let next: string | undefined;
function Player({ played }: { played: PlaybackPresentationInput }) {
  next = usePlayerPlaybackPresentation(played).nextProgram?.title;
  return null;
}

const news = { id: 'n', channelId: channel.id, title: 'News', description: '', start: 10, end: 20 };

/** Gives what shows it with another record of what is on now. */
function play(loadEpgWindowForChannels: () => Promise<EpgRecord>, played = recording) {
  next = undefined;
  const root = createRoot(document.createElement('div'));
  onTestFinished(() => root.unmount());
  return (epg: EpgRecord) =>
    flushSync(() =>
      root.render(
        <ShellStage profiles={[]}>
          <IPTVGuideContext value={{ loadEpgWindowForChannels } as never}>
            <IPTVEpgLibraryContext value={{ epg } as never}>
              <Player played={played} />
            </IPTVEpgLibraryContext>
          </IPTVGuideContext>
        </ShellStage>,
      ),
    );
}

test('a recording says what came after it, also when the guide is read while it plays', async () => {
  let guide: EpgRecord = {};
  let reads = 0;
  const show = play(async () => {
    reads += 1;
    return guide;
  });
  show({});
  await expect.poll(() => reads).toBe(1);
  guide = { [channel.id]: [news] };
  show({});
  await expect.poll(() => next).toBe('News');
});

test('a recording says what came after it as soon as the server has told of it', async () => {
  let hasCome = false;
  const show = play(async () => {
    if (hasCome) return { [channel.id]: [news] };
    hasCome = true;
    throw new EpgWindowRetryError({}, Date.now());
  });
  show({});
  await expect.poll(() => next).toBe('News');
});

test('a channel whose portal has refused to tell its guide is asked for again', async () => {
  let questions = 0;
  const live = { ...recording, canSeek: false, currentStream: { id: channel.id, name: 'One' } };
  const show = play(
    async () => {
      questions += 1;
      if (questions === 1) throw new EpgWindowRetryError({}, Date.now());
      return {};
    },
    live as unknown as PlaybackPresentationInput,
  );
  show({});
  await expect.poll(() => questions).toBe(2);
});
