import type { ProviderProfile } from '../../core/providerProfile';
import type { StateReads } from '../StateReads';
import type { RunningLoads } from './RunningLoads';

export interface ScopeRefreshServices
  extends Pick<StateReads, 'getProfiles' | 'getCurrentProfile' | 'getLibraryScope'> {
  loads: Pick<RunningLoads, 'timesAllAborted'>;
  loadProfile(profile: ProviderProfile, refresh: true): Promise<unknown>;
  loadProfileInBackground(profile: ProviderProfile, refresh: true): Promise<void>;
}

/** Brings everything up to date that library views show: what people look at first, the others after it. */
export async function refreshLibraryScope(services: ScopeRefreshServices): Promise<void> {
  const { getProfiles, getCurrentProfile, getLibraryScope, loadProfile, loadProfileInBackground } = services;
  const { loads } = services;
  const scope = getLibraryScope();
  if (scope.type === 'profile') {
    const profile = getProfiles().find(({ id }) => id === scope.profileId);
    if (profile) await loadProfile(profile, true);
    return;
  }
  const current = getCurrentProfile();
  const { timesAllAborted } = loads;
  if (current) await loadProfile(current, true);
  for (const profile of getProfiles()) {
    // What is loaded while a cache is being cleared would be gone in part.
    if (timesAllAborted !== loads.timesAllAborted) return;
    if (profile.id !== current?.id) await loadProfileInBackground(profile, true);
  }
}
