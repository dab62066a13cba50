/*
 * Draws one rounded bar in the soft border colour; the caller's style comes last in the array, so
 * it can override the width and height as well as the bar's own look.
 */
import { colors } from '../../core/theme/colors';
import { radii } from '../../core/theme/designTokens';
import { type StyleProp, StyleSheet, View, type ViewStyle } from '../../ui/ui';

export interface LoadingSkeletonProps {
  width?: ViewStyle['width'];
  height?: number;
  style?: StyleProp<ViewStyle>;
}

/** Stands where a text or picture will be. */
export function LoadingSkeleton({ width = '100%', height = 16, style }: LoadingSkeletonProps) {
  return <View style={[styles.bar, { width, height }, style]} />;
}

const styles = StyleSheet.create({
  bar: { borderRadius: radii.md, backgroundColor: colors.borderSoft, opacity: 0.85 },
});
