import { type ReactNode, useContext, useMemo, useRef, useState } from 'react';
import { upsertRecentlyWatchedItem } from '../../src/library/collections/recentlyWatched';
import type { FavoriteItem, RecentlyWatchedItem } from '../../src/library/collectionTypes';
import type { EpgRecord } from '../../src/library/epgTypes';
import type { LibraryChannel, LibraryMovie, LibrarySeries } from '../../src/library/libraryTypes';
import type { PlaybackStream } from '../../src/library/playback/PlaybackStream';
import { clock } from '../../src/native/clock';
import type {
  IPTVCollectionsValue,
  IPTVCustomizationActionsValue,
  IPTVGuideValue,
  IPTVLibraryAccessValue,
  IPTVPlaybackValue,
  IPTVProviderDataActionsValue,
} from '../../src/state/contexts/contextValues';
import {
  IPTVCollectionsContext,
  IPTVCustomizationActionsContext,
  IPTVEpgLibraryContext,
  IPTVGuideContext,
  IPTVLibraryAccessContext,
  IPTVPlaybackContext,
  IPTVProviderDataActionsContext,
} from '../../src/state/contexts/iptvContexts';

export interface LibraryStageProps {
  channels?: readonly LibraryChannel[];
  movies?: readonly LibraryMovie[];
  series?: readonly LibrarySeries[];
  favorites?: FavoriteItem[];
  recentlyWatched?: RecentlyWatchedItem[];
  epg?: EpgRecord;
  isGuideLoading?: boolean;
  /** What the library says in place of its own answers. */
  access?: Partial<IPTVLibraryAccessValue>;
  onPlay?(stream: PlaybackStream): void;
  children: ReactNode;
}

const NOTHING: never[] = [];
const NO_GUIDE: EpgRecord = {};
const NO_CATCHUP: Partial<IPTVGuideValue> = { getCatchupUrl: () => null };
const NO_DETAILS: IPTVProviderDataActionsValue = {
  getSeriesDetails: async () => null,
  getVodInfo: async () => null,
};

/** For tests: a library, and what people have made of it. */
export function LibraryStage(props: LibraryStageProps) {
  const { channels = NOTHING, movies = NOTHING, series = NOTHING, epg = NO_GUIDE, access, onPlay } = props;
  const [favorites, setFavorites] = useState(props.favorites ?? NOTHING);
  const [recentlyWatched, setRecentlyWatched] = useState(props.recentlyWatched ?? NOTHING);
  // The app's is the same function for as long as it runs.
  const latestFavorites = useRef(favorites);
  latestFavorites.current = favorites;
  const [isFavorite] = useState<IPTVCollectionsValue['isFavorite']>(
    () => (key: string) => latestFavorites.current.some(({ libraryKey }) => libraryKey === key),
  );
  const libraryAccess = useMemo(() => {
    const find =
      <T extends { id: string }>(items: readonly T[]) =>
      async (id: unknown) =>
        items.find((item) => item.id === id) ?? null;
    return {
      activeProviderId: 'tv',
      getProviderLibraryCounts: async () => ({
        channels: channels.length,
        movies: movies.length,
        series: series.length,
      }),
      queryMovies: async ({ limit } = {}) => movies.slice(0, limit),
      querySeries: async ({ limit } = {}) => series.slice(0, limit),
      getChannelById: find(channels),
      getMovieById: find(movies),
      ...access,
    } as Partial<IPTVLibraryAccessValue> as IPTVLibraryAccessValue;
  }, [channels, movies, series, access]);
  const collections = {
    favorites,
    recentlyWatched,
    isFavorite,
    addFavorite: async (item) => setFavorites((list) => [item as FavoriteItem, ...list]),
    removeFavorite: async (key) =>
      setFavorites((list) => list.filter(({ libraryKey }) => libraryKey !== key)),
    // Told once it is stored, when the player is there already.
    async addRecentlyWatched(item) {
      await clock.yieldToUi();
      setRecentlyWatched((list) => upsertRecentlyWatchedItem(list, item as RecentlyWatchedItem));
    },
    clearRecentlyWatched: async () => setRecentlyWatched(NOTHING),
    removeRecentlyWatched: async (key) =>
      setRecentlyWatched((list) => list.filter(({ libraryKey }) => libraryKey !== key)),
  } as Partial<IPTVCollectionsValue> as IPTVCollectionsValue;
  const playback = {
    playStream(stream) {
      onPlay?.(stream);
      return true;
    },
  } as Partial<IPTVPlaybackValue> as IPTVPlaybackValue;
  const customization = { hideLibraryTarget: async () => {} };
  const guide = useContext(IPTVGuideContext) ?? (NO_CATCHUP as IPTVGuideValue);
  const providerData = useContext(IPTVProviderDataActionsContext) ?? NO_DETAILS;
  return (
    <IPTVLibraryAccessContext value={libraryAccess}>
      <IPTVCollectionsContext value={collections}>
        <IPTVPlaybackContext value={playback}>
          <IPTVEpgLibraryContext value={{ epg, isGuideLoading: props.isGuideLoading ?? false }}>
            <IPTVCustomizationActionsContext
              value={customization as unknown as IPTVCustomizationActionsValue}
            >
              <IPTVGuideContext value={guide}>
                <IPTVProviderDataActionsContext value={providerData}>
                  {props.children}
                </IPTVProviderDataActionsContext>
              </IPTVGuideContext>
            </IPTVCustomizationActionsContext>
          </IPTVEpgLibraryContext>
        </IPTVPlaybackContext>
      </IPTVCollectionsContext>
    </IPTVLibraryAccessContext>
  );
}
