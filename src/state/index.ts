/** The door of the state for screens. */

export {
  useIPTVAppState,
  useIPTVCollections,
  useIPTVCustomizationActions,
  useIPTVCustomizationState,
  useIPTVEpgLibrary,
  useIPTVGuide,
  useIPTVLibraryAccess,
  useIPTVLibraryAdultContent,
  useIPTVLibraryEditor,
  useIPTVParental,
  useIPTVPlayback,
  useIPTVProfiles,
  useIPTVProviderDataActions,
} from './contexts/iptvContexts';
export { IPTVProvider } from './IPTVProvider';
export { navigateToPlayer, useMiniPlayerFocusEscape } from './playback/playerPresentation';
export { useEntrySources } from './playback/useEntrySources';
