import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { openUrl } from '../../native/openUrl';
import { showAlert } from '../../ui/ui';

/** Opens a page in the browser. A television has none: it shows the address. */
export function useUrlOpener(): (url: string | null) => void {
  const { t } = useTranslation();
  const tellOfFailure = () => showAlert(t('error'), t('settings.legal.openFailed'));
  return (url) => {
    if (!url) tellOfFailure();
    else if (isTV) showAlert(t('settings.legal.externalTitle'), t('settings.legal.externalTV', { url }));
    else openUrl(url).catch(tellOfFailure);
  };
}
