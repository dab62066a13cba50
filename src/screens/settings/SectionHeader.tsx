/*
 * Draws the title of a settings section as dimmed text, announced as a header so that screen
 * readers can tell it from the rows.
 */
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { StyleSheet, Text } from '../../ui/ui';

export function SectionHeader({ title }: { title: string }) {
  return (
    <Text accessibilityRole="header" style={styles.title}>
      {title}
    </Text>
  );
}

const styles = StyleSheet.create({
  title: { ...typography.section, marginTop: spacing.sm, marginBottom: spacing.sm, color: colors.textDim },
});
