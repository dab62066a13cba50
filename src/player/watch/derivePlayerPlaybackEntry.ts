import type { Draft } from '../../library/collections/normalizeCollectionItem';
import { normalizeCollectionItem } from '../../library/collections/normalizeCollectionItem';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryChannel, LibraryKey, LibrarySection } from '../../library/libraryTypes';
import { getCatchupChannelId } from '../../library/playback/getCatchupChannelId';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { resolvePlaybackResumePosition } from '../../library/playback/playbackCompletion';
import { getPersistedProviderPlaybackLocator } from '../../library/playback/providerPlaybackLocator';
import type { Scoped } from '../../library/scoping/scopeProviderLibraryItem';

export interface PlaybackEntryInput {
  currentStream: PlaybackStream;
  /** The last one that the channel window knew; it may still be that of the stream before. */
  currentChannel: Scoped<LibraryChannel> | null;
  nowMs: number;
  returnTab: string;
  routeTitle: string | undefined;
}

const above0 = (value: number | undefined) =>
  value && value > 0 && Number.isFinite(value) ? value : undefined;

function typeOf({ type }: PlaybackStream, isChannel: boolean, returnTab: string): LibrarySection {
  if (type === 'series') return 'series';
  if (type === 'vod' || type === 'movie') return 'vod';
  if (isChannel) return 'live';
  return returnTab === 'series' ? 'series' : returnTab === 'movies' ? 'vod' : 'live';
}

/** What is remembered of a stream that begins, and where it goes on. */
export function derivePlayerPlaybackEntry(input: PlaybackEntryInput): {
  resumePosition: number | undefined;
  baseRecentlyWatchedItem: Draft<RecentlyWatchedItem>;
} {
  const { currentStream: stream, nowMs, returnTab, routeTitle } = input;
  const channelId = getCatchupChannelId(stream) ?? stream.id;
  const channel = input.currentChannel?.id === channelId ? input.currentChannel : null;
  const resume = above0(stream.resumePosition);
  const duration = above0(stream.resumeDuration);
  const position = resume && duration ? resolvePlaybackResumePosition(resume, duration) : resume;
  const playbackLocator = getPersistedProviderPlaybackLocator(stream.playbackLocator);
  // The address of such a portal plays once.
  const address = playbackLocator?.source === 'stalker-api' ? '' : stream.direct_source || stream.url;
  return {
    resumePosition: above0(position),
    baseRecentlyWatchedItem: {
      id: stream.id,
      providerId: stream.providerId || channel?.providerId,
      providerName: stream.providerName || channel?.providerName,
      providerItemId: stream.providerItemId || channel?.providerItemId,
      libraryKey: stream.libraryKey,
      type: typeOf(stream, channel !== null, returnTab),
      name:
        stream.seriesName || (stream.name.trim() ? stream.name : routeTitle || channel?.name || stream.id),
      icon: stream.icon || channel?.logo,
      extension: stream.extension,
      playbackLocator,
      ...(address && { directSource: address }),
      lastWatchedAt: nowMs,
      position,
      duration,
      isAdult: stream.isAdult === true || channel?.isAdult === true,
      seriesId: stream.seriesId,
      episodeId: stream.episodeId,
      episodeName: stream.episodeName,
      seasonNumber: stream.seasonNumber,
      episodeNumber: stream.episodeNumber,
    },
  };
}

/** The key under which the place in a stream is kept: that of its entry. Undefined for what is in no library. */
export function getPlaybackPlaceKey(
  entry: Draft<RecentlyWatchedItem>,
  currentProfileId: string | undefined,
): LibraryKey | undefined {
  try {
    return normalizeCollectionItem(entry, currentProfileId).libraryKey;
  } catch {
    return undefined;
  }
}
