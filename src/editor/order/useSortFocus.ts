import { type RefObject, useEffect, useEffectEvent, useMemo } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { ItemKeys } from '../../tv/focus/findWantedIndex';
import { useTvVirtualizedFocusController } from '../../tv/focus/useTvVirtualizedFocusController';
import type { ThemedTextInputElement } from '../../tv/frames/ThemedTextInput';
import type { FixedListElement } from '../../ui/ui';
import type { LibrarySortState } from './LibrarySortController';

interface SortFocusOptions extends Pick<LibrarySortState, 'focusWish' | 'rows'> {
  listRef: RefObject<FixedListElement | null>;
  fieldRef: RefObject<ThemedTextInputElement | null>;
  onRowFocus(key: string): void;
}

/** Where a row stands in the list that goes to it, from 0 at the top to 1. */
const VIEW_POSITION = 0.35;

/**
 * Brings the focus to the row that the controller wishes it on; on a phone the row comes into view. Gives the reference
 * of each row.
 */
export function useSortFocus({ focusWish, rows, listRef, fieldRef, onRowFocus }: SortFocusOptions) {
  const itemKeys = useMemo<ItemKeys>(
    () => ({
      length: rows.length,
      at: (index) => rows.at(index)?.key,
      indexOf: (key) => rows.indexOf(key),
    }),
    [rows],
  );
  const owner = useTvVirtualizedFocusController({
    enabled: isTV,
    itemKeys,
    directionalHandlingPolicy: 'disabled',
    onTargetKey({ targetIndex: index, targetKey }) {
      // A row that is there needs no leap: it is scrolled to as it takes the focus.
      if (!isTV || !owner.getItemElement(targetKey))
        listRef.current?.scrollToIndex({ index, animated: false, viewPosition: VIEW_POSITION });
    },
    onItemFocus: onRowFocus,
  });
  const bring = useEffectEvent((key: string) => {
    // A library that changes must not take the keyboard away from somebody who types.
    if (rows.indexOf(key) >= 0 && !fieldRef.current?.isTVEditing?.()) owner.want({ key });
  });
  useEffect(() => {
    if (focusWish) bring(focusWish.key);
  }, [focusWish]);
  return owner.getItemRef;
}
