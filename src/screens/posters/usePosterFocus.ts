import { useEffect, useMemo, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import {
  createTVRemoteNavigationSession,
  isTVLeftNavigationEvent,
} from '../../tv/focus/normalizeTVRemoteNavigationEvent';
import type { TvFocusKey } from '../../tv/lists/tvFocusKeys';
import { useTvPosterGridFocus } from '../../tv/lists/useTvPosterGridFocus';
import { type FixedListElement, type TvElement, tagOf, useRemoteEvents } from '../../ui/ui';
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
  isSidebarOpen: boolean;
  /** Nothing lies over the posters. */
  isFree: boolean;
  numColumns: number;
  hasPreview: boolean;
  onTarget(key: TvFocusKey): void;
  openCategories(): boolean;
}

/** The remote among the posters: the way in, and left to the categories. */
export function usePosterFocus(options: PosterFocusOptions) {
  const { tab, categoryTitle, entries, isActive, isFree, openCategories } = options;
  const listRef = useRef<FixedListElement>(null);
  const sortButton = useRef<TvElement>(null);
  const itemKeys = useMemo(() => entries.map(({ key }) => key), [entries]);
  const focus = useTvPosterGridFocus({
    ...options,
    enabled: isTV && isActive && !options.isSidebarOpen,
    isReady: isActive && isFree,
    itemKeys,
    listRef,
    diagnosticSurface: `${tab}-grid`,
    screenId: tab,
    section: categoryTitle,
    // Left leads from a title to the categories: without one, the remote would find no way to them.
    focusStandIn: (wish) => (isTV || wish?.index === 0) && openCategories(),
  });
  const { grid } = focus;
  useEffect(() => {
    if (isActive) grid.want({});
  }, [grid, isActive]);

  const [session] = useState(createTVRemoteNavigationSession);
  useRemoteEvents((event) => {
    if (!isActive || !isFree || !isTVLeftNavigationEvent(event, session)) return;
    const isOnFirstButton = event.focusedTag !== undefined && event.focusedTag === tagOf(sortButton.current);
    // From there, left leads to a title where there is one.
    if (entries.length === 0 ? isOnFirstButton : grid.canOpenDrawerFromLeft()) openCategories();
  });
  return { ...focus, listRef, sortButton };
}
