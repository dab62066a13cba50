import { type Context, createContext, useContext } from 'react';
import type {
  IPTVAppStateValue,
  IPTVCollectionsValue,
  IPTVCustomizationActionsValue,
  IPTVCustomizationStateValue,
  IPTVEpgLibraryValue,
  IPTVGuideValue,
  IPTVLibraryAccessValue,
  IPTVLibraryAdultContentValue,
  IPTVLibraryEditorValue,
  IPTVParentalValue,
  IPTVPlaybackValue,
  IPTVProfilesValue,
  IPTVProviderDataActionsValue,
} from './contextValues';

// Screens follow only what they read: each kind of state has a context of its own.

export const IPTVPlaybackContext = createContext<IPTVPlaybackValue | null>(null);
export const IPTVEpgLibraryContext = createContext<IPTVEpgLibraryValue | null>(null);
export const IPTVLibraryAdultContentContext = createContext<IPTVLibraryAdultContentValue | null>(null);
export const IPTVLibraryAccessContext = createContext<IPTVLibraryAccessValue | null>(null);
export const IPTVCollectionsContext = createContext<IPTVCollectionsValue | null>(null);
export const IPTVParentalContext = createContext<IPTVParentalValue | null>(null);
export const IPTVCustomizationStateContext = createContext<IPTVCustomizationStateValue | null>(null);
export const IPTVCustomizationActionsContext = createContext<IPTVCustomizationActionsValue | null>(null);
export const IPTVProfilesContext = createContext<IPTVProfilesValue | null>(null);
export const IPTVAppStateContext = createContext<IPTVAppStateValue | null>(null);
export const IPTVGuideContext = createContext<IPTVGuideValue | null>(null);
export const IPTVProviderDataActionsContext = createContext<IPTVProviderDataActionsValue | null>(null);
export const IPTVLibraryEditorContext = createContext<IPTVLibraryEditorValue | null>(null);

function useNarrowContext<T>(context: Context<T | null>, accessorName: string): T {
  const value = useContext(context);
  if (value === null) throw new Error(`${accessorName} must be used within an IPTVProvider`);
  return value;
}

export const useIPTVPlayback = () => useNarrowContext(IPTVPlaybackContext, 'useIPTVPlayback');
export const useIPTVEpgLibrary = () => useNarrowContext(IPTVEpgLibraryContext, 'useIPTVEpgLibrary');
export const useIPTVLibraryAdultContent = () =>
  useNarrowContext(IPTVLibraryAdultContentContext, 'useIPTVLibraryAdultContent');
export const useIPTVLibraryAccess = () => useNarrowContext(IPTVLibraryAccessContext, 'useIPTVLibraryAccess');
export const useIPTVCollections = () => useNarrowContext(IPTVCollectionsContext, 'useIPTVCollections');
export const useIPTVParental = () => useNarrowContext(IPTVParentalContext, 'useIPTVParental');
export const useIPTVCustomizationState = () =>
  useNarrowContext(IPTVCustomizationStateContext, 'useIPTVCustomizationState');
export const useIPTVCustomizationActions = () =>
  useNarrowContext(IPTVCustomizationActionsContext, 'useIPTVCustomizationActions');
export const useIPTVProfiles = () => useNarrowContext(IPTVProfilesContext, 'useIPTVProfiles');
export const useIPTVAppState = () => useNarrowContext(IPTVAppStateContext, 'useIPTVAppState');
export const useIPTVGuide = () => useNarrowContext(IPTVGuideContext, 'useIPTVGuide');
export const useIPTVProviderDataActions = () =>
  useNarrowContext(IPTVProviderDataActionsContext, 'useIPTVProviderDataActions');
export const useIPTVLibraryEditor = () => useNarrowContext(IPTVLibraryEditorContext, 'useIPTVLibraryEditor');
