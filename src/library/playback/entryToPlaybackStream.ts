import type { CollectionItem, FavoriteItem, ShownWatchedItem } from '../collectionTypes';
import type { LibraryChannel, LibraryMovie } from '../libraryTypes';
import { channelToPlaybackStream } from './channelToPlaybackStream';
import { movieToPlaybackStream } from './movieToPlaybackStream';
import type { PlaybackStream } from './PlaybackStream';
import { readRecordingId } from './readRecordingId';
import { recordingToPlaybackStream } from './recordingToPlaybackStream';
import { streamIdentity } from './streamIdentity';

type Entry = CollectionItem & Partial<FavoriteItem & ShownWatchedItem>;

/** Episodes are never looked up: the library lists series. */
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
 * Plays a favourite or goes on with something watched: from the entry's own address, else from that of the
 * library's record. `null` when there is nothing to play. `leading` says whose name and picture are shown where both
 * have one. A recording without an address of its own plays its channel.
 */
export function entryToPlaybackStream(
  entry: Entry,
  record: LibraryChannel | LibraryMovie | null = null,
  leading: 'entry' | 'record' = 'entry',
): PlaybackStream | null {
  const found = record && ('url' in record ? channelToPlaybackStream(record) : movieToPlaybackStream(record));
  const url = entry.directSource || found?.url || '';
  const playbackLocator = found?.playbackLocator ?? entry.playbackLocator;
  if (!url && !playbackLocator) return null;

  const { type, icon, extension, directSource } = entry;
  const recording = type === 'live' ? readRecordingId(entry.id) : null;
  if (recording) {
    const channel = record as LibraryChannel | null;
    return directSource ? recordingToPlaybackStream(entry, recording, directSource, channel) : found;
  }
  const known: Partial<PlaybackStream> = {
    ...streamIdentity(entry),
    icon,
    extension,
    ...episodeFields(entry),
  };
  const [first, second] = leading === 'entry' ? [known, found] : [found, known];
  const stated = Object.fromEntries(Object.entries(first ?? {}).filter(isStated));
  const stream = { ...second, ...stated, type, url, playbackLocator } as PlaybackStream;
  if (type === 'live') return stream;
  return {
    ...stream,
    direct_source: url || undefined,
    resumePosition: entry.position,
    resumeDuration: entry.duration,
  };
}
