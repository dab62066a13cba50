import type { ComponentType, ReactNode } from 'react';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useIPTVProfiles } from '../../state';
import { MaterialIcon, useNavigation } from '../../ui/ui';
import type { ProviderSyncRuntime } from '../cloud/ProviderSyncRuntime';
import { initialAppleProviderSyncState } from '../status/providerSyncStatus';
import { providerSyncSummary } from './texts/providerSyncSummary';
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
      subtitle={providerSyncSummary(translate, providerSyncState)}
      testID="provider-sync-settings-row"
      title={translate('providerSync.cloudTitle')}
      value={<MaterialIcon color={accent} name="cloud" />}
    />
  );
}
