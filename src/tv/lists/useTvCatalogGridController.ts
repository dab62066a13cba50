import { useCallback, useMemo } from 'react';
import { clock } from '../../native/clock';
import type { TvElement } from '../../ui/ui';
import type { TvFocusWish } from '../focus/findWantedIndex';
import type { TvVirtualizedFocusOwnerOptions } from '../focus/TvVirtualizedFocusOwner';
import { recordTvFocusDiagnosticFocus } from '../focus/tvFocusDiagnostics';
import { useTvVirtualizedFocusController } from '../focus/useTvVirtualizedFocusController';
import { useNewest } from '../useNewest';
import { type ScrollableList, safeScrollToIndex } from './safeScrollToIndex';
import { shouldOpenDrawerOnTvLeft } from './shouldOpenDrawerOnTvLeft';
import type { TvFocusKey } from './tvFocusKeys';

export interface TvCatalogGridControllerOptions
  extends Pick<
    TvVirtualizedFocusOwnerOptions,
    | 'section'
    | 'isReady'
    | 'isLoaded'
    | 'hasMore'
    | 'loadMore'
    | 'getEntryKey'
    | 'focusStandIn'
    | 'onItemBlur'
  > {
  enabled: boolean;
  itemKeys: readonly TvFocusKey[];
  listRef: { current: ScrollableList | null };
  numColumns: number;
  /** How far the page keys lead. */
  pageRows?: number;
  /** Names the grid in focus diagnostics. */
  diagnosticSurface: string;
  /** The tile that a wish has come to, before it has the focus. */
  onTarget?(key: TvFocusKey): void;
  onItemFocus?(key: TvFocusKey, index: number): void;
}

export interface TvCatalogGridController {
  /** Whether a left press now opens the category drawer. */
  canOpenDrawerFromLeft(now?: number): boolean;
  /** A drawer, a menu or another category takes the place of the grid. */
  deactivateGrid(): void;
  /** The home screen asks for the focus. False: not yet, or there is nothing to focus. */
  enter(): boolean;
  /** A tile has the focus, or a jump is on its way to one. */
  hasFocus(): boolean;
  /** The tile that has the focus, or had it last. */
  getCurrentKey(): TvFocusKey | null;
  getItemElement(key: TvFocusKey): TvElement | undefined;
  getItemRefCallback(key: TvFocusKey): (element: TvElement | null) => void;
  scrollGridToIndex(index: number, animated?: boolean): void;
  setCurrentKey(key: TvFocusKey | null): void;
  /** Brings the focus to a tile as soon as that is possible. */
  want(wish: TvFocusWish): void;
}

const PAGE_ROWS = 4;
const VIEW_POSITION = 0.3;

/** The focus of a poster grid: keys of the remote that page, the way back to a tile, the left edge. */
export function useTvCatalogGridController(options: TvCatalogGridControllerOptions): TvCatalogGridController {
  const newest = useNewest(options);
  const scrollGridToIndex = useCallback((index: number, animated = false) => {
    const { listRef, numColumns, itemKeys } = newest.current;
    const isInFirstRow = index < numColumns;
    safeScrollToIndex(listRef.current, {
      index,
      itemCount: itemKeys.length,
      animated,
      viewPosition: VIEW_POSITION,
      fallbackOffset: isInFirstRow ? 0 : undefined,
      preferOffset: isInFirstRow,
    });
  }, []);
  const { itemKeys, numColumns, pageRows = PAGE_ROWS } = options;
  const owner = useTvVirtualizedFocusController({
    ...options,
    directionalHandlingPolicy: 'page-events-only',
    step: numColumns,
    pageStep: numColumns * pageRows,
    onTargetKey({ targetIndex, targetKey }, move) {
      scrollGridToIndex(targetIndex);
      if (!move) options.onTarget?.(targetKey);
    },
    onItemFocus(key, source) {
      const index = itemKeys.indexOf(key);
      recordTvFocusDiagnosticFocus({
        surface: options.diagnosticSurface,
        index,
        itemCount: itemKeys.length,
        step: numColumns,
        source,
      });
      options.onItemFocus?.(key, index);
    },
  });

  return useMemo<TvCatalogGridController>(
    () => ({
      canOpenDrawerFromLeft(now = clock.now()) {
        if (!owner.isOwnerFocused()) return false;
        const position = newest.current.itemKeys.indexOf(owner.getCurrentKey() ?? '');
        const columns = Math.max(1, newest.current.numColumns);
        return shouldOpenDrawerOnTvLeft({
          isAtLeftEdge: position >= 0 && position % columns === 0,
          lastFocusMoveAt: owner.getLastFocusMovedAt(),
          now,
        });
      },
      deactivateGrid: () => owner.deactivate(),
      enter: () => owner.enter(),
      hasFocus: () => owner.isOwnerFocused(),
      getCurrentKey: () => owner.getCurrentKey(),
      getItemElement: (key) => owner.getItemElement(key),
      getItemRefCallback: owner.getItemRef,
      scrollGridToIndex,
      setCurrentKey: (key) => owner.setCurrentKey(key),
      want: (wish) => owner.want(wish),
    }),
    [owner, scrollGridToIndex],
  );
}
