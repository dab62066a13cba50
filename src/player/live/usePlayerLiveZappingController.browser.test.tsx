/*
 * Runs the real window and zapping hooks together in a small component, with a library whose
 * answers the tests release by hand. This lets them press keys after a channel has changed but
 * before its new neighbours are known. Module variables carry the latest hook result and the
 * played ids out of the component.
 */
import { useState } from 'react';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { liveLibrary } from '../../../tests/stage/player/liveLibrary';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

installShellDevice(androidTv());
/**
 * Imported dynamically because static imports would be evaluated before the device is installed
 * above.
 */
const { IPTVLibraryAccessContext, IPTVParentalContext } = await import('../../state/contexts/iptvContexts');
const { usePlaybackChannelWindow } = await import('./usePlaybackChannelWindow');
const { usePlayerLiveZappingController } = await import('./usePlayerLiveZappingController');

const { channels, access } = liveLibrary({ News: 5 });
/** Lets the library answer what it was asked last: a busy computer takes its time. */
let answer = () => {};
const library = {
  ...(access as object),
  catalogRevision: 0,
  // Each call replaces answer, so just the latest lookup can be released; resolving it again has
  // no effect.
  getChannelById: (wanted: string) =>
    new Promise((resolve) => {
      answer = () => resolve(channels.News?.find(({ id }) => id === wanted));
    }),
};
const parental = { isAdultUnlocked: false, lockedChannels: [] };

/**
 * Releases the answer on every poll, as the lookup may be made only after a render and its effect.
 */
const afterAnswer =
  <Value,>(look: () => Value) =>
  () => {
    answer();
    return look();
  };

let remote: ReturnType<typeof usePlayerLiveZappingController>;
let listed: number;
let played: string[];
function Player() {
  const [id, play] = useState('News 1');
  const around = usePlaybackChannelWindow({ id, type: 'live' } as PlaybackStream);
  listed = around.channels.length;
  remote = usePlayerLiveZappingController({
    ...around,
    isZappingBlocked: false,
    onLiveChannelSelected() {},
    showChannelSwitchBriefly() {},
    playStream(stream) {
      played.push(stream.id);
      play(stream.id);
      return true;
    },
  });
  return null;
}

beforeEach(async () => {
  // Without the reset, the 5 left by an earlier test would satisfy the poll below before this
  // component has its list.
  [played, listed] = [[], 0];
  const root = createRoot(document.createElement('div'));
  root.render(
    <IPTVParentalContext value={parental as never}>
      <IPTVLibraryAccessContext value={library as never}>
        <Player />
      </IPTVLibraryAccessContext>
    </IPTVParentalContext>,
  );
  await expect.poll(afterAnswer(() => listed)).toBe(5);
  return () => root.unmount();
});

test('channel up pressed twice goes up twice, also while the list behind the first press is read', async () => {
  remote.requestZap('zapUp');
  await expect.poll(() => played).toEqual(['News 2']);
  // Nothing has been answered since the first press, so the list is still the one read for News 1.
  remote.requestZap('zapUp');
  // The one between them never shows a picture.
  await expect.poll(afterAnswer(() => played)).toEqual(['News 2', 'News 3']);
  await expect.poll(afterAnswer(() => remote.logicalZapTarget)).toBeNull();
  remote.confirmZapTarget('News 3');
  remote.requestZap('zapUp');
  await expect.poll(() => played).toEqual(['News 2', 'News 3', 'News 4']);
});

test('who comes back to the channel that opens stays there', async () => {
  remote.requestZap('zapUp');
  await expect.poll(() => played).toEqual(['News 2']);
  remote.requestZap('zapUp');
  // Up leads from News 2 to News 3 and down leads back to News 2. That one plays already, so
  // nothing more may be played.
  remote.requestZap('zapDown');
  await expect.poll(afterAnswer(() => remote.logicalZapTarget)).toBeNull();
  expect(played).toEqual(['News 2']);
});
