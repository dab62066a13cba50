import { logger } from '../../core/logging/logger';
import {
  getPlaylistLastRefreshStorageKey,
  parsePlaylistRefreshAtMs,
} from '../../core/profiles/playlistRefresh';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { delay } from '../../core/timing/delay';
import { clock } from '../../native/clock';
import type { RunningLoads } from './RunningLoads';

/** Streams are refused for many reasons, and providers lock accounts that ask too often. */
const REST_MS = 3_600_000;
/** What was read so lately has no other addresses yet. */
const FRESH_MS = 120_000;
const LOAD_WAIT_MS = 1_000;

export interface PlaylistRenewalServices {
  loads: Pick<RunningLoads, 'isLoading' | 'timesAllAborted'>;
  findProfile(profileId: string): ProviderProfile | undefined;
  loadProfileInBackground(profile: ProviderProfile, refresh: true): Promise<void>;
}

/** A clock that was put back makes nothing recent. */
function isWithin(periodMs: number, time: number | null | undefined): boolean {
  const elapsed = clock.now() - (time ?? Number.NaN);
  return elapsed >= 0 && elapsed < periodMs;
}

async function readLastRefresh(profileId: string): Promise<number | null> {
  try {
    return parsePlaylistRefreshAtMs(await AsyncStorage.getItem(getPlaylistLastRefreshStorageKey(profileId)));
  } catch (error) {
    logger.warn('[AUTO UPDATE] Failed to read the time of the last refresh', error);
    return null;
  }
}

/** The addresses in many playlists play until midnight. Whoever is refused then needs the new ones at once. */
export class PlaylistRenewals {
  readonly #services: PlaylistRenewalServices;
  readonly #begunAt = new Map<string, number>();

  constructor(services: PlaylistRenewalServices) {
    this.#services = services;
  }

  /** The others make their addresses anew for each playback. */
  readonly hasPlaylist = (profileId: string): boolean =>
    ['m3u', 'linkvane'].includes(this.#services.findProfile(profileId)?.type ?? '');

  /** To be told of every provider that refuses a stream. */
  readonly renewPlaylist = async (profileId: string): Promise<void> => {
    const { loads, findProfile, loadProfileInBackground } = this.#services;
    const { timesAllAborted } = loads;
    while (loads.isLoading(profileId)) await delay(LOAD_WAIT_MS);
    if (isWithin(FRESH_MS, await readLastRefresh(profileId))) return;
    const profile = findProfile(profileId);
    const isOver = timesAllAborted !== loads.timesAllAborted;
    if (!profile || !this.hasPlaylist(profileId) || isOver || isWithin(REST_MS, this.#begunAt.get(profileId)))
      return;
    this.#begunAt.set(profileId, clock.now());
    await loadProfileInBackground(profile, true);
  };
}
