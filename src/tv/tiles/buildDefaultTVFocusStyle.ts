import { isAndroidTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { focus } from '../../core/theme/designTokens';
import { focusOutline, StyleSheet, type ViewStyle } from '../../ui/ui';

const NO_GLOW = { shadowOpacity: 0, shadowRadius: 0, shadowOffset: { width: 0, height: 0 }, elevation: 0 };

/** The outline of a focused element that draws none of its own. It takes no room. */
export function buildDefaultTVFocusStyle(color: string = colors.accent): ViewStyle {
  return {
    ...(isAndroidTV ? NO_GLOW : focus.glow),
    borderColor: color,
    shadowColor: color,
    ...focusOutline(color),
  };
}

export const defaultTVFocusStyle = StyleSheet.create({ focused: buildDefaultTVFocusStyle() });
