import type { ComponentType, ReactNode } from 'react';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useIPTVProfiles } from '../../state';
import type { ProviderSyncState } from '../../state/providerSync/ProviderSyncState';
import { MaterialIcon, useNavigation } from '../../ui/ui';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import {
  initialAppleProviderSyncState,
  providerSyncAttentionReasonForState,
} from '../status/providerSyncStatus';
import type { ProviderSyncTranslator } from './texts/createProviderSyncTranslator';
import { useProviderSyncTranslator } from './texts/useProviderSyncTranslator';

interface ProviderSyncSettingsProps {
  runtime: Pick<ProviderSyncRuntime, 'displayName'>;
  /** A row as all others of the settings. */
  Row: ComponentType<{
    id: string;
    title: string;
    subtitle: string;
    value: ReactNode;
    accessibilityLabel: string;
    testID: string;
    onPress(): void;
  }>;
}

/** How sync is, in a few words, and the way to its screen. */
export function ProviderSyncSettingsBase({ runtime, Row }: ProviderSyncSettingsProps) {
  const { providerSyncState = initialAppleProviderSyncState() } = useIPTVProfiles();
  const { accent } = useTheme();
  const navigation = useNavigation();
  const translate = useProviderSyncTranslator(runtime.displayName);
  return (
    <Row
      accessibilityLabel={translate('providerSync.openA11y')}
      id="providerSync"
      onPress={() => navigation.navigate('ProviderSync')}
      subtitle={summaryOf(providerSyncState, translate)}
      testID="provider-sync-settings-row"
      title={translate('providerSync.cloudTitle')}
      value={<MaterialIcon color={accent} name="cloud" />}
    />
  );
}

export function summaryOf(
  { status, automaticSyncEnabled }: ProviderSyncState,
  translate: ProviderSyncTranslator,
): string {
  const reason = providerSyncAttentionReasonForState(status);
  if (reason)
    return `${translate('providerSync.status.paused')} · ${translate(`providerSync.attentionShort.${reason}`)}`;
  if (status.kind === 'pendingCommit') return translate('providerSync.status.paused');
  return translate(automaticSyncEnabled ? 'providerSync.status.enabled' : 'providerSync.status.off');
}
