import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import type { ProviderProfile } from '../../core/providerProfile';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { requestTvFocus } from '../../tv/focus/focusTvTargetAfterScroll';
import { FixedList, isFocusNowhere, StyleSheet, Text, type TvElement, View } from '../../ui/ui';
import { AddProviderButton, PlatformPills } from './AddProviderButton';
import { ErrorBanner } from './ErrorBanner';
import { SAVED_PROVIDER_HEIGHT, SavedProviderRow } from './SavedProviderRow';
import { WelcomeIntro } from './WelcomeIntro';

interface SavedProviderListProps {
  profiles: readonly ProviderProfile[];
  error: string | null;
  onAdd(): void;
  onSelect(profile: ProviderProfile): void;
  onDelete(profile: ProviderProfile): void;
}

export function SavedProviderList({ profiles, error, onAdd, onSelect, onDelete }: SavedProviderListProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const addButton = useRef<TvElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a provider that is deleted takes the focus along
  useEffect(() => {
    if (isTV && isFocusNowhere()) requestTvFocus(addButton.current);
  }, [profiles]);
  const header = (
    <>
      <View style={styles.header}>
        <WelcomeIntro />
        <Text style={[styles.eyebrow, { color: accent }]}>{t('welcome.selectProfile')}</Text>
      </View>
      {error !== null && (
        <View style={styles.error}>
          <ErrorBanner error={error} />
        </View>
      )}
    </>
  );
  const footer = (
    <View style={styles.footer}>
      <AddProviderButton ref={addButton} onPress={onAdd} />
      <PlatformPills />
    </View>
  );
  return (
    <FixedList
      contentContainerStyle={styles.page}
      data={profiles}
      extraData={onSelect}
      footer={footer}
      header={header}
      itemLength={SAVED_PROVIDER_HEIGHT + spacing.md}
      keyExtractor={({ id }) => id}
      style={styles.list}
      renderItem={({ item }) => (
        <SavedProviderRow onDelete={() => onDelete(item)} onSelect={() => onSelect(item)} profile={item} />
      )}
    />
  );
}

const styles = StyleSheet.create({
  // Room for an error, which may come when the focus is there already.
  list: { scrollPadding: spacing.xl, scrollPaddingTop: 2 * spacing.huge },
  page: {
    width: '100%',
    maxWidth: 860,
    alignSelf: 'center',
    justifyContent: 'center',
    padding: spacing.xl,
  },
  header: { alignItems: 'center', gap: spacing.md, paddingBottom: spacing.lg },
  eyebrow: { ...typography.eyebrow, marginTop: spacing.sm },
  error: {
    // It tells of a provider further down, too.
    position: 'sticky' as 'relative',
    top: 0,
    zIndex: 20,
    marginBottom: spacing.lg,
    borderRadius: radii.md,
    backgroundColor: colors.bg,
  },
  footer: { gap: spacing.lg, paddingTop: spacing.sm },
});
