import { useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii, spacing, typography } from '../../core/theme/designTokens';
import { useIPTVProfiles } from '../../state';
import { FocusableButton } from '../../tv/kit';
import {
  MaterialIcon,
  type MaterialIconName,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
  useNavigation,
  View,
} from '../../ui/ui';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import {
  initialAppleProviderSyncState,
  providerSyncConnectionStateForState,
} from '../status/providerSyncStatus';
import { confirmProviderSync } from './confirmProviderSync';
import { providerSyncIssueText } from './texts/providerSyncIssueText';
import { providerSyncResultMessage } from './texts/providerSyncResultMessage';
import { useProviderSyncTranslator } from './texts/useProviderSyncTranslator';

/** Offers a new device the providers that the person's others have. */
export function ProviderSyncWelcomeBase({ runtime }: { runtime: Pick<ProviderSyncRuntime, 'displayName'> }) {
  const sync = useIPTVProfiles();
  const { useProviderSyncCloud: restore } = sync;
  const navigation = useNavigation();
  const translate = useProviderSyncTranslator(runtime.displayName);
  const { status, lastAction } = sync.providerSyncState ?? initialAppleProviderSyncState();
  const connectionState = providerSyncConnectionStateForState(status);
  const account = translate(`providerSync.connection.${connectionState}`);
  const result = lastAction && providerSyncResultMessage(translate, lastAction.result);
  const message = result ?? providerSyncIssueText(translate, status);
  const canRestore = !sync.isProviderSyncing && status.kind === 'remoteChanged';
  /** What leads on: a remote coming down to the buttons would else stop at one that rests. */
  const [next, setNext] = useState<TvElement | null>(null);
  return (
    <View style={styles.card}>
      <Text accessibilityRole="header" style={styles.title}>
        {translate('providerSync.restoreTitle')}
      </Text>
      <Text style={styles.text}>{translate('providerSync.restoreDescriptionShort')}</Text>
      <Text style={styles.text}>{translate('providerSync.accountStatus', { status: account })}</Text>
      {message && (
        <Text accessibilityLiveRegion="polite" style={[styles.text, styles.message]}>
          {message}
        </Text>
      )}
      <TVFocusGuideView destinations={[next]} style={styles.buttons}>
        <FocusableButton
          disabled={sync.isProviderSyncing || connectionState !== 'connected'}
          label={translate('providerSync.action.checkBackup')}
          leading={icon('cloud-download')}
          onPress={() => void sync.checkProviderSyncCloud()}
          variant="ghost"
        />
        <FocusableButton
          ref={canRestore ? setNext : undefined}
          disabled={!canRestore}
          label={translate('providerSync.action.restoreBackup')}
          leading={icon('cloud-download')}
          onPress={() => confirmProviderSync(translate, 'restore', () => void restore())}
        />
        <FocusableButton
          ref={canRestore ? undefined : setNext}
          label={translate('providerSync.action.openSettings')}
          leading={icon('settings')}
          onPress={() => navigation.navigate('ProviderSync')}
          variant="ghost"
        />
      </TVFocusGuideView>
    </View>
  );
}

const icon = (name: MaterialIconName) => <MaterialIcon color={colors.text} name={name} size={20} />;

const styles = StyleSheet.create({
  card: {
    width: '100%',
    gap: spacing.xs,
    padding: spacing.lg,
    borderRadius: radii.lg,
    borderWidth: 1,
    borderColor: colors.borderSoft,
    backgroundColor: colors.surface,
  },
  title: { ...typography.subtitle, fontWeight: '700', color: colors.text, textAlign: 'center' },
  text: { ...typography.body, color: colors.textDim, textAlign: 'center' },
  message: { color: colors.text },
  buttons: {
    marginTop: spacing.sm,
    gap: spacing.md,
    ...(isTV && { flexDirection: 'row', flexWrap: 'wrap', justifyContent: 'center' }),
  },
});
