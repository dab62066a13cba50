import type { LibraryLoadCounts, LibraryLoadProgress } from './libraryLoadTypes';

/** What the load panel shows of the profile that is being loaded. */
export interface LibraryLoadStatus extends Omit<LibraryLoadProgress, 'progress'> {
  isActive: boolean;
  phase: 'idle' | 'playlist' | 'epg' | 'applying';
  profileName?: string;
  counts: LibraryLoadCounts;
  /** Of the whole load, up to 0.99; it never falls within one load. */
  progress: number;
}

export const IDLE_LIBRARY_LOAD_STATUS: LibraryLoadStatus = {
  isActive: false,
  phase: 'idle',
  counts: { channels: 0, movies: 0, series: 0 },
  progress: 0,
};
