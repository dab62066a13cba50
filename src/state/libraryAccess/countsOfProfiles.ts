/*
 * Maps the id of each profile to the channel, film and series counts in its provider info, with 0
 * for a count that is undefined.
 */
import type { ProviderProfile } from '../../core/providerProfile';
import type { LibraryLoadCounts } from '../../providers/libraryLoadTypes';

/** As the last load of each profile counted them. */
export function countsOfProfiles(
  profiles: readonly ProviderProfile[],
): ReadonlyMap<string, LibraryLoadCounts> {
  return new Map(
    profiles.map(({ id, providerInfo: { channelsCount = 0, moviesCount = 0, seriesCount = 0 } = {} }) => [
      id,
      { channels: channelsCount, movies: moviesCount, series: seriesCount },
    ]),
  );
}
