import { colors } from '../../core/theme/colors';
import { radii } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { type StyleProp, StyleSheet, View, type ViewStyle } from '../../ui/ui';

/** How far something has run, in percent. */
export function ProgressTrack({ progress, style }: { progress: number; style?: StyleProp<ViewStyle> }) {
  const { accent } = useTheme();
  const width = `${Math.min(100, Math.max(0, progress))}%` as const;
  return (
    <View style={[styles.track, style]}>
      <View style={{ width, height: '100%', backgroundColor: accent }} />
    </View>
  );
}

const styles = StyleSheet.create({
  track: {
    height: 4,
    borderRadius: radii.pill,
    overflow: 'hidden',
    backgroundColor: colors.overlayControlPressed,
  },
});
