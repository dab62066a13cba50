import type { TFunction } from 'i18next';
import { useEffect } from 'react';
import type { AppSettings } from '../../../core/settings/SettingsProvider';
import type {
  IPTVAppStateValue,
  IPTVLibraryAdultContentValue,
  IPTVParentalValue,
  IPTVProfilesValue,
} from '../../../state/contexts/contextValues';
import { beginStartupPrompt } from '../../../state/startup/startupPrompts';
import { checkAndroidUpdate } from '../../../updates/checkAndroidUpdate';

export type HomeStartupFacts = Pick<
  IPTVAppStateValue,
  'isInitializing' | 'isLoading' | 'hasCheckedOnStartup' | 'setHasCheckedOnStartup'
> &
  Pick<IPTVProfilesValue, 'currentProfile'> &
  Pick<IPTVParentalValue, 'pin'> &
  Partial<Pick<AppSettings, 'androidAutoUpdateCheckEnabled'>> &
  IPTVLibraryAdultContentValue & {
    t: TFunction;
    /** No other screen lies over it. */
    isOnTop: boolean;
    /** A new function asks again: whoever got away from the screen without a PIN is sent back. */
    navigateToPinSetup(): void;
  };

/**
 * Looks for updates, asks for a PIN before a library with adult content shows itself, and marks the start as checked
 * once it may.
 */
export function useHomeStartupChecks(facts: HomeStartupFacts): void {
  const { isInitializing, isLoading, currentProfile, pin, hasAdultContent } = facts;
  const { hasCheckedOnStartup, setHasCheckedOnStartup, navigateToPinSetup } = facts;
  const { t, isOnTop, androidAutoUpdateCheckEnabled: autoCheckEnabled = true } = facts;
  const isLoaded = !isInitializing && !isLoading && currentProfile !== null;
  const needsPin = hasAdultContent && !pin;

  useEffect(() => {
    const end = beginStartupPrompt();
    void checkAndroidUpdate(t, { autoCheckEnabled }).finally(end);
  }, [t, autoCheckEnabled]);

  useEffect(() => {
    // A refresh, or another device, may bring the first title for adults in the middle of a film.
    if (isLoaded && needsPin && isOnTop) navigateToPinSetup();
  }, [isLoaded, needsPin, isOnTop, navigateToPinSetup]);

  useEffect(() => {
    if (isLoaded && !needsPin && !hasCheckedOnStartup) setHasCheckedOnStartup(true);
  }, [isLoaded, needsPin, hasCheckedOnStartup, setHasCheckedOnStartup]);
}
