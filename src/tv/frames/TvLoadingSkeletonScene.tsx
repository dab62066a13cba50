/*
 * Imitates a loading screen with three header bars and a number of equal rows, each with a small
 * picture block and two lines of text. It holds no state and is drawn from its props alone.
 */
import { spacing } from '../../core/theme/designTokens';
import { type StyleProp, StyleSheet, View, type ViewStyle } from '../../ui/ui';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { LoadingSkeleton } from './LoadingSkeleton';

/** What a list shows while its first page loads. */
export function TvLoadingSkeletonScene({ rows = 5, style }: { rows?: number; style?: StyleProp<ViewStyle> }) {
  // With `rows` at 0 only the header bars remain. The index can serve as key because the rows have
  // no identity or state that could get mixed up.
  return (
    <View style={[styles.scene, style]}>
      <View style={styles.hero}>
        <LoadingSkeleton width="52%" height={18} />
        <LoadingSkeleton width="72%" height={42} />
        <LoadingSkeleton width="44%" height={18} />
      </View>
      {Array.from({ length: rows }, (_, row) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows are all alike
        <View key={row} style={styles.row}>
          <LoadingSkeleton width={86} height={54} />
          <View style={styles.texts}>
            <LoadingSkeleton width="72%" height={16} />
            <LoadingSkeleton width="44%" height={12} />
          </View>
        </View>
      ))}
    </View>
  );
}

/**
 * `overflow: 'hidden'` on the scene cuts off rows that don't fit, so `rows` need not match the
 * height of the screen.
 */
const styles = StyleSheet.create({
  scene: {
    flex: 1,
    gap: spacing.md,
    padding: tvMetroTheme.layout.contentGutter,
    overflow: 'hidden',
    backgroundColor: tvMetroTheme.colors.background,
  },
  hero: { gap: spacing.md, marginBottom: spacing.lg },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    minHeight: 82,
    padding: spacing.md,
    borderRadius: tvMetroTheme.tile.radius,
    backgroundColor: tvMetroTheme.colors.surface,
  },
  texts: { flex: 1, gap: spacing.sm },
});
