import type { ProviderProfile } from '../../core/providerProfile';
import { IDLE_LIBRARY_LOAD_STATUS, type LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import type { LibraryLoadCounts, LibraryLoadProgress } from '../../providers/libraryLoadTypes';

/** The panel during a load of the guide alone; its progress never falls. */
export function showOnLoadPanel(
  status: LibraryLoadStatus,
  profile: ProviderProfile,
  event: LibraryLoadProgress,
  counts: LibraryLoadCounts = status.counts,
): LibraryLoadStatus {
  return {
    isActive: true,
    phase: 'epg',
    profileName: profile.name,
    counts,
    progress: Math.max(status.isActive ? status.progress : 0, event.progress),
    stepProgress: event.stepProgress ?? status.stepProgress,
    detailKey: event.detailKey ?? status.detailKey ?? 'libraryLoad.epgCache',
    detailParams: event.detailParams ?? status.detailParams,
  };
}

/** Closes the panel unless another load has taken it over. */
export function releaseLoadPanel(status: LibraryLoadStatus, profile: ProviderProfile): LibraryLoadStatus {
  const isOwn = status.isActive && status.phase === 'epg' && status.profileName === profile.name;
  return isOwn ? IDLE_LIBRARY_LOAD_STATUS : status;
}
