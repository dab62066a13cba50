import type { TranslationKey } from '../core/i18n/resources';
import type { ProviderInfo } from '../core/providerProfile';
import type { LoadFailure } from './loadFailure';

/** How many items a catalogue load gave. */
export interface LibraryLoadCounts {
  channels: number;
  movies: number;
  series: number;
}

/** Numbers from 0 to 1, with the text of the detail line. */
export interface LibraryLoadProgress {
  progress: number;
  stepProgress?: number;
  detailKey?: TranslationKey;
  detailParams?: Record<string, string | number>;
}

export interface LibraryLoadResult {
  counts: LibraryLoadCounts;
  providerInfo?: Partial<ProviderInfo>;
  loadedFromCache: boolean;
  /** Titles have come. What is still missing is asked for again soon. */
  importedToDatabase?: boolean;
  /** The provider gave nothing: this is what was stored. */
  failure?: LoadFailure;
  /** It does not let the account in any more. */
  isAccountRefused?: boolean;
  /** Messages by section. The loaders name the movies differently: "vod" or "movie". */
  sectionErrors?: Partial<Record<'live' | 'vod' | 'movie' | 'series', string>>;
}

export function getProviderInfoCountsFromCounts({ channels, movies, series }: LibraryLoadCounts) {
  return { channelsCount: channels, moviesCount: movies, seriesCount: series };
}
