import { logger } from '../../core/logging/logger';
import { getPlaylistLastRefreshStorageKey } from '../../core/profiles/playlistRefresh';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX } from '../../core/storage/storageKeys';
import { CLOCK_LOOK_MS, TimesAhead } from '../../core/timing/TimesAhead';
import { parseEpgRefreshStatus } from '../../epg/refreshStatus/epgRefreshStatus';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { readAutoRefreshDelayMs } from './AutoRefresh';
import { hasProviderGuide } from './BackgroundLoader';
import type { RunningLoads } from './RunningLoads';

/** The start has its own loads. */
const FIRST_LOOK_MS = 60_000;
const DAY_MS = 86_400_000;

export interface LibraryUpkeepServices {
  loads: Pick<RunningLoads, 'foregroundProfileId' | 'timesAllAborted'>;
  /** All that people see something of, in their order. */
  getShownProfiles(): readonly ProviderProfile[];
  getCurrentProfile(): ProviderProfile | null;
  isRefreshPlanned(profileId: string): boolean;
  loadProfileInBackground(profile: ProviderProfile, refresh: boolean): Promise<void>;
}

/**
 * Does for an app that is never closed what else each start does: refreshes the providers beside the current one when they
 * are due, and loads guides that have run out. What is due follows the clock on the wall, as the computer may have slept.
 */
export class LibraryUpkeep {
  readonly #services: LibraryUpkeepServices;
  readonly #timesAhead = new TimesAhead();

  constructor(services: LibraryUpkeepServices) {
    this.#services = services;
  }

  start(): Off {
    let isOver = false;
    let stopTimer: Off;
    const look = async () => {
      await this.#lookAfterAll(() => isOver).catch((error) =>
        logger.warn('[multiProvider] failed to look after the libraries', error),
      );
      if (!isOver) stopTimer = clock.setTimer(look, CLOCK_LOOK_MS);
    };
    stopTimer = clock.setTimer(look, FIRST_LOOK_MS);
    return () => {
      isOver = true;
      stopTimer();
    };
  }

  async #lookAfterAll(isOver: () => boolean): Promise<void> {
    const { loads, getShownProfiles, isRefreshPlanned, loadProfileInBackground } = this.#services;
    const { timesAllAborted } = loads;
    for (const { id } of getShownProfiles()) {
      // Whoever has failed, or refuses the login, is asked again in its own time.
      if (isRefreshPlanned(id)) continue;
      const isRefreshDue = await this.#isRefreshDue(id);
      if (!isRefreshDue && !(await this.#isGuideDue(id))) continue;
      const profile = getShownProfiles().find((each) => each.id === id);
      // What is loaded while a cache is being cleared would be gone in part.
      if (isOver() || timesAllAborted !== loads.timesAllAborted || loads.foregroundProfileId !== undefined)
        return;
      if (profile) await loadProfileInBackground(profile, isRefreshDue);
    }
  }

  /** The current one is refreshed for itself, and what has never come is asked for in its own time. */
  async #isRefreshDue(profileId: string): Promise<boolean> {
    if (profileId === this.#services.getCurrentProfile()?.id) return false;
    const hasCome = await AsyncStorage.getItem(getPlaylistLastRefreshStorageKey(profileId));
    return hasCome !== null && (await readAutoRefreshDelayMs(profileId, this.#timesAhead)) === 0;
  }

  /** Those of portals last for a day, and people may have chosen to refresh every second one. */
  async #isGuideDue(profileId: string): Promise<boolean> {
    const status = parseEpgRefreshStatus(
      await AsyncStorage.getItem(EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX + profileId),
    );
    const isDue = status !== undefined && clock.now() - status.lastAttemptAt >= DAY_MS;
    return isDue && !(await hasProviderGuide(profileId));
  }
}
