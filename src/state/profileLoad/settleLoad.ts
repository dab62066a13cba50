import { logger } from '../../core/logging/logger';
import { getPlaylistLastRefreshStorageKey } from '../../core/profiles/playlistRefresh';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { clock } from '../../native/clock';
import type { LibraryLoadResult } from '../../providers/libraryLoadTypes';
import type { PendingInvalidations } from '../profiles/PendingInvalidations';
import { isProviderLibraryComplete } from './isProviderLibraryComplete';
import type { NextTries } from './NextTries';

export interface SettleServices {
  nextTries: NextTries;
  pendingInvalidations: PendingInvalidations;
}

interface EndedLoad {
  profile: ProviderProfile;
  /** Everything was asked for, not only what was missing. */
  isRefresh: boolean;
  summary: LibraryLoadResult;
  shouldApply(): boolean;
}

/** From now on the lists wait for their usual time. One that was missing and has come does not put off the others. */
async function persistPlaylistRefreshTimestamp(profileId: string, isRefresh: boolean): Promise<void> {
  const key = getPlaylistLastRefreshStorageKey(profileId);
  try {
    if (isRefresh || !(await AsyncStorage.getItem(key))) await AsyncStorage.setItem(key, String(clock.now()));
  } catch (error) {
    logger.warn('[AUTO UPDATE] Failed to persist playlist refresh timestamp', error);
  }
}

/** Decides when the provider is asked again, and for what. */
export async function settleLoad(services: SettleServices, load: EndedLoad): Promise<void> {
  const { profile, isRefresh, summary, shouldApply } = load;
  const { id, type } = profile;
  const { failure, importedToDatabase } = summary;
  const wasAsked = failure !== undefined || !summary.loadedFromCache;
  if (!wasAsked) return;
  if (!failure) await persistPlaylistRefreshTimestamp(id, isRefresh);
  const shortfall = failure ?? ((await isProviderLibraryComplete(id)) ? undefined : 'missing');
  if (!shouldApply()) return;
  // These bring everything each time, also what was there.
  const isAlwaysWhole = type === 'm3u' || type === 'linkvane' || services.pendingInvalidations.has(id);
  const hasBroughtMore = importedToDatabase && !isAlwaysWhole;
  services.nextTries.follow(id, { isRefresh, shortfall, hasBroughtMore });
}
