import type { MediaInfoRouteParams } from '../../core/routeParams';
import type { CollectionItem } from '../collectionTypes';
import type { LibraryMovie } from '../libraryTypes';

/** The details of a favourite or of something watched; an episode leads to its series. */
export function entryDetails(
  entry: CollectionItem & { seriesId?: string },
  movie: LibraryMovie | null = null,
): MediaInfoRouteParams {
  const isSeries = entry.type === 'series';
  return {
    id: (isSeries && entry.seriesId) || entry.id,
    type: isSeries ? 'series' : 'vod',
    title: entry.name,
    cover: entry.icon || movie?.cover,
    providerId: entry.providerId,
  };
}
