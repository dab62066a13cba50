/*
 * Shows an error in a box that is announced as an alert, or nothing at all for null and for an
 * empty text, so callers can render it without a check of their own.
 */
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { StyleSheet, Text, View } from '../../ui/ui';

export function ErrorBanner({ error }: { error: string | null }) {
  return error ? (
    <View accessibilityRole="alert" style={styles.banner}>
      <Text style={styles.text}>{error}</Text>
    </View>
  ) : null;
}

const styles = StyleSheet.create({
  banner: {
    alignSelf: 'stretch',
    padding: spacing.md,
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.danger,
    backgroundColor: colors.dangerSoft,
  },
  text: { ...typography.body, color: colors.danger, textAlign: 'center' },
});
