import type { TranslationKey } from '../../core/i18n/resources';

/** What the refresh strip shows: one run at a time, the latest. */
export interface LibraryRefreshStatus {
  isVisible: boolean;
  isActive: boolean;
  phase: 'idle' | 'playlist' | 'epg' | 'applying' | 'complete' | 'error' | 'full';
  /** From 0 to 1. */
  progress: number;
  /** 0 before the first run. */
  runId: number;
  /** How many runs have succeeded. */
  revision: number;
  /** Something of the run did not fit on the disk. */
  isDiskFull?: boolean;
}

export type LibraryRefreshPhase = LibraryRefreshStatus['phase'];

const PHASES: Record<LibraryRefreshPhase, { progress: number; messageKey: TranslationKey }> = {
  idle: { progress: 0, messageKey: 'libraryRefresh.playlist' },
  playlist: { progress: 0.2, messageKey: 'libraryRefresh.playlist' },
  epg: { progress: 0.65, messageKey: 'libraryRefresh.epg' },
  applying: { progress: 0.9, messageKey: 'libraryRefresh.applying' },
  complete: { progress: 1, messageKey: 'libraryRefresh.complete' },
  error: { progress: 1, messageKey: 'libraryRefresh.error' },
  full: { progress: 1, messageKey: 'diskFull' },
};

export const IDLE_LIBRARY_REFRESH_STATUS: LibraryRefreshStatus = {
  isVisible: false,
  isActive: false,
  phase: 'idle',
  progress: 0,
  runId: 0,
  revision: 0,
};

export function getLibraryRefreshMessageKey(phase: LibraryRefreshPhase): TranslationKey {
  return PHASES[phase].messageKey;
}

export function createLibraryRefreshStatus(runId: number, revision: number): LibraryRefreshStatus {
  return {
    isVisible: true,
    isActive: true,
    phase: 'playlist',
    progress: PHASES.playlist.progress,
    runId,
    revision,
  };
}

// A run that is no longer the latest changes nothing.

export function advanceLibraryRefreshStatus(
  status: LibraryRefreshStatus,
  runId: number,
  phase: LibraryRefreshPhase,
): LibraryRefreshStatus {
  if (status.runId !== runId) return status;
  const progress = Math.max(status.progress, PHASES[phase].progress);
  return { ...status, isVisible: true, isActive: true, phase, progress };
}

export function finishLibraryRefreshStatus(
  status: LibraryRefreshStatus,
  runId: number,
  isSuccess: boolean,
): LibraryRefreshStatus {
  if (status.runId !== runId) return status;
  const phase = isSuccess ? 'complete' : 'error';
  return {
    isVisible: true,
    isActive: false,
    phase: status.isDiskFull ? 'full' : phase,
    progress: 1,
    runId,
    revision: status.revision + (isSuccess ? 1 : 0),
  };
}

export function hideLibraryRefreshStatus(status: LibraryRefreshStatus, runId: number): LibraryRefreshStatus {
  if (status.runId !== runId) return status;
  return { ...IDLE_LIBRARY_REFRESH_STATUS, runId, revision: status.revision };
}
