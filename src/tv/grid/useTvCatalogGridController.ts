import { useCallback, useMemo } from 'react';
import { clock } from '../../native/clock';
import type { TvElement } from '../../ui/ui';
import type { TvFocusDiagnosticSource } from '../diagnostics/TvFocusDiagnosticTracker';
import { recordTvFocusDiagnosticFocus } from '../diagnostics/tvFocusDiagnostics';
import { useTvVirtualizedFocusController } from '../focusOwner/useTvVirtualizedFocusController';
import { useTVFocusableRefMap } from '../focusReturn/useTVFocusableRefMap';
import { useNewest } from '../useNewest';
import { type ScrollableList, safeScrollToIndex } from './safeScrollToIndex';
import { shouldOpenDrawerOnTvLeft } from './shouldOpenDrawerOnTvLeft';
import type { TvFocusKey } from './tvFocusKeys';

export interface TvCatalogGridControllerOptions {
  enabled: boolean;
  itemKeys: readonly TvFocusKey[];
  listRef: { current: ScrollableList | null };
  numColumns: number;
  /** How far the page keys lead. */
  pageRows?: number;
  /** Names the grid in focus diagnostics. */
  diagnosticSurface: string;
}

export interface TvCatalogGridController {
  /** Whether a left press now opens the category drawer. */
  canOpenDrawerFromLeft(now?: number): boolean;
  /** A drawer, a menu or another category takes the place of the grid. */
  deactivateGrid(): void;
  /** A tile has the focus, or a jump is on its way to one. */
  hasFocus(): boolean;
  /** The tile that has the focus, or had it last. */
  getCurrentKey(): TvFocusKey | null;
  getItemElement(key: TvFocusKey): TvElement | undefined;
  getItemRefCallback(key: TvFocusKey): (element: TvElement | null) => void;
  markItemFocused(key: TvFocusKey, index: number, source?: TvFocusDiagnosticSource): void;
  scheduleItemBlur(key: TvFocusKey): void;
  scrollGridToIndex(index: number, animated?: boolean): void;
  setCurrentKey(key: TvFocusKey | null): void;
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
  const { refs, getRefCallback } = useTVFocusableRefMap();
  const { enabled, itemKeys, numColumns, pageRows = PAGE_ROWS } = options;
  const owner = useTvVirtualizedFocusController({
    enabled,
    itemKeys,
    directionalHandlingPolicy: 'page-events-only',
    step: numColumns,
    pageStep: numColumns * pageRows,
    getTargetRef: (key) => refs.get(key),
    onTargetKey: ({ targetIndex }) => scrollGridToIndex(targetIndex),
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
      hasFocus: () => owner.isOwnerFocused(),
      getCurrentKey: () => owner.getCurrentKey(),
      getItemElement: (key) => refs.get(key),
      getItemRefCallback: getRefCallback,
      markItemFocused(key, index, source) {
        const mover = owner.markItemFocused(key);
        recordTvFocusDiagnosticFocus({
          surface: newest.current.diagnosticSurface,
          index,
          itemCount: newest.current.itemKeys.length,
          step: newest.current.numColumns,
          source: source ?? mover,
        });
      },
      scheduleItemBlur: (key) => owner.scheduleItemBlur(key),
      scrollGridToIndex,
      setCurrentKey: (key) => owner.setCurrentKey(key),
    }),
    [owner, refs, getRefCallback, scrollGridToIndex],
  );
}
