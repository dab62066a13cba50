/*
 * Shows the shield, title and subtitle that head the PIN card, worded by the mode. When leaving is
 * refused, it appends the reason to the subtitle.
 */
import { useTranslation } from 'react-i18next';
import { colors } from '../../../core/theme/colors';
import { spacing, typography } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { ShieldIcon } from '../../../ui/icons/outlineIcons';
import { StyleSheet, Text, View } from '../../../ui/ui';
import { PIN_TEXTS, type PinMode } from './pinMode';

interface PinIntroProps {
  mode: PinMode;
  /** Nobody gets past without a PIN, and must hear why. */
  isLeavingRefused: boolean;
}

/**
 * The extra sentence sits in the same text element and brings its own leading space, so it wraps
 * on as part of the paragraph. The accent colours come from the theme at render time and therefore
 * cannot be part of the static styles.
 */
export function PinIntro({ mode, isLeavingRefused }: PinIntroProps) {
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const texts = PIN_TEXTS[mode];
  return (
    <View style={styles.intro}>
      <View style={[styles.plate, { backgroundColor: accentSoft }]}>
        <ShieldIcon color={accent} size={26} />
      </View>
      <Text accessibilityRole="header" style={styles.title}>
        {t(texts.title)}
      </Text>
      <Text style={styles.subtitle}>
        {t(texts.subtitle)}
        {isLeavingRefused && ` ${t('pin.subtitle.needed')}`}
      </Text>
    </View>
  );
}

/**
 * The plate's radius is half its side, 26 of 52, which makes it a circle; change both together.
 */
const styles = StyleSheet.create({
  intro: { alignItems: 'center', gap: spacing.sm },
  plate: { width: 52, height: 52, borderRadius: 26, alignItems: 'center', justifyContent: 'center' },
  title: { ...typography.title, color: colors.text, textAlign: 'center' },
  subtitle: { ...typography.body, color: colors.textDim, textAlign: 'center', maxWidth: 560 },
});
