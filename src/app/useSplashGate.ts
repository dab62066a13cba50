import { useEffect, useState } from 'react';
import { loadComponentsWhenIdle } from '../core/lazyComponent';
import { logger } from '../core/logging/logger';
import { whenScreenIsComplete } from '../core/waiting/shortWaits';
import { scriptUpdates } from '../native/scriptUpdates';
import { splash } from '../native/splash';
import { isAppSplashReady, type SplashReadiness } from './isAppSplashReady';
import { tellOfDamage } from './tellOfDamage';

/** Hides the splash once every part has reported and the first screen is complete; gives the report of each, which may be called again. */
export function useSplashGate(): Record<keyof SplashReadiness, () => void> {
  const [readiness, setReadiness] = useState({ theme: false, navigation: false, surface: false });
  const [reports] = useState(() => {
    const reportOf = (part: keyof SplashReadiness) => () =>
      setReadiness((known) => (known[part] ? known : { ...known, [part]: true }));
    return { theme: reportOf('theme'), navigation: reportOf('navigation'), surface: reportOf('surface') };
  });
  const isReady = isAppSplashReady(readiness);
  useEffect(() => {
    if (!isReady) return;
    return whenScreenIsComplete(() => {
      splash.hide();
      scriptUpdates
        ?.reportFirstScreen()
        .catch((error) => logger.warn('[Start] The update is not kept', error));
      tellOfDamage();
      loadComponentsWhenIdle();
    });
  }, [isReady]);
  return reports;
}
