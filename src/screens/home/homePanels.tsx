/*
 * Draws the panels that stand in for the home content while the library loads, after a load has
 * failed, or when there is nothing to show. The error panel leaves the retry to its caller, while
 * the empty panel reads app and profile state itself and chooses between error, loading and empty.
 * Failure and emptiness share one private layout of icon, title, optional message and children,
 * and the caller of that layout supplies the spacing around it.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { colors } from '../../core/theme/colors';
import { radii, spacing, surfaces, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { LongWait } from '../../core/waiting/LongWait';
import { useIPTVAppState, useIPTVProfiles } from '../../state';
import { FocusableButton, LoadingSkeleton } from '../../tv/kit';
import { OptionalText } from '../../tv/tiles/OptionalText';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  ActivityIndicator,
  MaterialIcon,
  type MaterialIconName,
  StyleSheet,
  Text,
  type TvElement,
  View,
} from '../../ui/ui';

/**
 * A hook, because the TV gutter comes from useTvPlatformMetrics. That call also runs on phones,
 * where its result goes unused, so the order of hooks does not depend on the platform.
 */
const usePlace = () => {
  const { contentGutter } = useTvPlatformMetrics().layout;
  return isTV
    ? { marginTop: contentGutter, marginHorizontal: contentGutter }
    : { marginTop: spacing.xxl, marginHorizontal: spacing.lg };
};

export function HomeDiscoveryLoadingState() {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const place = usePlace();
  return (
    <LongWait>
      <View style={[styles.loading, place]}>
        <ActivityIndicator color={accent} size="large" />
        <Text numberOfLines={2} style={styles.title}>
          {t('loading')}
        </Text>
        <LoadingSkeleton height={18} style={styles.skeleton} width="72%" />
        <LoadingSkeleton height={48} style={styles.skeleton} width="88%" />
        <LoadingSkeleton height={48} style={styles.skeleton} width="52%" />
      </View>
    </LongWait>
  );
}

export function HomeDiscoveryErrorState({
  retryRef,
  onRetry,
}: {
  retryRef: React.Ref<TvElement>;
  onRetry(): void;
}) {
  const { t } = useTranslation();
  // usePlace is called inside the JSX, but on each render and under no condition, as hooks
  // require.
  return (
    <EmptyState
      icon="error-outline"
      message={t('home.loadError')}
      style={usePlace()}
      title={t('errorBoundary.title')}
    >
      <FocusableButton ref={retryRef} label={t('errorBoundary.retry')} onPress={onRetry} variant="ghost" />
    </EmptyState>
  );
}

/**
 * retryRef is attached only in the error case; the loading and empty cases have no button to carry
 * it.
 */
interface EmptyLibraryProps {
  retryRef?: React.Ref<TvElement>;
  /** The ways into the library, as long as there may be one. */
  children?: ReactNode;
}

export function HomeDiscoveryEmptyState({ retryRef, children }: EmptyLibraryProps) {
  const { t } = useTranslation();
  const { isLoading, error } = useIPTVAppState();
  const { profiles, currentProfile, libraryScope, loadProfile } = useIPTVProfiles();
  // An error counts only once loading has ended. As soon as a retry sets isLoading, this panel
  // gives way to the children and the loading panel, even if the old error is still in state.
  if (error && !isLoading) {
    // One that has never loaded is in scope, but not the current one.
    const id = libraryScope.type === 'profile' ? libraryScope.profileId : currentProfile?.id;
    // The scope holds just an id, while loadProfile takes the whole profile. With a scope on
    // profile B and A still current, B is the one that is retried.
    const shown = profiles.find((profile) => profile.id === id);
    // Does nothing when no profile matches, for example when the scope is of another type and
    // there is no current profile. The promise is not awaited; the panel follows isLoading and
    // error instead.
    const retry = () => shown && void loadProfile(shown);
    return (
      <EmptyState icon="error-outline" style={styles.empty} title={error}>
        <FocusableButton ref={retryRef} label={t('errorBoundary.retry')} onPress={retry} variant="ghost" />
      </EmptyState>
    );
  }
  return (
    <>
      {children}
      {/* Another provider was chosen, and its library is on the way. */}
      {isLoading ? (
        <HomeDiscoveryLoadingState />
      ) : (
        <EmptyState icon="live-tv" style={styles.empty} title={t('home.empty')} />
      )}
    </>
  );
}

interface EmptyStateProps {
  icon: MaterialIconName;
  title: string;
  message?: string;
  style: object;
  children?: ReactNode;
}

/**
 * The passed style comes last and refines the shared one: styles.empty replaces the vertical part
 * of its padding, while the result of usePlace adds margins and leaves the padding as it is.
 */
function EmptyState({ icon, title, message, style, children }: EmptyStateProps) {
  return (
    <View style={[styles.state, style]}>
      <View style={styles.plate}>
        <MaterialIcon color={colors.textDim} name={icon} size={36} />
      </View>
      <Text style={styles.title}>{title}</Text>
      <OptionalText style={styles.message}>{message}</OptionalText>
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  loading: {
    alignItems: 'center',
    gap: spacing.md,
    padding: spacing.xxl,
    borderRadius: radii.xl,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: colors.surfaceGlass,
  },
  skeleton: { maxWidth: 520 },
  state: { alignItems: 'center', gap: spacing.md, padding: spacing.xxl },
  empty: { paddingVertical: spacing.huge },
  plate: {
    width: 72,
    height: 72,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radii.pill,
    ...surfaces.plate,
  },
  title: { ...typography.title, color: settingsPalette.text, textAlign: 'center' },
  message: { ...typography.body, maxWidth: 560, color: settingsPalette.textMuted, textAlign: 'center' },
});
