import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import type { PlayerRouteParams } from '../../core/routeParams';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { usePlayerReturn } from './usePlayerReturn';

const channels = ['one', 'two', 'three'].map((id) => ({ id, name: id, group: 'News' }) as LibraryChannel);
const [one, two, three] = channels as [LibraryChannel, LibraryChannel, LibraryChannel];
const channelIndexMap = new Map(channels.map(({ id }, index) => [id, index]));
const live = ({ id, name }: LibraryChannel): PlaybackStream => ({
  id,
  name,
  type: 'live',
  url: 'http://a/1',
});

let way: ReturnType<typeof usePlayerReturn>;
function Player(props: { params: PlayerRouteParams; currentStream: PlaybackStream | null }) {
  way = usePlayerReturn({ ...props, channels, channelIndexMap });
  return null;
}

test('back leads to the channel that was opened last, wherever people zapped before', () => {
  const root = createRoot(document.createElement('div'));
  const play = (params: PlayerRouteParams, currentStream: PlaybackStream | null) =>
    flushSync(() => root.render(<Player currentStream={currentStream} params={params} />));
  const fromFavorites: PlayerRouteParams = { returnTab: 'favorites', focusChannelId: 'one' };
  play(fromFavorites, live(one));
  way.rememberLiveChannel(two);
  play(fromFavorites, live(two));
  expect(way.getReturn().channelId).toBe('two');

  play({}, null);
  play({ returnTab: 'channels', focusChannelId: 'three', returnGroupId: 'News' }, live(three));
  expect(way.getReturn().params).toEqual({
    returnTab: 'channels',
    focusChannelId: 'three',
    returnGroupId: 'News',
  });
});
