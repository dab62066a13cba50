import { useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { FocusChangeEvent } from '../../ui/ui';

interface FocusHandlers {
  onFocus?(event: FocusChangeEvent): void;
  onBlur?(event: FocusChangeEvent): void;
}

// On a phone a tap focuses as well, and the look would stay behind the finger.
const isShown = ({ target }: FocusChangeEvent) =>
  isTV || (target instanceof Element && target.matches(':focus-visible'));

/**
 * Whether an element is to look focused, and the handlers that it needs for this; the caller's run after them.
 * `isKept` false: the caller follows the focus itself.
 */
export function useFocusFlag({ onFocus, onBlur }: FocusHandlers, isKept = true) {
  const [focused, setFocused] = useState(false);
  return {
    focused: isKept && focused,
    onFocus(event: FocusChangeEvent) {
      if (isKept) setFocused(isShown(event));
      onFocus?.(event);
    },
    onBlur(event: FocusChangeEvent) {
      if (isKept) setFocused(false);
      onBlur?.(event);
    },
  };
}
