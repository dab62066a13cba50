/*
 * Draws a one-line title with an optional note at the far end of the same row, in the fixed metro
 * theme.
 */
import { StyleSheet, Text, View } from '../../ui/ui';
import { OptionalText } from '../tiles/OptionalText';
import { textSize } from '../tokens/textSize';
import { tvMetroTheme } from '../tokens/tvMetroTheme';

const { colors, spacing, typography } = tvMetroTheme;

export function TvSectionHeader({ title, meta }: { title: string; meta?: string }) {
  return (
    <View style={styles.header}>
      <Text numberOfLines={1} style={styles.title}>
        {title}
      </Text>
      <OptionalText numberOfLines={1} style={styles.meta}>
        {meta}
      </OptionalText>
    </View>
  );
}

/**
 * Only the title is told to shrink, so a long title is cut before the note gives up width; the
 * note's left margin keeps the two apart when the row is full.
 */
const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    minHeight: 44,
    paddingHorizontal: spacing.lg,
  },
  title: { ...textSize(typography.section), flexShrink: 1, color: colors.text, fontWeight: '800' },
  meta: { ...textSize(typography.meta), marginLeft: spacing.md, color: colors.textMuted, fontWeight: '700' },
});
