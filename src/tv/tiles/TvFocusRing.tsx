import { colors } from '../../core/theme/colors';
import { type StyleProp, StyleSheet, View, type ViewStyle } from '../../ui/ui';
import { tvMetroTheme } from '../tokens/tvMetroTheme';

export type TvSurfaceVariant = 'tile' | 'poster' | 'row' | 'button' | 'overlayAction';

export interface TvFocusRingOptions {
  focused?: boolean;
  disabled?: boolean;
  accent?: string;
  variant?: TvSurfaceVariant;
}

/** The border of an element, as wide without focus as with it, so that nothing moves. */
export function getTvFocusRingStyle(options: TvFocusRingOptions): {
  borderWidth: number;
  borderColor: string;
} {
  const { focused = false, disabled = false, accent = colors.accent, variant = 'tile' } = options;
  const resting = variant === 'overlayAction' ? tvMetroTheme.overlay.borderSoft : colors.transparent;
  const borderColor = disabled ? colors.transparent : focused ? accent : resting;
  return { borderWidth: tvMetroTheme.focus.ringWidth, borderColor };
}

/** The ring for an element that has no border of its own: it lies over the parent. */
export function TvFocusRing({ style, ...options }: TvFocusRingOptions & { style?: StyleProp<ViewStyle> }) {
  return <View pointerEvents="none" style={[StyleSheet.absoluteFill, getTvFocusRingStyle(options), style]} />;
}
