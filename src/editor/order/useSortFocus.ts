import { type RefObject, useEffect, useEffectEvent } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { useTVFocusAfterScrollController } from '../../tv/focusReturn/useTVFocusAfterScrollController';
import { useTVFocusableRefMap } from '../../tv/focusReturn/useTVFocusableRefMap';
import type { ThemedTextInputElement } from '../../tv/textInput/ThemedTextInput';
import type { FixedListElement } from '../../ui/ui';
import type { LibrarySortState } from './LibrarySortController';

/** Where a row stands in the list that goes to it, from 0 at the top to 1. */
const VIEW_POSITION = 0.35;

/** Brings the focus to the row that the controller wishes it on; on a phone the row comes into view. */
export function useSortFocus(
  { focusWish, rows }: Pick<LibrarySortState, 'focusWish' | 'rows'>,
  listRef: RefObject<FixedListElement | null>,
  fieldRef: RefObject<ThemedTextInputElement | null>,
) {
  const { refs, getRefCallback } = useTVFocusableRefMap();
  const { requestFocus, acceptFocus } = useTVFocusAfterScrollController();
  const bring = useEffectEvent((key: string) => {
    const index = rows.indexOf(key);
    // A library that changes must not take the keyboard away from somebody who types.
    if (index < 0 || fieldRef.current?.isTVEditing?.()) return;
    // A row that is there needs no leap: it is scrolled to as it takes the focus.
    if (!isTV || !refs.has(key))
      listRef.current?.scrollToIndex({ index, animated: false, viewPosition: VIEW_POSITION });
    requestFocus(() => refs.get(key));
  });
  useEffect(() => {
    if (focusWish) bring(focusWish.key);
  }, [focusWish]);
  return { getRowRef: getRefCallback, acceptFocus };
}
