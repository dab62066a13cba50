/*
 * Draws the main control of a title's details: a single focusable button whose label and hint
 * follow isSeries, while what a press does is left wholly to the caller's onPress. When
 * hasNoSeasons is set, a two-line notice takes the button's place, so there is nothing here to
 * focus or press.
 */
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { FocusableButton } from '../../tv/kit';
import { PlayIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, View } from '../../ui/ui';

interface PrimaryActionProps {
  isSeries: boolean;
  hasNoSeasons: boolean;
  onPress(): void;
}

/** Plays the film or opens the seasons, and says so when the provider has none. */
export function PrimaryAction({ isSeries, hasNoSeasons, onPress }: PrimaryActionProps) {
  const { t } = useTranslation();
  const { accentText } = useTheme();
  // This comes before isSeries is looked at. A caller must therefore set it just for a series
  // known to be empty; a film, or a series whose seasons are still unknown, would lose its button.
  if (hasNoSeasons) {
    return (
      <View style={styles.none}>
        <Text numberOfLines={1} style={styles.title}>
          {t('series.noSeasonsTitle')}
        </Text>
        <Text numberOfLines={2} style={styles.hint}>
          {t('series.noSeasonsHint')}
        </Text>
      </View>
    );
  }
  // Films and series share this button, so it keeps its place and its claim to the first focus
  // whichever kind is shown.
  return (
    <FocusableButton
      accessibilityHint={t(isSeries ? 'tv.openSeasonsHint' : 'tv.openDetailsHint')}
      hasTVPreferredFocus
      label={t(isSeries ? 'media.episodes' : 'media.play')}
      leading={<PlayIcon aria-hidden color={accentText} fill={accentText} size={18} />}
      onPress={onPress}
    />
  );
}

const styles = StyleSheet.create({
  none: {
    minHeight: isTV ? 56 : 48,
    maxWidth: isTV ? 420 : 320,
    justifyContent: 'center',
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    borderRadius: radii.md,
    backgroundColor: colors.overlayControlSoft,
  },
  title: { ...typography.body, color: colors.text, fontWeight: '700' },
  hint: { ...typography.caption, color: colors.textDim },
});
