import { translationService } from '../../core/i18n/translationService';
import type { ProviderProfile } from '../../core/providerProfile';
import { createPublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { IDLE_LIBRARY_LOAD_STATUS, type LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import type { LibraryLoadCounts, LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import { advanceLibraryLoad, createLibraryLoadStatus, type LibraryLoadPhase } from './libraryLoadSteps';
import {
  advanceLibraryRefreshStatus,
  createLibraryRefreshStatus,
  finishLibraryRefreshStatus,
  hideLibraryRefreshStatus,
  IDLE_LIBRARY_REFRESH_STATUS,
  type LibraryRefreshPhase,
  type LibraryRefreshStatus,
} from './libraryRefreshStatus';

export interface LibraryStatus {
  /** A first load has not given any content yet. */
  isLoading: boolean;
  isUpdating: boolean;
  /** For the user. */
  error: string | null;
  hasCheckedOnStartup: boolean;
  libraryRefreshStatus: LibraryRefreshStatus;
  libraryLoadStatus: LibraryLoadStatus;
}

/** A failure stays longer: it has to be read. */
const HIDE_AFTER_SUCCESS_MS = 2_500;
const HIDE_AFTER_FAILURE_MS = 4_500;

/** What people see of loads: a panel for a library that is not there yet, a strip for one that is refreshed. */
export class LibraryStatusController {
  readonly published = createPublishedValue<LibraryStatus>({
    isLoading: false,
    isUpdating: false,
    error: null,
    hasCheckedOnStartup: false,
    libraryRefreshStatus: IDLE_LIBRARY_REFRESH_STATUS,
    libraryLoadStatus: IDLE_LIBRARY_LOAD_STATUS,
  });

  readonly #isLatestLoad: (token: number) => boolean;
  #refreshRunId = 0;
  #stopHideTimer: Off | undefined;

  constructor(isLatestLoad: (token: number) => boolean) {
    this.#isLatestLoad = isLatestLoad;
  }

  readonly setIsLoading = (isLoading: boolean): void => this.#set({ isLoading });
  readonly setIsUpdating = (isUpdating: boolean): void => this.#set({ isUpdating });
  readonly setError = (error: string | null): void => this.#set({ error });
  readonly setHasCheckedOnStartup = (hasCheckedOnStartup: boolean): void =>
    this.#set({ hasCheckedOnStartup });
  readonly setLibraryLoadStatus = (update: (status: LibraryLoadStatus) => LibraryLoadStatus): void =>
    this.#set({ libraryLoadStatus: update(this.published.get().libraryLoadStatus) });

  /** For a reset of what was loaded. */
  clearLoadFlags(): void {
    this.#set({ isLoading: false, isUpdating: false, libraryLoadStatus: IDLE_LIBRARY_LOAD_STATUS });
  }

  beginLibraryLoadStatus(profile: ProviderProfile): void {
    this.#set({ libraryLoadStatus: createLibraryLoadStatus(profile) });
  }

  advanceLibraryLoadStatus(
    phase: LibraryLoadPhase,
    profile: ProviderProfile,
    counts?: LibraryLoadCounts,
    event?: LibraryLoadProgress,
  ): void {
    this.setLibraryLoadStatus((status) => advanceLibraryLoad(status, phase, profile, counts, event));
  }

  /** A load that was overtaken leaves the panel to the newer one. */
  finishLibraryLoadStatus(token: number): void {
    if (this.#isLatestLoad(token)) this.#set({ libraryLoadStatus: IDLE_LIBRARY_LOAD_STATUS });
  }

  /** Gives the id of the run; calls for an older run change nothing. */
  beginLibraryRefresh(): number {
    this.clearLibraryRefreshHideTimer();
    this.#refreshRunId += 1;
    const { revision } = this.published.get().libraryRefreshStatus;
    this.#set({ libraryRefreshStatus: createLibraryRefreshStatus(this.#refreshRunId, revision) });
    return this.#refreshRunId;
  }

  isLatestRefresh(runId: number): boolean {
    return runId === this.#refreshRunId;
  }

  advanceLibraryRefresh(runId: number, phase: LibraryRefreshPhase): void {
    this.#updateRefresh((status) => advanceLibraryRefreshStatus(status, runId, phase));
  }

  finishLibraryRefresh(runId: number, isSuccess: boolean): void {
    if (!this.isLatestRefresh(runId)) return;
    this.clearLibraryRefreshHideTimer();
    this.#updateRefresh((status) => finishLibraryRefreshStatus(status, runId, isSuccess));
    this.#stopHideTimer = clock.setTimer(
      () => this.#updateRefresh((status) => hideLibraryRefreshStatus(status, runId)),
      this.published.get().libraryRefreshStatus.phase === 'complete'
        ? HIDE_AFTER_SUCCESS_MS
        : HIDE_AFTER_FAILURE_MS,
    );
  }

  /** A guide found no room: the strip tells it, at the end of the refresh if one runs. */
  readonly tellDiskFull = (): void => {
    this.setError(translationService.t('diskFull'));
    const isRefreshing = this.published.get().libraryRefreshStatus.isActive;
    if (!isRefreshing) this.beginLibraryRefresh();
    this.#updateRefresh((status) => ({ ...status, isDiskFull: true }));
    if (!isRefreshing) this.finishLibraryRefresh(this.#refreshRunId, false);
  };

  /** For a run that was overtaken: the strip goes without an outcome. */
  cancelLibraryRefresh(runId: number): void {
    if (!this.isLatestRefresh(runId)) return;
    this.clearLibraryRefreshHideTimer();
    this.#updateRefresh((status) => hideLibraryRefreshStatus(status, runId));
  }

  clearLibraryRefreshHideTimer(): void {
    this.#stopHideTimer?.();
    this.#stopHideTimer = undefined;
  }

  #updateRefresh(update: (status: LibraryRefreshStatus) => LibraryRefreshStatus): void {
    this.#set({ libraryRefreshStatus: update(this.published.get().libraryRefreshStatus) });
  }

  #set(change: Partial<LibraryStatus>): void {
    const status = this.published.get();
    const names = Object.keys(change) as (keyof LibraryStatus)[];
    if (names.some((name) => change[name] !== status[name])) this.published.set({ ...status, ...change });
  }
}
