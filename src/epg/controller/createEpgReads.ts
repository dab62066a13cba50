import { logger } from '../../core/logging/logger';
import { hasProviderProfileSourceChanged } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import { delay } from '../../core/timing/delay';
import { hasCatchupSupport } from '../../library/catchup/catchupSupport';
import { generateCatchupUrl } from '../../library/catchup/generateCatchupUrl';
import { getEpgKeyForChannel, getEpgProgramsForChannel } from '../../library/epgLookup/epgLookupKeys';
import type { EpgRecord } from '../../library/epgTypes';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { type EpgBounds, queryProviderEpgBounds } from '../../library/guide/queryProviderEpgBounds';
import { getScopedProviderId } from '../../library/keys/itemIdentity';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { EpgWindowRetryError } from '../archive/EpgWindowRetryError';
import type { ChannelGuideLoader, Onlooker } from '../channels/ChannelGuideLoader';
import type { ChannelPrograms } from '../channels/ChannelPrograms';
import { getEpgRetryDelayMs } from '../refreshStatus/epgRefreshStatus';
import { storedEpgKeys } from '../storedEpgKeys';

const HOUR_MS = 3_600_000;
/** Some servers have their rests between many questions. What has come by then is shown before them, … */
const FIRST_NEWS_MS = 1_000;
/** … and the rest bit by bit. */
const MORE_NEWS_MS = 2_000;

export interface EpgReadServices {
  getProfiles(): readonly ProviderProfile[];
  getCurrentProfile(): ProviderProfile | null | undefined;
  archive: ChannelGuideLoader;
  portals: ChannelGuideLoader;
  channelPrograms: ChannelPrograms;
}

/** Once its signal has fired, what is given may not be whole. */
export interface EpgWindowOptions extends Onlooker {
  backfillArchive?: boolean;
}

interface ProviderChannels {
  channels: LibraryChannel[];
  keys: Set<string>;
}

/**
 * Adds a channel's programmes under the keys by which it is looked up. In a library of several providers these begin
 * with one of its own provider; a bare key may belong to another channel of another provider.
 */
function addChannelEpg(
  result: EpgRecord,
  records: EpgRecord,
  channel: LibraryChannel,
  providerId: string,
): void {
  const firstKey = getEpgKeyForChannel(channel);
  if (parseLibraryKey(firstKey)?.providerId === providerId) {
    const programmes = getEpgProgramsForChannel(records, channel);
    if (programmes.length > 0) result[firstKey] = programmes;
    return;
  }
  for (const key of storedEpgKeys(channel)) if (records[key]) result[key] = records[key];
}

const isDoneSoon = (work: Promise<void>) =>
  Promise.race([work.then(() => true), delay(FIRST_NEWS_MS).then(() => false)]);

/** What the screens read of the stored guide, for channels of any provider. */
export function createEpgReads(services: EpgReadServices) {
  const { getProfiles, getCurrentProfile, archive, portals, channelPrograms } = services;
  const providerIdOf = (channel: LibraryChannel) => getScopedProviderId(channel, getCurrentProfile()?.id);
  const profileById = (id: string | undefined) => getProfiles().find((profile) => profile.id === id);
  const profileOf = (channel: LibraryChannel) => profileById(providerIdOf(channel)) ?? getCurrentProfile();

  /** The address of a past programme; `null` where the provider has none. */
  function getCatchupUrl(channel: LibraryChannel, start: Date | number, end: Date | number): string | null {
    const profile = profileOf(channel);
    if (profile?.type === 'xtream') {
      const { url, serverUrl, username = '', password = '' } = profile;
      const server = url || serverUrl;
      return server ? generateCatchupUrl(channel, start, end, server, username, password) : null;
    }
    if (profile?.type === 'm3u') {
      const form = { type: channel.catchupId || 'default', source: channel.catchupSource };
      return generateCatchupUrl(channel, start, end, '', '', '', form);
    }
    return null;
  }

  function groupByProvider(channels: readonly LibraryChannel[]): Map<string, ProviderChannels> {
    const groups = new Map<string, ProviderChannels>();
    for (const channel of channels) {
      const providerId = providerIdOf(channel);
      const channelKeys = storedEpgKeys(channel);
      if (!providerId || channelKeys.length === 0) continue;
      const group = groups.get(providerId) ?? { channels: [], keys: new Set() };
      groups.set(providerId, group);
      group.channels.push(channel);
      for (const key of channelKeys) group.keys.add(key);
    }
    return groups;
  }

  function loaderFor(profile: ProviderProfile | undefined): ChannelGuideLoader | undefined {
    if (profile?.type === 'xtream') return archive;
    return profile?.type === 'stalker' ? portals : undefined;
  }

  return {
    /** Fails only with an `EpgWindowRetryError`, which carries what is there. */
    async loadEpgWindowForChannels(
      channels: readonly LibraryChannel[],
      fromMs: number,
      toMs: number,
      { backfillArchive = true, ...onlooker }: EpgWindowOptions = {},
    ): Promise<EpgRecord> {
      const result: EpgRecord = Object.create(null);
      if (!(toMs > fromMs) || channels.length === 0) return result;
      const window = { fromMs, toMs };
      let retryAt = Number.POSITIVE_INFINITY;
      try {
        for (const [providerId, group] of groupByProvider(channels)) {
          const readWindow = () => channelPrograms.read(providerId, group.keys, fromMs, toMs);
          let records = await readWindow();
          const profile = profileById(providerId);
          const loader = backfillArchive ? loaderFor(profile) : undefined;
          if (profile && loader) {
            const isDone = await isDoneSoon(loader.load(profile, group.channels, window, records, onlooker));
            if (onlooker.signal?.aborted) return result;
            // What was read may belong to the profile's former server. New account facts alone change nothing.
            const present = profileById(providerId);
            if (!present || hasProviderProfileSourceChanged(profile, present)) continue;
            records = await readWindow();
            const askedAgainAt = isDone
              ? loader.nextAskAt(profile, group.channels, window, records)
              : clock.now() + MORE_NEWS_MS;
            retryAt = Math.min(retryAt, askedAgainAt);
          }
          for (const channel of group.channels) addChannelEpg(result, records, channel, providerId);
        }
      } catch (error) {
        logger.warn('[EPG] Failed to lazy-load EPG window', error);
        throw new EpgWindowRetryError(result, clock.now() + getEpgRetryDelayMs(1));
      }
      if (retryAt < Number.POSITIVE_INFINITY) throw new EpgWindowRetryError(result, retryAt);
      return result;
    },

    async getEpgBoundsForChannels(channels: readonly LibraryChannel[]): Promise<EpgBounds | null> {
      if (channels.length === 0) return null;
      try {
        const db = await getEpgDatabase();
        let minStart = Number.POSITIVE_INFINITY;
        let maxEnd = Number.NEGATIVE_INFINITY;
        for (const [providerId, { keys }] of groupByProvider(channels)) {
          const bounds = await queryProviderEpgBounds(db, providerId, keys);
          minStart = Math.min(minStart, bounds?.minStart ?? minStart);
          maxEnd = Math.max(maxEnd, bounds?.maxEnd ?? maxEnd);
        }
        return maxEnd > minStart ? { minStart, maxEnd } : null;
      } catch (error) {
        logger.warn('[EPG] Failed to load EPG bounds', error);
        return null;
      }
    },

    /** Some say that there is an archive and not where: a press on what has been would show what is on now. */
    hasCatchup(channel: LibraryChannel): boolean {
      if (!hasCatchupSupport(channel)) return false;
      const now = clock.now();
      return profileOf(channel)?.type === 'xtream' || getCatchupUrl(channel, now - HOUR_MS, now) !== null;
    },

    getCatchupUrl,
  };
}
