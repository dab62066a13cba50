/*
 * A table from the kind of poster to the tab, library section, icon and message keys that go with
 * it, so that shared code can look the differences up instead of branching on the kind.
 */
import type { TranslationKey } from '../../core/i18n/resources';
import type { HomeTabId } from '../../core/routeParams';
import type { LibrarySection } from '../../library/libraryTypes';
import type { MaterialIconName } from '../../ui/ui';

export type PosterKind = 'movie' | 'series';

interface PosterKindFacts {
  tab: HomeTabId;
  /**
   * Need not match the kind or the tab: films have the tab movies but the section vod.
   */
  section: LibrarySection;
  icon: MaterialIconName;
  nothingThere: TranslationKey;
  nothingSelected: TranslationKey;
}

/** All that sets the tab of films apart from that of series. */
export const POSTER_KINDS: Record<PosterKind, PosterKindFacts> = {
  movie: {
    tab: 'movies',
    section: 'vod',
    icon: 'movie',
    nothingThere: 'tv.noMoviesAvailable',
    nothingSelected: 'tv.selectedMovie',
  },
  series: {
    tab: 'series',
    section: 'series',
    icon: 'live-tv',
    nothingThere: 'tv.noSeriesAvailable',
    nothingSelected: 'tv.selectedSeries',
  },
};
