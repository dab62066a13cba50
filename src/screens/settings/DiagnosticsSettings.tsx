/*
 * Offers up to two rows, one that exports the player diagnostics to a file and one that submits
 * them. The platform decides which of them appear. Each press starts an async call and ends in an
 * alert that tells of success or failure, so nothing is kept in state here.
 */
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { showAlert } from '../../ui/ui';
import { ActionText } from './ActionText';
import {
  exportPlayerDiagnostics,
  getPlayerDiagnosticsActions,
  submitPlayerDiagnostics,
} from './diagnostics/playerDiagnosticsExport';
import { SettingRow } from './SettingRow';

/** How playback went, for a person to save or to send to support. */
export function DiagnosticsSettings() {
  const { t } = useTranslation();
  // The list is asked for by platform, and a row shows if its action is in it.
  const actions = getPlayerDiagnosticsActions({ isTV });

  // Failure is read from result.ok, and fileUri and the count are used after that check.
  const save = async () => {
    const result = await exportPlayerDiagnostics();
    if (!result.ok) {
      showAlert(t('error'), t('settings.playback.exportDiagnosticsFailed'));
      return;
    }
    // A count of 0 is still a success with a file: 12 observations give the text with count and
    // file, 0 gives the text for an empty export with the file alone.
    const { fileUri, observationCount: count } = result;
    const message = count
      ? t('settings.playback.exportDiagnosticsSuccess', { count, fileUri })
      : t('settings.playback.exportDiagnosticsEmpty', { fileUri });
    showAlert(t('success'), message);
  };
  // There is no separate text for an empty report here; a count of 0 goes into the same message,
  // next to the report id.
  const send = async () => {
    const result = await submitPlayerDiagnostics();
    if (!result.ok) {
      showAlert(t('error'), t('settings.playback.submitDiagnosticsFailed'));
      return;
    }
    const { reportId, observationCount: count } = result;
    showAlert(t('success'), t('settings.playback.submitDiagnosticsSuccess', { count, reportId }));
  };

  return (
    <>
      {actions.includes('export') && (
        <SettingRow
          id="exportDiagnostics"
          onPress={() => void save()}
          subtitle={t('settings.playback.exportDiagnosticsDescription')}
          title={t('settings.playback.exportDiagnostics')}
          value={<ActionText>{t('settings.playback.exportDiagnosticsAction')}</ActionText>}
        />
      )}
      {actions.includes('submit') && (
        <SettingRow
          id="submitDiagnostics"
          onPress={() => void send()}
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
