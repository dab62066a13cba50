import { useEffect } from 'react';
import type {
  IPTVAppStateValue,
  IPTVLibraryAdultContentValue,
  IPTVParentalValue,
  IPTVProfilesValue,
} from '../../../state/contexts/contextValues';

export type HomeStartupFacts = Pick<
  IPTVAppStateValue,
  'isInitializing' | 'isLoading' | 'hasCheckedOnStartup' | 'setHasCheckedOnStartup'
> &
  Pick<IPTVProfilesValue, 'currentProfile'> &
  Pick<IPTVParentalValue, 'pin'> &
  IPTVLibraryAdultContentValue & {
    /** A new function asks again: whoever got away from the screen without a PIN is sent back. */
    navigateToPinSetup(): void;
  };

/** Asks for a PIN before a library with adult content shows itself, and marks the start as checked once it may. */
export function useHomeStartupChecks(facts: HomeStartupFacts): void {
  const { isInitializing, isLoading, currentProfile, pin, hasAdultContent } = facts;
  const { hasCheckedOnStartup, setHasCheckedOnStartup, navigateToPinSetup } = facts;
  const isLoaded = !isInitializing && !isLoading && currentProfile !== null;
  const needsPin = hasAdultContent && !pin;

  useEffect(() => {
    if (isLoaded && needsPin) navigateToPinSetup();
  }, [isLoaded, needsPin, navigateToPinSetup]);

  useEffect(() => {
    if (isLoaded && !needsPin && !hasCheckedOnStartup) setHasCheckedOnStartup(true);
  }, [isLoaded, needsPin, hasCheckedOnStartup, setHasCheckedOnStartup]);
}
