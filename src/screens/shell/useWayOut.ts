import { useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { clock } from '../../native/clock';
import { closeAppWindow, fillsScreen } from '../../native/closeAppWindow';
import { showAlert, useHardwareBack } from '../../ui/ui';

/** A press this soon after the one before was meant for what that one has just taken away. */
const HURRY_MS = 1_000;

/**
 * The back key where the home screen shows no tabs. A load shows nothing that could take it, and people who press it
 * once more than they had to would find the app gone: they are asked. `goBack` gives true where it led somewhere.
 */
export function useWayOut(goBack: () => boolean, enabled: boolean): void {
  const { t } = useTranslation();
  const lastBackAt = useRef(Number.NEGATIVE_INFINITY);
  const askToLeave = () => {
    // An ordinary window stays open.
    if (!fillsScreen()) return false;
    showAlert(t('exitAppTitle'), t('exitAppMessage'), [
      { text: t('cancel'), style: 'cancel' },
      { text: t('close'), onPress: closeAppWindow },
    ]);
    return true;
  };
  useHardwareBack(() => {
    const now = clock.monotonicNow();
    const isHurried = now - lastBackAt.current < HURRY_MS;
    lastBackAt.current = now;
    return isHurried || goBack() || askToLeave();
  }, enabled);
}
