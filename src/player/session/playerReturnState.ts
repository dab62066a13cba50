import { createTvPlayerReturnParams } from '../../browse/playerReturn';
import type { HomeReturnParams, HomeTabId, PlayerRouteParams } from '../../core/routeParams';
import type { LibraryChannel } from '../../library/libraryTypes';
import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { ScreenNavigation } from '../../ui/ui';

/** What the screens below the player focus when it gives way. */
export interface ReturnNavigationState {
  groupId: string | null;
  channelId: string | null;
  contentKey: string | null;
}

interface PlayedItem {
  returnTab: HomeTabId;
  stream: PlaybackStream | null;
  /** Whether a channel is one of the player's channel list. */
  hasChannel(id: string): boolean;
}

/** The channel, or else the item, that plays now, as the tab below knows it. */
export function derivePlayerReturnState({ returnTab, stream, hasChannel }: PlayedItem) {
  const channelId = stream
    ? [stream.id, getCatchupChannelId(stream)].find((id) => id && hasChannel(id))
    : null;
  if (channelId && (returnTab === 'channels' || returnTab === 'epg'))
    return { currentLiveChannelId: channelId, currentContentKey: null };
  return { currentLiveChannelId: null, currentContentKey: stream?.libraryKey || stream?.id || null };
}

interface NavigationStateInput {
  params: PlayerRouteParams;
  stream: PlaybackStream | null;
  played: ReturnType<typeof derivePlayerReturnState>;
  previous: ReturnNavigationState;
}

export function derivePlayerLastNavigationState(input: NavigationStateInput): ReturnNavigationState {
  const { params, stream, played, previous } = input;
  const { currentLiveChannelId } = played;
  const liveId = stream?.type === 'live' ? stream.id : null;
  // A channel that was chosen in the player has brought its own group along.
  const chosenGroup = currentLiveChannelId === previous.channelId ? previous.groupId : null;
  return {
    groupId: chosenGroup || params.returnGroupId || previous.groupId,
    channelId: currentLiveChannelId || params.focusChannelId || liveId || previous.channelId,
    contentKey: params.returnContentKey || played.currentContentKey || previous.contentKey,
  };
}

/** After a channel was chosen in the player itself. */
export function buildPlayerLiveReturnState(
  channel: LibraryChannel,
  groupId: string | null | undefined,
  previous: ReturnNavigationState,
): ReturnNavigationState {
  return {
    groupId: groupId || channel.group || channel.categoryId || previous.groupId,
    channelId: channel.id,
    contentKey: null,
  };
}

interface BackReturnInput {
  channels: readonly LibraryChannel[];
  stream: PlaybackStream | null;
  returnTab: HomeTabId;
  currentChannelId: string | null;
  lastNavigation: ReturnNavigationState;
}

export interface BackReturnState {
  channelId: string | null;
  categoryId: string | null;
  params: HomeReturnParams;
}

export function buildPlayerBackReturnState(input: BackReturnInput): BackReturnState {
  const { stream, returnTab, lastNavigation } = input;
  const channelId =
    input.currentChannelId || (stream?.type === 'live' && stream.id) || lastNavigation.channelId;
  const ownGroup = channelId ? input.channels.find(({ id }) => id === channelId)?.group : null;
  const isRemembered = channelId !== null && lastNavigation.channelId === channelId;
  const categoryId = (isRemembered && lastNavigation.groupId) || ownGroup || lastNavigation.groupId;
  const { contentKey } = lastNavigation;
  return {
    channelId,
    categoryId,
    params: createTvPlayerReturnParams({ categoryId, channelId, contentKey, returnTab }),
  };
}

const DETAILS = ['MediaInfo', 'Season', 'Episode'];

/** Details that opened the player are shown again; everything else is a tab of the home screen. */
export function shouldReturnPlayerBackToPreviousRoute(
  navigation: Pick<ScreenNavigation, 'canGoBack' | 'getState'>,
): boolean {
  const previous = navigation.getState().routes.at(-2);
  return navigation.canGoBack() && previous !== undefined && DETAILS.includes(previous.name);
}
