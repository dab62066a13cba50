import type { DetailsReturn } from '../../core/routeParams';
import type {
  LibraryEpisode,
  LibrarySeason,
  LibrarySeries,
  ScopedIdentity,
} from '../../library/libraryTypes';

/** Of the library, or of the provider's details, which tell more of each episode. */
export interface ListedSeason extends LibrarySeason {
  episodes: (LibraryEpisode & ScopedIdentity)[];
}

export interface SeasonRouteParams extends DetailsReturn {
  series: LibrarySeries;
  providerId?: string;
}

export interface EpisodeRouteParams extends SeasonRouteParams {
  season: ListedSeason;
}
