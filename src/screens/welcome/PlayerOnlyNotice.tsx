/*
 * Shows the legal notice that the app is only a player, beside a shield in the accent colour.
 */
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { ShieldIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, type TextStyle, View } from '../../ui/ui';

/**
 * `textStyle` comes last and so wins over the default text style. A television cuts the notice off
 * after three lines; elsewhere it runs to its full length.
 */
export function PlayerOnlyNotice({ textStyle }: { textStyle?: TextStyle }) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  return (
    <View style={styles.notice}>
      <ShieldIcon color={accent} size={16} style={styles.icon} />
      <Text numberOfLines={isTV ? 3 : undefined} style={[styles.text, textStyle]}>
        {t('legal.playerOnlyNotice')}
      </Text>
    </View>
  );
}

const styles = StyleSheet.create({
  notice: { flexDirection: 'row', gap: spacing.sm, maxWidth: 820 },
  icon: { flexShrink: 0, marginTop: 1 },
  text: { ...typography.caption, flexShrink: 1, maxWidth: 680, color: colors.textMuted },
});
