import type { ReactNode } from 'react';
import type {
  IPTVAppStateValue,
  IPTVCollectionsValue,
  IPTVCustomizationActionsValue,
  IPTVCustomizationStateValue,
  IPTVEpgLibraryValue,
  IPTVGuideValue,
  IPTVLibraryAccessValue,
  IPTVLibraryAdultContentValue,
  IPTVParentalValue,
  IPTVPlaybackValue,
  IPTVProfilesValue,
  IPTVProviderDataActionsValue,
} from './contextValues';
import {
  IPTVAppStateContext,
  IPTVCollectionsContext,
  IPTVCustomizationActionsContext,
  IPTVCustomizationStateContext,
  IPTVEpgLibraryContext,
  IPTVGuideContext,
  IPTVLibraryAccessContext,
  IPTVLibraryAdultContentContext,
  IPTVParentalContext,
  IPTVPlaybackContext,
  IPTVProfilesContext,
  IPTVProviderDataActionsContext,
} from './iptvContexts';

export interface IPTVProviderValues {
  playbackValue: IPTVPlaybackValue;
  epgLibraryValue: IPTVEpgLibraryValue;
  libraryAdultContentValue: IPTVLibraryAdultContentValue;
  libraryAccessValue: IPTVLibraryAccessValue;
  collectionsValue: IPTVCollectionsValue;
  parentalValue: IPTVParentalValue;
  customizationStateValue: IPTVCustomizationStateValue;
  customizationActionsValue: IPTVCustomizationActionsValue;
  profilesValue: IPTVProfilesValue;
  appStateValue: IPTVAppStateValue;
  guideValue: IPTVGuideValue;
  providerDataActionsValue: IPTVProviderDataActionsValue;
}

export function IPTVProviderTree({ values, children }: { values: IPTVProviderValues; children: ReactNode }) {
  return (
    <IPTVPlaybackContext value={values.playbackValue}>
      <IPTVEpgLibraryContext value={values.epgLibraryValue}>
        <IPTVLibraryAdultContentContext value={values.libraryAdultContentValue}>
          <IPTVLibraryAccessContext value={values.libraryAccessValue}>
            <IPTVCollectionsContext value={values.collectionsValue}>
              <IPTVParentalContext value={values.parentalValue}>
                <IPTVCustomizationStateContext value={values.customizationStateValue}>
                  <IPTVCustomizationActionsContext value={values.customizationActionsValue}>
                    <IPTVProfilesContext value={values.profilesValue}>
                      <IPTVAppStateContext value={values.appStateValue}>
                        <IPTVGuideContext value={values.guideValue}>
                          <IPTVProviderDataActionsContext value={values.providerDataActionsValue}>
                            {children}
                          </IPTVProviderDataActionsContext>
                        </IPTVGuideContext>
                      </IPTVAppStateContext>
                    </IPTVProfilesContext>
                  </IPTVCustomizationActionsContext>
                </IPTVCustomizationStateContext>
              </IPTVParentalContext>
            </IPTVCollectionsContext>
          </IPTVLibraryAccessContext>
        </IPTVLibraryAdultContentContext>
      </IPTVEpgLibraryContext>
    </IPTVPlaybackContext>
  );
}
