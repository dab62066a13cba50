/*
 * Draws a bordered notice, a shield followed by a translated text. It takes a translation key
 * instead of finished text, so it can be placed in a constant outside any component, where no
 * translator is at hand.
 */
import { useTranslation } from 'react-i18next';
import type { TranslationKey } from '../../core/i18n/resources';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { ShieldIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, View } from '../../ui/ui';

/** What people should know before they save what a field holds. */
export function FieldWarning({ text }: { text: TranslationKey }) {
  const { t } = useTranslation();
  return (
    <View accessibilityRole="alert" style={styles.warning}>
      <ShieldIcon color={colors.warning} size={16} style={styles.icon} />
      <Text style={styles.text}>{t(text)}</Text>
    </View>
  );
}

/**
 * The text may shrink and the icon may not, so a long warning wraps beside the icon.
 */
const styles = StyleSheet.create({
  warning: {
    flexDirection: 'row',
    gap: spacing.sm,
    marginTop: spacing.md,
    padding: spacing.md,
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.warning,
    backgroundColor: colors.warningSoft,
  },
  icon: { flexShrink: 0, marginTop: 1 },
  text: { ...typography.caption, flexShrink: 1, color: colors.warning },
});
