/*
 * Renders the advanced part of the settings as a stack of rows. The player and its setter come
 * from the settings context, while clearing the cache and logging out are callbacks of the caller.
 * The player row writes a choice straight through the setter. The diagnostics rows depend on a
 * flag, and whatever the caller passes as children lands above the two danger rows.
 */
import type { ReactNode } from 'react';
import { useTranslation } from 'react-i18next';
import { getAvailablePlayerTypesForPlatform } from '../../core/playerBackend/playerBackendSelection';
import { useSettings } from '../../core/settings/SettingsProvider';
import { ActionText } from './ActionText';
import { ChoiceRow } from './ChoiceRow';
import { DiagnosticsSettings } from './DiagnosticsSettings';
import { SectionHeader } from './SectionHeader';
import { SettingRow } from './SettingRow';

/**
 * Looked up by the stored player type, both for the choices in the menu and for the row's
 * subtitle, so a new player type needs an entry here.
 */
const PLAYER_LABELS = {
  vlplayer: 'settings.playerType.vlplayer',
  native: 'settings.playerType.exoNative',
} as const;

interface AdvancedSettingsProps {
  showsDiagnostics: boolean;
  onClearCache(): void;
  onLogout(): void;
  /** Between the player and what clears data. */
  children: ReactNode;
}

export function AdvancedSettings(props: AdvancedSettingsProps) {
  const { showsDiagnostics, onClearCache, onLogout, children } = props;
  const { t } = useTranslation();
  const { playerType, setPlayerType } = useSettings();
  // A single available player leaves nothing to choose: with one entry the length test fails and
  // the row is left out, with two it shows.
  const playerTypes = getAvailablePlayerTypesForPlatform();
  return (
    <>
      <SectionHeader title={t('settings.category.advanced')} />
      {playerTypes.length > 1 && (
        <ChoiceRow
          id="playerType"
          onSelect={setPlayerType}
          options={playerTypes.map((value) => ({ label: t(PLAYER_LABELS[value]), value }))}
          selectedValue={playerType}
          subtitle={t(PLAYER_LABELS[playerType])}
          title={t('playerSettings')}
          value={t('settings.change')}
        />
      )}
      {showsDiagnostics && <DiagnosticsSettings />}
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
