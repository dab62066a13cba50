import type { Context, ReactNode } from 'react';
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

/** The outermost first. */
const CONTEXTS = {
  playbackValue: IPTVPlaybackContext,
  epgLibraryValue: IPTVEpgLibraryContext,
  libraryAdultContentValue: IPTVLibraryAdultContentContext,
  libraryAccessValue: IPTVLibraryAccessContext,
  collectionsValue: IPTVCollectionsContext,
  parentalValue: IPTVParentalContext,
  customizationStateValue: IPTVCustomizationStateContext,
  customizationActionsValue: IPTVCustomizationActionsContext,
  profilesValue: IPTVProfilesContext,
  appStateValue: IPTVAppStateContext,
  guideValue: IPTVGuideContext,
  providerDataActionsValue: IPTVProviderDataActionsContext,
};

type ValueOf<C> = C extends Context<infer Value> ? NonNullable<Value> : never;

export type IPTVProviderValues = {
  [name in keyof typeof CONTEXTS]: ValueOf<(typeof CONTEXTS)[name]>;
};

export function IPTVProviderTree({ values, children }: { values: IPTVProviderValues; children: ReactNode }) {
  let tree = children;
  for (const name of (Object.keys(CONTEXTS) as (keyof IPTVProviderValues)[]).reverse()) {
    const ValueContext = CONTEXTS[name] as Context<unknown>;
    tree = <ValueContext value={values[name]}>{tree}</ValueContext>;
  }
  return tree;
}
