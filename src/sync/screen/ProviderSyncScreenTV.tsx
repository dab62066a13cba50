import { useEffect, useRef } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, targets, typography } from '../../core/theme/designTokens';
import { providerSyncLayout, tvTitledScreen } from '../../core/theme/layoutTokens';
import { AppScreen } from '../../tv/frames/AppScreen';
import { TvFocusBoundary, TvScreenShell } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  FOCUS_OUTLINE_REACH,
  ScrollView,
  type ScrollViewElement,
  StyleSheet,
  Text,
  useNavigation,
  View,
} from '../../ui/ui';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { useProviderSyncFocus } from './focus/useProviderSyncFocus';
import { PairingSection } from './PairingSection';
import { ProviderSyncControlsProvider } from './ProviderSyncControlsContext';
import { SyncActionButtons } from './SyncActionButtons';
import { SyncButton } from './SyncButton';
import { SyncStatusCards } from './SyncStatusCards';
import { ADVANCED_ACTIONS, BACKUP_ACTIONS, DECISIONS } from './syncActions';
import { useProviderSyncScreenModel } from './useProviderSyncScreenModel';

/** Where people look after the backup of their providers: on a television, and with the same controls on a phone. */
export function ProviderSyncScreenTV({ runtime }: { runtime: ProviderSyncRuntime }) {
  const navigation = useNavigation();
  const model = useProviderSyncScreenModel(runtime);
  const { advancedOpen, controller, message, shown, status, translate } = model;
  const controls = useProviderSyncFocus(shown);
  const { typography: sizes } = useTvPlatformMetrics();
  const title = translate('providerSync.cloudTitle');
  const scroller = useRef<ScrollViewElement>(null);
  const isPairing = shown.pairingSessionActive || shown.pairingInputVisible;
  useEffect(() => {
    // The code, or the keys to type it with, would begin at the lower edge. A remote scrolls with the focus.
    if (isPairing && !isTV) scroller.current?.scrollToEnd();
  }, [isPairing]);
  return (
    <AppScreen tvSafePadding={false}>
      <TvScreenShell
        contentStyle={isTV && tvTitledScreen}
        overscanSafe={isTV}
        subtitle={isTV ? translate('providerSync.screenSubtitleTV') : undefined}
        title={isTV ? title : undefined}
      >
        <ProviderSyncControlsProvider value={controls}>
          <ScrollView
            ref={scroller}
            contentContainerStyle={styles.page}
            style={[styles.scroller, message !== null && { scrollPaddingTop: 2 * spacing.huge }]}
          >
            <TvFocusBoundary autoFocus style={styles.column}>
              <SyncButton
                fullWidth={false}
                icon="arrow-back"
                id="back"
                label={translate('providerSync.action.back')}
                onPress={() => navigation.goBack()}
                style={styles.back}
              />
              {!isTV && (
                <View>
                  <Text accessibilityRole="header" style={styles.title}>
                    {title}
                  </Text>
                  <Text style={styles.subtitle}>{translate('providerSync.screenSubtitle')}</Text>
                </View>
              )}
              <SyncStatusCards model={model} />
              {message && (
                <Text accessibilityLiveRegion="polite" style={[styles.message, isTV && textSize(sizes.body)]}>
                  {message}
                </Text>
              )}
              {shown.connectVisible && (
                <SyncButton
                  icon="link"
                  id="connect"
                  label={translate('providerSync.action.connect')}
                  onPress={() => void controller.authorize(status.kind === 'accountUnavailable')}
                  variant="primary"
                />
              )}
              <SyncActionButtons actions={BACKUP_ACTIONS} model={model} />
              <PairingSection model={model} />
              <SyncActionButtons actions={DECISIONS} model={model} />
              {shown.advancedVisible && (
                <SyncButton
                  id="advanced"
                  label={translate('providerSync.advanced.title')}
                  onPress={controller.toggleAdvanced}
                  trailingIcon={advancedOpen ? 'expand-less' : 'expand-more'}
                />
              )}
              {shown.advancedVisible && advancedOpen && (
                <SyncActionButtons actions={ADVANCED_ACTIONS} model={model} />
              )}
            </TvFocusBoundary>
          </ScrollView>
        </ProviderSyncControlsProvider>
      </TvScreenShell>
    </AppScreen>
  );
}

const styles = StyleSheet.create({
  scroller: { flex: 1, scrollPadding: spacing.xxl },
  page: {
    alignItems: 'center',
    paddingVertical: spacing.lg,
    paddingHorizontal: isTV ? FOCUS_OUTLINE_REACH : spacing.lg,
  },
  column: {
    width: '100%',
    maxWidth: isTV ? providerSyncLayout.tvMaxWidth : providerSyncLayout.mobileMaxWidth,
    gap: spacing.md,
  },
  back: { alignSelf: 'flex-start', minHeight: targets.mobile.minSize },
  title: { ...typography.headline, color: colors.text },
  subtitle: { ...typography.body, marginTop: spacing.xs, color: colors.textDim },
  message: {
    ...typography.body,
    // It tells of what was pressed further down, too.
    position: 'sticky' as 'relative',
    top: 0,
    zIndex: 20,
    padding: spacing.lg,
    borderRadius: radii.md,
    borderWidth: 1,
    borderColor: colors.borderStrong,
    color: colors.text,
    backgroundColor: colors.elevated,
    // What passes below it would show at its corners.
    boxShadow: `0 0 0 ${FOCUS_OUTLINE_REACH}px ${colors.bg}`,
  },
});
