import { isAndroidTV } from '../../core/device/runtimePlatform';
import { focus } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import {
  focusOutline,
  type PressableProps,
  type PressEvent,
  useReducedMotion,
  type ViewStyle,
} from '../../ui/ui';
import { glowStyle } from './glowStyle';
import { useFocusFlag } from './useFocusFlag';

export type FocusLookOptions = Pick<PressableProps, 'onFocus' | 'onBlur'> & {
  /** Both are called when the element is pressed, this one first. */
  onSelect?(event: PressEvent): void;
  onPress?(event: PressEvent): void;
  /** The element shows its focus in a way of its own; only its size changes here. */
  noRing?: boolean;
};

/** What focus adds to a button or card, and the handlers that follow it. */
export function useFocusLook({ onSelect, onPress, noRing = false, ...handlers }: FocusLookOptions) {
  const { accent } = useTheme();
  const { focused, onFocus, onBlur } = useFocusFlag(handlers);
  const isMotionReduced = useReducedMotion();
  const press = (event: PressEvent) => {
    onSelect?.(event);
    onPress?.(event);
  };
  const focusStyle = buildFocusStyle(focused, isMotionReduced, accent, noRing);
  return { focused, focusStyle, focusable: { focusable: true, onFocus, onBlur, onPress: press } };
}

function buildFocusStyle(
  focused: boolean,
  reduceMotion: boolean,
  accent: string,
  noRing: boolean,
): ViewStyle {
  if (!focused) return {};
  const ring = {
    ...focusOutline(accent),
    borderColor: accent,
    ...(!isAndroidTV && glowStyle(accent, focus.glow)),
  };
  return {
    ...(!noRing && ring),
    ...(!reduceMotion && !isAndroidTV && { transform: [{ scale: focus.scale }] }),
  };
}
