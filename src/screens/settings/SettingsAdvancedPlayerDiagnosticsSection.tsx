import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { getAvailablePlayerTypesForPlatform } from '../../core/playerBackend/playerBackendSelection';
import { useSettings } from '../../core/settings/SettingsProvider';
import { showAlert } from '../../ui/ui';
import { ActionText } from './ActionText';
import { ChoiceRow } from './ChoiceRow';
import {
  exportPlayerDiagnostics,
  getPlayerDiagnosticsActions,
  submitPlayerDiagnostics,
} from './diagnostics/playerDiagnosticsExport';
import { SettingRow } from './SettingRow';
import { useOneAtATime } from './useOneAtATime';

const PLAYER_LABELS = {
  vlplayer: 'settings.playerType.vlplayer',
  native: 'settings.playerType.exoNative',
} as const;

/** What plays, and how it went: for a person to save or to send to support. */
export function SettingsAdvancedPlayerDiagnosticsSection({
  showsDiagnostics,
}: {
  showsDiagnostics: boolean;
}) {
  const { t } = useTranslation();
  const { playerType, setPlayerType } = useSettings();
  const playerTypes = getAvailablePlayerTypesForPlatform();
  const actions = showsDiagnostics ? getPlayerDiagnosticsActions({ isTV }) : [];

  const save = useOneAtATime(async () => {
    const result = await exportPlayerDiagnostics();
    if (!result.ok) {
      showAlert(t('error'), t('settings.playback.exportDiagnosticsFailed'));
      return;
    }
    const { fileUri, observationCount: count } = result;
    const message = count
      ? t('settings.playback.exportDiagnosticsSuccess', { count, fileUri })
      : t('settings.playback.exportDiagnosticsEmpty', { fileUri });
    showAlert(t('success'), message);
  });
  const send = useOneAtATime(async () => {
    const result = await submitPlayerDiagnostics();
    if (!result.ok) {
      showAlert(t('error'), t('settings.playback.submitDiagnosticsFailed'));
      return;
    }
    const { reportId, observationCount: count } = result;
    showAlert(t('success'), t('settings.playback.submitDiagnosticsSuccess', { count, reportId }));
  });

  return (
    <>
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
      {actions.includes('export') && (
        <SettingRow
          id="exportDiagnostics"
          onPress={save}
          subtitle={t('settings.playback.exportDiagnosticsDescription')}
          title={t('settings.playback.exportDiagnostics')}
          value={<ActionText>{t('settings.playback.exportDiagnosticsAction')}</ActionText>}
        />
      )}
      {actions.includes('submit') && (
        <SettingRow
          id="submitDiagnostics"
          onPress={send}
          subtitle={t(
            isTV
              ? 'settings.playback.submitDiagnosticsDescriptionTV'
              : 'settings.playback.submitDiagnosticsDescription',
          )}
          title={t('settings.playback.submitDiagnostics')}
          value={<ActionText>{t('settings.playback.submitDiagnosticsAction')}</ActionText>}
        />
      )}
    </>
  );
}
