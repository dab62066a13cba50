import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import { loadStalkerChannelEpg } from '../../providers/stalker/loadStalkerEpg';
import { isPortalBusy, isStalkerAuthError } from '../../providers/stalker/StalkerProviderError';
import { type ChannelFetch, ChannelGuideLoader } from '../channels/ChannelGuideLoader';
import type { ChannelPrograms } from '../channels/ChannelPrograms';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** So far ahead a guide is wanted whole. */
const DAY_MS = 24 * HOUR_MS;
/** What a channel tells of later days is kept for them. */
const KEPT_AHEAD_MS = 3 * DAY_MS;

const portalFetch: ChannelFetch = {
  // A portal refuses some of many questions at the same moment.
  questionsAtOnce: 1,
  idOf: (_, channel) => getRawProviderItemId(channel),
  partOf(_, { fromMs, toMs }, nowMs) {
    const part = { fromMs: Math.max(nowMs, fromMs), toMs: Math.min(nowMs + DAY_MS, toMs) };
    return part.toMs > part.fromMs ? part : null;
  },
  keptOf: (_, nowMs) => ({ fromMs: nowMs - HOUR_MS, toMs: nowMs + KEPT_AHEAD_MS }),
  ask: ({ profile, channel, kept, signal }) =>
    loadStalkerChannelEpg({ profile, channel, startMs: kept.fromMs, endMs: kept.toMs }, signal),
  // A guide with gaps is not asked for again with each step through it.
  restAfterAnswer: () => HOUR_MS,
  restAfterFailure(error) {
    if (!isPortalBusy(error)) logger.warn('[EPG] A portal has not told the guide of a channel', error);
    // Some shut out the home of a device that goes on asking after it was refused.
    return { restMs: MINUTE_MS, isOfAll: isPortalBusy(error) || isStalkerAuthError(error) };
  },
  fillsGaps: false,
};

/**
 * Most portals have no guide as a whole, or leave out what is on now, and tell the rest of one channel at a time: they are
 * asked for those that somebody looks at.
 */
export const createPortalEpgLoader = (
  isProfileCurrent: (profile: ProviderProfile) => boolean,
  onGrowth: () => void,
  channelPrograms: ChannelPrograms,
) => new ChannelGuideLoader(portalFetch, isProfileCurrent, channelPrograms, onGrowth);
