import type { ProviderProfile } from '../../core/providerProfile';
import { IDLE_LIBRARY_LOAD_STATUS, type LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import type { LibraryLoadCounts, LibraryLoadProgress } from '../../providers/libraryLoadTypes';

export type LibraryLoadPhase = Exclude<LibraryLoadStatus['phase'], 'idle'>;

/** Where each phase begins on the scale of the whole load. */
export const LIBRARY_LOAD_PHASE_PROGRESS: Record<LibraryLoadPhase, number> = {
  playlist: 0.05,
  epg: 0.48,
  applying: 0.94,
};

export const EMPTY_LIBRARY_LOAD_COUNTS: LibraryLoadCounts = IDLE_LIBRARY_LOAD_STATUS.counts;

/** Only a load that has ended is at 1. */
const HIGHEST_PROGRESS = 0.99;

const clamp = (value: number, most: number) =>
  Number.isFinite(value) ? Math.min(most, Math.max(0, value)) : 0;

export function getLibraryLoadCounts(
  counts: Partial<LibraryLoadCounts> | null | undefined,
): LibraryLoadCounts {
  return { channels: counts?.channels ?? 0, movies: counts?.movies ?? 0, series: counts?.series ?? 0 };
}

export function createLibraryLoadStatus(profile: Pick<ProviderProfile, 'name'>): LibraryLoadStatus {
  return {
    isActive: true,
    phase: 'playlist',
    profileName: profile.name,
    counts: EMPTY_LIBRARY_LOAD_COUNTS,
    progress: LIBRARY_LOAD_PHASE_PROGRESS.playlist,
    detailKey: 'libraryLoad.playlist',
  };
}

/** Progress never falls within a load, whatever a late event of an earlier step says. */
export function advanceLibraryLoad(
  status: LibraryLoadStatus,
  phase: LibraryLoadPhase,
  profile: Pick<ProviderProfile, 'name'>,
  counts?: Partial<LibraryLoadCounts> | null,
  event?: LibraryLoadProgress,
): LibraryLoadStatus {
  const progress = clamp(event?.progress ?? LIBRARY_LOAD_PHASE_PROGRESS[phase], HIGHEST_PROGRESS);
  return {
    isActive: true,
    phase,
    profileName: profile.name,
    counts: counts ? getLibraryLoadCounts(counts) : status.counts,
    progress: Math.max(status.progress, progress),
    stepProgress: event?.stepProgress === undefined ? undefined : clamp(event.stepProgress, 1),
    detailKey: event?.detailKey,
    detailParams: event?.detailParams,
  };
}
