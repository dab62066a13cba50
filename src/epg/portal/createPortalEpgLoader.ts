import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import { loadStalkerChannelEpg } from '../../providers/stalker/loadStalkerEpg';
import {
  isBeyondLimit,
  isPortalBusy,
  isStalkerAuthError,
  isStalkerRefusal,
} from '../../providers/stalker/StalkerProviderError';
import { type ChannelFetch, ChannelGuideLoader } from '../channels/ChannelGuideLoader';
import type { ChannelPrograms } from '../channels/ChannelPrograms';

const MINUTE_MS = 60_000;
const HOUR_MS = 60 * MINUTE_MS;
/** So far ahead a guide is wanted whole. */
const DAY_MS = 24 * HOUR_MS;
/** What a channel tells of later days is kept for them. */
const KEPT_AHEAD_MS = 3 * DAY_MS;
/** Whoever has stayed, and then has the portal to himself, waits no longer for what is on. */
const LONGEST_PAUSE_MS = 5 * MINUTE_MS;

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
  restAfterFailure(error, _, waitedMs) {
    const restMs = MINUTE_MS;
    // Another television may have it all evening, and a device that is no longer known gets the same answer.
    const againMs = Math.min(LONGEST_PAUSE_MS, 2 * waitedMs) || restMs;
    if (isPortalBusy(error)) return { restMs, isOfAll: true, againMs };
    logger.warn('[EPG] A portal has not told the guide of a channel', error);
    // Some shut out the home of a device that goes on asking after it was refused.
    if (isStalkerAuthError(error)) return { restMs, isOfAll: true };
    const isForGood = waitedMs > 0 || isStalkerRefusal(error) || isBeyondLimit(error);
    return { restMs, isOfAll: false, againMs: isForGood ? undefined : restMs };
  },
  tellsPresent: true,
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
