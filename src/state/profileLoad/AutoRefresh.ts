import { logger } from '../../core/logging/logger';
import {
  getPlaylistAutoRefreshDelayMs,
  getPlaylistLastRefreshStorageKey,
  getPlaylistUpdateIntervalMs,
  parsePlaylistRefreshAtMs,
} from '../../core/profiles/playlistRefresh';
import type { ProviderProfile } from '../../core/providerProfile';
import { getStorageMap, subscribeStorageMutations } from '../../core/storage/asyncStorage';
import { PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY } from '../../core/storage/storageKeys';
import { CLOCK_LOOK_MS, TimesAhead } from '../../core/timing/TimesAhead';
import { appLifecycle } from '../../native/appLifecycle';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { requiresLocalProviderCredentials } from '../../providers/profileCredentials';

/** After a refresh, or while something else loads. */
const RETRY_MS = 300_000;

export interface AutoRefreshServices {
  getCurrentProfile(): ProviderProfile | null;
  isLoadInFlight(): boolean;
  loadProfile(profile: ProviderProfile, refresh: true): Promise<unknown>;
}

export async function readAutoRefreshDelayMs(profileId: string, timesAhead: TimesAhead): Promise<number> {
  const lastRefreshKey = getPlaylistLastRefreshStorageKey(profileId);
  try {
    const stored = await getStorageMap([PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY, lastRefreshKey]);
    const lastRefreshAtMs = parsePlaylistRefreshAtMs(stored.get(lastRefreshKey));
    return getPlaylistAutoRefreshDelayMs({
      nowMs: clock.now(),
      lastRefreshAtMs: lastRefreshAtMs && timesAhead.isWrong(lastRefreshAtMs) ? null : lastRefreshAtMs,
      intervalMs: getPlaylistUpdateIntervalMs(stored.get(PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY)),
    });
  } catch (error) {
    logger.warn('[AUTO UPDATE] Failed to read refresh schedule. Retrying later.', error);
    return RETRY_MS;
  }
}

/** Refreshes the current profile whenever the interval that people have chosen has passed. */
export class AutoRefresh {
  readonly #services: AutoRefreshServices;
  readonly #timesAhead = new TimesAhead();
  #followed: ProviderProfile | null = null;
  #unsubscribe: Off | undefined;
  #stopTimer: Off | undefined;
  /** Names the latest plan: what belongs to an older one does nothing. */
  #plan = 0;
  /** Of the latest plan: it plans the next refresh itself. */
  #isRefreshing = false;

  constructor(services: AutoRefreshServices) {
    this.#services = services;
  }

  /** Plans anew for every new record of the current profile. */
  follow(currentProfile: ProviderProfile | null): void {
    if (currentProfile === this.#followed) return;
    // The refresh itself brings new account facts: planned anew by them, one that fails would begin again at once.
    const isOfRefresh = this.#isRefreshing && currentProfile?.id === this.#followed?.id;
    if (!isOfRefresh) this.stop();
    this.#followed = currentProfile;
    if (isOfRefresh || !currentProfile || requiresLocalProviderCredentials(currentProfile)) return;
    const offs = [
      appLifecycle.subscribe((state) => {
        if (state === 'active') void this.#schedule();
      }),
      subscribeStorageMutations((keys) => {
        if (keys.includes(PLAYLIST_UPDATE_INTERVAL_STORAGE_KEY)) void this.#schedule();
      }),
    ];
    this.#unsubscribe = () => {
      for (const off of offs) off();
    };
    void this.#schedule();
  }

  stop(): void {
    this.#followed = null;
    this.#startPlan();
    this.#unsubscribe?.();
    this.#unsubscribe = undefined;
  }

  #startPlan(): number {
    this.#plan += 1;
    this.#stopTimer?.();
    this.#isRefreshing = false;
    return this.#plan;
  }

  async #schedule(): Promise<void> {
    const plan = this.#startPlan();
    const profile = this.#services.getCurrentProfile();
    if (!profile) return;
    const delayMs = await readAutoRefreshDelayMs(profile.id, this.#timesAhead);
    if (plan !== this.#plan) return;
    this.#stopTimer = clock.setTimer(() => void this.#refresh(plan), Math.min(delayMs, CLOCK_LOOK_MS));
  }

  #scheduleLater(): void {
    this.#stopTimer = clock.setTimer(() => void this.#schedule(), RETRY_MS);
  }

  async #refresh(plan: number): Promise<void> {
    const { getCurrentProfile, isLoadInFlight, loadProfile } = this.#services;
    const profile = getCurrentProfile();
    if (!profile) return;
    if (isLoadInFlight()) return this.#scheduleLater();
    // The time may not have come, or the profile was refreshed by hand.
    const delayMs = await readAutoRefreshDelayMs(profile.id, this.#timesAhead);
    if (plan !== this.#plan || getCurrentProfile()?.id !== profile.id) return;
    if (isLoadInFlight()) return this.#scheduleLater();
    if (delayMs > 0) return this.#schedule();
    this.#isRefreshing = true;
    await loadProfile(profile, true);
    if (plan !== this.#plan) return;
    this.#isRefreshing = false;
    // Also after one that went well: without room to note its time, the next one would begin at once.
    this.#scheduleLater();
  }
}
