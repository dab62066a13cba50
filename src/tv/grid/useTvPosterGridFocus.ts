import { useCallback, useEffect, useEffectEvent } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { TvListFocusRequestOptions } from '../focusReturn/TvListFocusRequest';
import { useTvListFocusRequest } from '../focusReturn/useTvListFocusRequest';
import type { TvFocusKey } from './tvFocusKeys';
import { useSettledTvPreviewKey } from './useSettledTvPreviewKey';
import {
  type TvCatalogGridControllerOptions,
  useTvCatalogGridController,
} from './useTvCatalogGridController';

export type TvPosterGridFocusOptions = TvCatalogGridControllerOptions &
  Pick<
    TvListFocusRequestOptions,
    'screenId' | 'section' | 'isReady' | 'hasMore' | 'loadMore' | 'onTarget'
  > & {
    /** A panel beside the grid shows the tile that has focus. */
    hasPreview: boolean;
  };

/** All that a tab of posters does about focus: its grid, the way back into it, and the preview beside it. */
export function useTvPosterGridFocus(options: TvPosterGridFocusOptions) {
  const { hasPreview, itemKeys, numColumns } = options;
  const grid = useTvCatalogGridController(options);
  const { previewKey, schedulePreview, cancelPendingPreview, setPreviewImmediately } =
    useSettledTvPreviewKey();
  const { preferredKey, requestFocus, markItemFocused, withdraw } = useTvListFocusRequest({
    ...options,
    scrollToIndex: grid.scrollGridToIndex,
    getTargetRef: grid.getItemElement,
    onTarget(key) {
      grid.setCurrentKey(key);
      setPreviewImmediately(key);
      options.onTarget?.(key);
    },
  });

  /** For the pressable of each tile. */
  const getTileProps = useCallback(
    (key: TvFocusKey, index: number) => ({
      ref: grid.getItemRefCallback(key),
      hasTVPreferredFocus: key === preferredKey,
      onFocus() {
        grid.markItemFocused(key, index);
        markItemFocused(key);
        if (hasPreview) schedulePreview(key);
      },
      onBlur() {
        grid.scheduleItemBlur(key);
        cancelPendingPreview(key);
      },
    }),
    [grid, preferredKey, hasPreview, markItemFocused, schedulePreview, cancelPendingPreview],
  );

  // Another number of columns, as beside the open sidebar, makes a new list.
  const showCurrent = useEffectEvent(() => {
    if (isTV && !grid.hasFocus()) grid.scrollGridToIndex(itemKeys.indexOf(grid.getCurrentKey() ?? ''));
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the new list begins at its start
  useEffect(() => showCurrent(), [numColumns]);
  const getEntry = useCallback(() => grid.getItemElement(grid.getCurrentKey() ?? ''), [grid]);

  /** Another control, a drawer or a menu has taken over. */
  const leaveGrid = useCallback(() => {
    grid.deactivateGrid();
    withdraw();
  }, [grid, withdraw]);

  return {
    grid,
    previewKey,
    setPreviewImmediately,
    requestFocus,
    markItemFocused,
    getTileProps,
    getEntry,
    leaveGrid,
  };
}
