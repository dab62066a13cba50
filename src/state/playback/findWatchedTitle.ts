import { delay } from '../../core/timing/delay';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import type { LibraryEpisode, LibraryMovie } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { EntrySources } from './useEntrySources';

/** So long somebody who has pressed an episode waits for its provider. */
const EPISODE_WAIT_MS = 2000;

/** Where a watched film or episode lies now; `null` where nobody knows in time. */
export async function findWatchedTitle(
  entry: Omit<PlaybackStream, 'name' | 'url'>,
  { getMovieById, getSeriesDetails }: Pick<EntrySources, 'getMovieById' | 'getSeriesDetails'>,
): Promise<LibraryMovie | LibraryEpisode | null> {
  const { type, id, providerId, seriesId, playbackLocator } = entry;
  if (type !== 'series') return getMovieById(id, providerId);
  // Portals are asked for the address when it plays.
  if (!seriesId || playbackLocator) return null;
  const asking = getSeriesDetails(seriesId, providerId).catch(() => null);
  const details = await Promise.race([asking, delay(EPISODE_WAIT_MS)]);
  const episodes = details?.seasons.flatMap((season) => season.episodes) ?? [];
  const itemId = getRawProviderItemId(entry);
  return episodes.find((episode) => getRawProviderItemId(episode) === itemId) ?? null;
}
