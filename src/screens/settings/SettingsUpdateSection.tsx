import { useTranslation } from 'react-i18next';
import { useSettings } from '../../core/settings/SettingsProvider';
import { checkAndroidUpdate } from '../../updates/checkAndroidUpdate';
import { isAndroidSelfHostedUpdateEnabled } from '../../updates/isAndroidSelfHostedUpdateEnabled';
import { ActionText } from './ActionText';
import { SettingRow } from './SettingRow';
import { SwitchRow } from './SwitchRow';
import { useOneAtATime } from './useOneAtATime';

/** Nothing where newer versions of the app come from somewhere else, or from nowhere. */
export function SettingsUpdateSection() {
  const { t } = useTranslation();
  const { androidAutoUpdateCheckEnabled, setAndroidAutoUpdateCheckEnabled } = useSettings();
  const check = useOneAtATime(() => checkAndroidUpdate(t, { force: true, notifyNoUpdate: true }));
  if (!isAndroidSelfHostedUpdateEnabled()) return null;
  return (
    <>
      <SwitchRow
        id="updateAutomatically"
        isOn={androidAutoUpdateCheckEnabled}
        onChange={setAndroidAutoUpdateCheckEnabled}
        subtitle={t('settings.appUpdateAutomaticSubtitle')}
        title={t('settings.appUpdateAutomatic')}
      />
      <SettingRow
        id="checkForUpdate"
        onPress={check}
        subtitle={t('settings.appUpdateCheckNowSubtitle')}
        title={t('settings.appUpdateCheckNow')}
        value={<ActionText>{t('settings.checkNow')}</ActionText>}
      />
    </>
  );
}
