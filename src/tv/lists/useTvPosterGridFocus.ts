import { useCallback, useEffect, useEffectEvent } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { getEntryKeyOfList, rememberItemOfList } from '../focus/listMemory';
import type { TvFocusKey } from './tvFocusKeys';
import { useSettledTvPreviewKey } from './useSettledTvPreviewKey';
import {
  type TvCatalogGridControllerOptions,
  useTvCatalogGridController,
} from './useTvCatalogGridController';

export interface TvPosterGridFocusOptions extends Omit<TvCatalogGridControllerOptions, 'getEntryKey'> {
  /** Under which the focus memory knows the grid. */
  screenId: string;
  /** A panel beside the grid shows the tile that has focus. */
  hasPreview: boolean;
}

/** All that a tab of posters does about focus: its grid, the way back into it, and the preview beside it. */
export function useTvPosterGridFocus(options: TvPosterGridFocusOptions) {
  const { screenId, section, hasPreview, itemKeys, numColumns } = options;
  const { previewKey, schedulePreview, cancelPendingPreview, setPreviewImmediately } =
    useSettledTvPreviewKey();
  const markItemFocused = (key: TvFocusKey) => rememberItemOfList(screenId, section, key);
  const grid = useTvCatalogGridController({
    ...options,
    getEntryKey: () => getEntryKeyOfList(screenId, section, itemKeys),
    onTarget(key) {
      setPreviewImmediately(key);
      options.onTarget?.(key);
    },
    onItemFocus(key, index) {
      markItemFocused(key);
      if (hasPreview) schedulePreview(key);
      options.onItemFocus?.(key, index);
    },
    onItemBlur: cancelPendingPreview,
  });

  // Another number of columns, as beside the open sidebar, makes a new list.
  const showCurrent = useEffectEvent(() => {
    if (isTV && !grid.hasFocus()) grid.scrollGridToIndex(itemKeys.indexOf(grid.getCurrentKey() ?? ''));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the new list begins at its start
  useEffect(() => showCurrent(), [numColumns]);

  return {
    grid,
    previewKey,
    setPreviewImmediately,
    markItemFocused,
    /** To the named tile, on further pages, too; else to the one that had the focus last. */
    requestFocus: useCallback((key?: TvFocusKey | null) => grid.want({ key: key ?? undefined }), [grid]),
    /** For the pressable of each tile. */
    getTileProps: useCallback((key: TvFocusKey) => ({ ref: grid.getItemRefCallback(key) }), [grid]),
    /** Where the focus enters the grid. */
    getEntry: useCallback(() => grid.getItemElement(grid.getCurrentKey() ?? ''), [grid]),
    /** Another control, a drawer or a menu has taken over. */
    leaveGrid: useCallback(() => grid.deactivateGrid(), [grid]),
  };
}
