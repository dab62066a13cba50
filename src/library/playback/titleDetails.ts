import type { MediaInfoRouteParams } from '../../core/routeParams';
import type { LibraryMovie, LibrarySeries } from '../libraryTypes';

/** The details of a film or series of the library. */
export function titleDetails(item: LibraryMovie | LibrarySeries): MediaInfoRouteParams {
  const { id, name, cover, providerId } = item;
  const isSeries = 'seasons' in item;
  const streamUrl = isSeries ? undefined : item.streamUrl;
  return { id, type: isSeries ? 'series' : 'vod', title: name, cover, streamUrl, providerId };
}
