import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { LibraryKey } from '../../library/libraryTypes';
import { buildCatchupPlaybackStream } from '../../library/playback/buildCatchupPlaybackStream';
import { channelToPlaybackStream } from '../../library/playback/channelToPlaybackStream';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { DrawerChannel } from './liveDrawerRules';

installShellDevice(androidTv());
const { IPTVLibraryAccessContext } = await import('../../state/contexts/iptvContexts');
const { usePlaybackAlternatives } = await import('./usePlaybackAlternatives');

const versions = ['One SD', 'One HD', 'One 4K'].map((name): DrawerChannel => {
  const libraryKey: LibraryKey = `tv:live:${name}`;
  const identity = { id: libraryKey, libraryKey, providerId: 'tv', providerName: 'TV', providerItemId: name };
  return { ...identity, name, url: `http://tv/${name}` };
});
const [refused] = versions as [DrawerChannel];
const program = { id: 'p', channelId: '1', title: 'News', start: 0, end: 60_000 };

const situation = {
  channels: [],
  currentStreamIsChannel: true,
  isAdultUnlocked: false,
  lockedChannels: ['tv:live:One HD'] as LibraryKey[],
  isWanted: true,
};
let searches = 0;
const queryLiveChannels = async () => {
  searches += 1;
  return versions;
};
let alternatives: readonly PlaybackStream[];
function Player({ stream }: { stream: PlaybackStream }) {
  alternatives = usePlaybackAlternatives({ ...situation, currentStream: stream });
  return null;
}

test.each([
  ['a channel', channelToPlaybackStream(refused), ['One 4K']],
  ['a recording', buildCatchupPlaybackStream({ channel: refused, program, catchupUrl: 'http://tv/a' }), []],
])('in place of %s, only what shows the same and asks for no PIN is offered', async (_, stream, offered) => {
  searches = 0;
  flushSync(() =>
    createRoot(document.createElement('div')).render(
      <IPTVLibraryAccessContext value={{ queryLiveChannels } as never}>
        <Player stream={stream} />
      </IPTVLibraryAccessContext>,
    ),
  );
  await expect.poll(() => alternatives.map(({ name }) => name)).toEqual(offered);
  expect(searches).toBe(offered.length);
});
