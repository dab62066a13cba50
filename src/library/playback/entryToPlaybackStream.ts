import type { CollectionItem, FavoriteItem, ShownWatchedItem } from '../collectionTypes';
import type { LibraryChannel, LibraryEpisode, LibraryMovie } from '../libraryTypes';
import { channelToPlaybackStream } from './channelToPlaybackStream';
import { movieToPlaybackStream } from './movieToPlaybackStream';
import type { PlaybackStream } from './PlaybackStream';
import { readRecordingId } from './readRecordingId';
import { type GetCatchupUrl, recordingToPlaybackStream } from './recordingToPlaybackStream';
import { streamIdentity } from './streamIdentity';

type Entry = CollectionItem & Partial<FavoriteItem & ShownWatchedItem>;

function episodeFields(entry: Entry) {
  const { id, name, seriesId, episodeId, episodeName, seasonNumber, episodeNumber } = entry;
  if (entry.type !== 'series') return undefined;
  return {
    id: episodeId || id,
    name: episodeName || name,
    seriesId: seriesId || id,
    seriesName: name,
    episodeId,
    episodeName,
    seasonNumber,
    episodeNumber,
  };
}

function isStated([, value]: [string, unknown]): boolean {
  return value !== undefined && value !== '';
}

/**
 * Plays a favourite or goes on with something watched: from the address that its provider has for it now, as those
 * with tokens change each night, and from the entry's own only for what is gone. `null` when there is nothing to play.
 * `leading` says whose name and picture are shown where both have one. A recording that nobody has any more plays its
 * channel.
 */
export function entryToPlaybackStream(
  entry: Entry,
  record: LibraryChannel | LibraryMovie | LibraryEpisode | null = null,
  leading: 'entry' | 'record' = 'entry',
  getCatchupUrl?: GetCatchupUrl,
): PlaybackStream | null {
  const found = record && ('url' in record ? channelToPlaybackStream(record) : movieToPlaybackStream(record));
  const url = found?.url || entry.directSource || '';
  const playbackLocator = found?.playbackLocator ?? entry.playbackLocator;
  if (!url && !playbackLocator) return null;

  const { type, icon } = entry;
  const recording = type === 'live' ? readRecordingId(entry.id) : null;
  if (recording) {
    const channel = record as LibraryChannel | null;
    return recordingToPlaybackStream(entry, recording, channel, getCatchupUrl) ?? found;
  }
  const known: Partial<PlaybackStream> = { ...streamIdentity(entry), icon, ...episodeFields(entry) };
  // An episode's record says nothing of its series.
  const [first, second] = leading === 'entry' || type === 'series' ? [known, found] : [found, known];
  const stated = Object.fromEntries(Object.entries(first ?? {}).filter(isStated));
  const extension = found?.extension || entry.extension;
  const stream = { ...second, ...stated, type, url, extension, playbackLocator } as PlaybackStream;
  if (type === 'live') return stream;
  return {
    ...stream,
    direct_source: url || undefined,
    resumePosition: entry.position,
    resumeDuration: entry.duration,
  };
}
