import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { ActionText } from './ActionText';
import { SectionHeader } from './SectionHeader';
import { SettingRow } from './SettingRow';
import { SettingsAdvancedPlayerDiagnosticsSection } from './SettingsAdvancedPlayerDiagnosticsSection';

interface SettingsAdvancedSectionProps {
  showsDiagnostics: boolean;
  onClearCache(): void;
  onLogout(): void;
  /** Between the player and what clears data. */
  children: ReactNode;
}

export function SettingsAdvancedSection(props: SettingsAdvancedSectionProps) {
  const { showsDiagnostics, onClearCache, onLogout, children } = props;
  const { t } = useTranslation();
  return (
    <>
      <SectionHeader title={t('settings.category.advanced')} />
      <SettingsAdvancedPlayerDiagnosticsSection showsDiagnostics={showsDiagnostics} />
      {children}
      <SettingRow
        id="clearCache"
        onPress={onClearCache}
        subtitle={t('settings.clearEpgAndAppCacheSubtitle')}
        title={t('settings.clearEpgAndAppCache')}
        value={<ActionText tone="danger">{t('clear')}</ActionText>}
      />
      <SettingRow
        id="logout"
        onPress={onLogout}
        subtitle={t('settings.logoutAndClearDataSubtitle')}
        title={t('settings.logoutAndClearData')}
        value={<ActionText tone="danger">{t('settings.logoutCta')}</ActionText>}
      />
    </>
  );
}
