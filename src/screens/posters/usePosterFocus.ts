import { useCallback, useEffect, useEffectEvent, useMemo, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { resolveNearestTvFocusKey } from '../../tv/focusOwner/resolveNearestTvFocusKey';
import type { TvFocusKey } from '../../tv/grid/tvFocusKeys';
import { useTvPosterGridFocus } from '../../tv/grid/useTvPosterGridFocus';
import {
  createTVRemoteNavigationSession,
  isTVLeftNavigationEvent,
} from '../../tv/remote/normalizeTVRemoteNavigationEvent';
import { type FixedListElement, isFocusNowhere, useRemoteEvents } from '../../ui/ui';
import type { PosterEntry } from './posterEntries';

interface PosterFocusOptions {
  /** Names the tab in the focus memory. */
  tab: string;
  categoryTitle: string | undefined;
  entries: readonly PosterEntry[];
  /** The entries are those of the category. */
  isLoaded: boolean;
  hasMore: boolean;
  loadMore(): void;
  isActive: boolean;
  /** Nothing lies over the posters. */
  isFree: boolean;
  numColumns: number;
  hasPreview: boolean;
  onTarget(key: TvFocusKey): void;
  openCategories(): boolean;
}

/** What gets the focus as soon as its category is there. */
interface Arrival {
  categoryTitle?: string;
  /** Null: the first title. Undefined: the one that had the focus last. */
  key?: TvFocusKey | null;
}

/** The remote among the posters: the way in and back, and left to the categories. */
export function usePosterFocus(options: PosterFocusOptions) {
  const { tab, categoryTitle, entries, isLoaded, isActive, isFree } = options;
  const listRef = useRef<FixedListElement>(null);
  const itemKeys = useMemo(() => entries.map(({ key }) => key), [entries]);
  const { grid, ...focus } = useTvPosterGridFocus({
    ...options,
    enabled: isTV && isFree,
    itemKeys,
    listRef,
    diagnosticSurface: `${tab}-grid`,
    screenId: tab,
    section: categoryTitle,
    isReady: isFree && isLoaded,
  });

  const [arrival, setArrival] = useState<Arrival | null>(null);
  /** A title that was named stands until something takes the focus, however often the home screen asks. */
  const wantedKey = useRef<TvFocusKey>(undefined);
  const arriveAt = (place: Arrival) => {
    focus.leaveGrid();
    setArrival(place);
  };
  const arrive = useEffectEvent(({ key }: Arrival) => {
    setArrival(null);
    // A long load: people have gone back to the sidebar meanwhile.
    if (isTV && key === undefined && !isFocusNowhere()) return;
    if (itemKeys.length === 0 && (isTV || key === null)) return void options.openCategories();
    wantedKey.current = key === null ? itemKeys[0] : key;
    focus.requestFocus(wantedKey.current);
  });
  const isCategoryThere =
    categoryTitle !== undefined && [undefined, categoryTitle].includes(arrival?.categoryTitle);
  const isThere = isFree && isLoaded && isCategoryThere;
  useEffect(() => {
    if (arrival && isThere) arrive(arrival);
  }, [arrival, isThere]);
  useEffect(() => {
    if (isActive) setArrival((wanted) => wanted ?? {});
  }, [isActive]);

  /** Where the focus is, or was before a menu: a refresh may take that title away, and the next one takes its place. */
  const latest = useRef({ key: '', index: 0 });
  const isComingBack = useRef(false);
  const rescue = useEffectEvent(() => {
    if (!isFree || !isLoaded || !(isComingBack.current || grid.hasFocus()) || !isFocusNowhere()) return;
    if (itemKeys.length === 0) return void options.openCategories();
    const { key, index } = latest.current;
    focus.requestFocus(
      resolveNearestTvFocusKey({ orderedKeys: itemKeys, triggerKey: key, triggerIndex: index }),
    );
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may be what the focus waits for
  useEffect(() => rescue(), [itemKeys, isFree, isLoaded, options.numColumns]);

  const [session] = useState(createTVRemoteNavigationSession);
  useRemoteEvents((event) => {
    if (isFree && isTVLeftNavigationEvent(event, session) && grid.canOpenDrawerFromLeft())
      options.openCategories();
  });

  const { getTileProps: getGridTileProps } = focus;
  const getTileProps = useCallback(
    (key: TvFocusKey, index: number) => {
      const tile = getGridTileProps(key, index);
      const onFocus = () => {
        latest.current = { key, index };
        wantedKey.current = undefined;
        isComingBack.current = false;
        tile.onFocus();
      };
      return { ...tile, onFocus };
    },
    [getGridTileProps],
  );

  return {
    ...focus,
    getTileProps,
    listRef,
    arriveAt,
    /** The home screen asks for it. False: not yet. */
    focusContent(): boolean {
      if (!isLoaded || arrival) return false;
      // Left leads from a title to the categories: without one, the remote would find no way to them.
      if (itemKeys.length === 0) return isTV && options.openCategories();
      const isThereAlready = !isTV || (grid.hasFocus() && !isFocusNowhere());
      return isThereAlready || focus.requestFocus(wantedKey.current);
    },
    /** As soon as nothing lies over the posters: to the title, or to the one that is in its place by then. */
    comeBackTo(key: TvFocusKey, index: number) {
      latest.current = { key, index };
      isComingBack.current = true;
    },
  };
}
