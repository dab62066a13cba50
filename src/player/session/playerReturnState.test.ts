import { expect, test } from 'vitest';
import type { PlayerRouteParams } from '../../core/routeParams';
import type { LibraryChannel } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import {
  buildPlayerBackReturnState,
  buildPlayerLiveReturnState,
  derivePlayerLastNavigationState,
  derivePlayerReturnState,
  shouldReturnPlayerBackToPreviousRoute,
} from './playerReturnState';

const news = { id: 'news', name: 'News', group: 'Information' } as LibraryChannel;
const sport = { id: 'sport', name: 'Sport', group: 'Sports' } as LibraryChannel;
const live = (channel: LibraryChannel): PlaybackStream => ({ ...channel, type: 'live', url: 'http://a/1' });
const film: PlaybackStream = { id: 'film', libraryKey: 'tv:vod:1' as never, name: '', type: 'vod', url: '' };

/** Opens the player, changes to other channels in it, and leaves. */
function leave(params: PlayerRouteParams, opened: PlaybackStream, chosen: LibraryChannel[] = []) {
  const returnTab = params.returnTab ?? 'channels';
  const hasChannel = (id: string) => id === news.id || id === sport.id;
  let lastNavigation = { groupId: null, channelId: null, contentKey: null } as ReturnType<
    typeof derivePlayerLastNavigationState
  >;
  let stream = opened;
  let played = derivePlayerReturnState({ returnTab, stream, hasChannel });
  const follow = () => {
    played = derivePlayerReturnState({ returnTab, stream, hasChannel });
    lastNavigation = derivePlayerLastNavigationState({ params, stream, played, previous: lastNavigation });
  };
  follow();
  for (const channel of chosen) {
    lastNavigation = buildPlayerLiveReturnState(channel, null, lastNavigation);
    stream = live(channel);
    follow();
  }
  return buildPlayerBackReturnState({
    channels: [news, sport],
    stream,
    returnTab,
    currentChannelId: played.currentLiveChannelId,
    lastNavigation,
  }).params;
}

const fromLiveTab: PlayerRouteParams = {
  returnTab: 'channels',
  focusChannelId: 'news',
  returnGroupId: 'My news',
};

test.each([
  [
    'a channel of the live tab, to its category as the tab names it',
    leave(fromLiveTab, live(news)),
    { returnTab: 'channels', focusChannelId: 'news', returnGroupId: 'My news' },
  ],
  [
    'another channel that was chosen in the player, to its own category',
    leave(fromLiveTab, live(news), [sport]),
    { returnTab: 'channels', focusChannelId: 'sport', returnGroupId: 'Sports' },
  ],
  [
    'a recording, to its channel',
    leave({ returnTab: 'epg' }, { ...live(news), id: 'news_catchup_1000' }),
    { returnTab: 'epg', focusChannelId: 'news', returnGroupId: 'Information' },
  ],
  [
    'a film, to the tile that it came from',
    leave({ returnTab: 'home', returnContentKey: 'recent:film' }, film),
    { returnTab: 'home', returnContentKey: 'recent:film' },
  ],
  [
    'a film that came from nowhere, to itself',
    leave({}, film),
    { returnTab: 'channels', returnContentKey: 'tv:vod:1' },
  ],
])('back leads from %s', (_, params, expected) => {
  expect(params).toEqual(expected);
});

test.each([
  [['Home', 'MediaInfo', 'Player'], true],
  [['Home', 'MediaInfo', 'Season', 'Episode', 'Player'], true],
  [['Home', 'Player'], false],
  [['Player'], false],
])('from %s back shows the details again: %s', (names, expected) => {
  const routes = names.map((name) => ({ key: name, name }));
  const state = { index: routes.length - 1, routes };
  const navigation = { getState: () => state, canGoBack: () => routes.length > 1 };
  expect(shouldReturnPlayerBackToPreviousRoute(navigation)).toBe(expected);
});
