import { type ReactNode, useState } from 'react';
import type { ProviderProfile } from '../../src/core/providerProfile';
import { SettingsProvider } from '../../src/core/settings/SettingsProvider';
import { ThemeProvider } from '../../src/core/theme/ThemeProvider';
import type { LibraryScope } from '../../src/library/libraryTypes';
import { IDLE_LIBRARY_LOAD_STATUS } from '../../src/providers/libraryLoadStatus';
import type {
  IPTVAppStateValue,
  IPTVParentalValue,
  IPTVProfilesValue,
} from '../../src/state/contexts/contextValues';
import {
  IPTVAppStateContext,
  IPTVParentalContext,
  IPTVProfilesContext,
} from '../../src/state/contexts/iptvContexts';
import { IDLE_LIBRARY_REFRESH_STATUS } from '../../src/state/loadStatus/libraryRefreshStatus';
import { LibraryStage } from './LibraryStage';

export interface ShellStageProps {
  profiles: readonly ProviderProfile[];
  appState?: Partial<IPTVAppStateValue>;
  loadProfile?: IPTVProfilesValue['loadProfile'];
  renewPlaylist?: IPTVProfilesValue['renewPlaylist'];
  children: ReactNode;
}

/** For tests: the state that the home screen's frame reads, as if the first profile were loaded. */
export function ShellStage({ profiles, appState, loadProfile, renewPlaylist, children }: ShellStageProps) {
  const [libraryScope, setLibraryScope] = useState<LibraryScope>({
    type: 'profile',
    profileId: profiles[0]?.id ?? '',
  });
  const [isAdultUnlocked, setAdultUnlocked] = useState(true);
  const state = {
    isLoading: false,
    libraryLoadStatus: IDLE_LIBRARY_LOAD_STATUS,
    libraryRefreshStatus: IDLE_LIBRARY_REFRESH_STATUS,
    ...appState,
  } as IPTVAppStateValue;
  const profileState = {
    profiles,
    currentProfile: profiles[0] ?? null,
    libraryScope,
    setLibraryScope,
    isAllProvidersScope: profiles.length > 1 && libraryScope.type === 'all',
    loadProfile: loadProfile ?? (async () => ({ refreshFailed: false })),
    renewPlaylist: renewPlaylist ?? (async () => {}),
  } as Partial<IPTVProfilesValue> as IPTVProfilesValue;
  const parental = { isAdultUnlocked, lockAdultContent: () => setAdultUnlocked(false) };
  return (
    <ThemeProvider>
      <SettingsProvider>
        <IPTVAppStateContext value={state}>
          <IPTVProfilesContext value={profileState}>
            <IPTVParentalContext value={parental as IPTVParentalValue}>
              <LibraryStage>{children}</LibraryStage>
            </IPTVParentalContext>
          </IPTVProfilesContext>
        </IPTVAppStateContext>
      </SettingsProvider>
    </ThemeProvider>
  );
}
