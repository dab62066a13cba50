/*
 * Provides two pieces for the start of the app: the button that leads to adding a provider, and a
 * row of platform names. They share no state; each takes its look from the theme tokens.
 */
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { FocusableButton } from '../../tv/kit';
import { ArrowRightIcon } from '../../ui/icons/outlineIcons';
import { StyleSheet, Text, type TvElement, View } from '../../ui/ui';

/**
 * Asks for the television's first focus wherever it is mounted, so a screen should not show a
 * second element that does the same. `ref` arrives as an ordinary prop and is handed on to the
 * button.
 */
export function AddProviderButton({ ref, onPress }: { ref?: Ref<TvElement>; onPress(): void }) {
  const { t } = useTranslation();
  return (
    <FocusableButton
      ref={ref}
      fullWidth
      hasTVPreferredFocus
      label={t('welcome.addProvider')}
      onPress={onPress}
      trailing={<ArrowRightIcon color={colors.text} size={18} />}
    />
  );
}

/**
 * Each name is also the React key of its pill, so no name may occur twice.
 */
const PLATFORMS = ['iOS', 'iPadOS', 'tvOS', 'Android', 'Android TV'];

/** Where else the app runs; a television has no room for it. */
export function PlatformPills() {
  if (isTV) return null;
  return (
    <View style={styles.pills}>
      {PLATFORMS.map((platform) => (
        <Text key={platform} style={styles.pill}>
          {platform}
        </Text>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  pills: { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center', gap: spacing.sm },
  pill: {
    ...typography.caption,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.xs,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: colors.border,
    color: colors.textMuted,
  },
});
