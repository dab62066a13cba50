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
  const { t, androidAutoUpdateCheckEnabled: autoCheckEnabled = true } = facts;
  const isLoaded = !isInitializing && !isLoading && currentProfile !== null;
  const needsPin = hasAdultContent && !pin;

  useEffect(() => {
    const end = beginStartupPrompt();
    void checkAndroidUpdate(t, { autoCheckEnabled }).finally(end);
  }, [t, autoCheckEnabled]);

  useEffect(() => {
    if (isLoaded && needsPin) navigateToPinSetup();
  }, [isLoaded, needsPin, navigateToPinSetup]);

  useEffect(() => {
    if (isLoaded && !needsPin && !hasCheckedOnStartup) setHasCheckedOnStartup(true);
  }, [isLoaded, needsPin, hasCheckedOnStartup, setHasCheckedOnStartup]);
}
