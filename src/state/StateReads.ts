import type { ProviderProfile } from '../core/providerProfile';
import type { LibraryCustomizationState } from '../library/customization/customizationTypes';
import type { LibraryScope } from '../library/libraryTypes';

/**
 * The present state, for work that cannot wait for a screen to update. A controller asks for the few of these that
 * it needs: `Pick<StateReads, 'getProfiles'>`.
 */
export interface StateReads {
  getProfiles(): readonly ProviderProfile[];
  getCurrentProfile(): ProviderProfile | null;
  getLibraryScope(): LibraryScope;
  getLibraryCustomization(): LibraryCustomizationState;
  isAdultUnlocked(): boolean;
}
