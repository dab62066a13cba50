import { logger } from '../../core/logging/logger';
import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import type { EpgRecord } from '../../library/epgTypes';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { loadStalkerChannelEpg } from '../../providers/stalker/loadStalkerEpg';
import { isPortalBusy } from '../../providers/stalker/StalkerProviderError';
import { isArchiveEpgWindowCovered } from '../archive/isArchiveEpgWindowCovered';
import type { ChannelPrograms } from '../ChannelPrograms';
import { storedEpgKeys } from '../storedEpgKeys';

const HOUR_MS = 3_600_000;
/** So far ahead a guide is wanted whole. */
const DAY_MS = 24 * HOUR_MS;
/** What a channel tells of later days is kept for them. */
const KEPT_AHEAD_MS = 3 * DAY_MS;
/** A guide with gaps is not asked for again with each step through it. */
const ASKED_AGAIN_AFTER_MS = HOUR_MS;
const FAILED_AGAIN_AFTER_MS = 60_000;

export type PortalEpgLoader = ReturnType<typeof createPortalEpgLoader>;

interface Question {
  profileId: string;
  notBefore: number;
  stop: AbortController;
  done: Promise<boolean>;
}

const questionKey = (profile: ProviderProfile, channel: LibraryChannel) =>
  [profile.id, getProviderProfileSourceSignature(profile), getRawProviderItemId(channel)].join('\0');

/**
 * Most portals have no guide as a whole, or leave out what is on now, and tell the rest of one channel at a time: they are
 * asked for those that somebody looks at.
 */
export function createPortalEpgLoader(
  isProfileCurrent: (profile: ProviderProfile) => boolean,
  onStored: (profile: ProviderProfile) => void,
  channelPrograms: ChannelPrograms,
) {
  const questions = new Map<string, Question>();

  async function fetchAndStore(
    profile: ProviderProfile,
    channel: LibraryChannel,
    signal: AbortSignal,
  ): Promise<boolean> {
    const now = clock.now();
    const span = { startMs: now - HOUR_MS, endMs: now + KEPT_AHEAD_MS };
    const shouldContinue = () => !signal.aborted && isProfileCurrent(profile);
    try {
      const programmes = await loadStalkerChannelEpg({ profile, channel, ...span }, signal);
      if (programmes.length === 0 || !shouldContinue()) return false;
      const channelKeys = storedEpgKeys(channel);
      const told = { profileId: profile.id, channelKeys, programs: programmes, shouldContinue };
      await channelPrograms.add({ ...told, ...span });
      return true;
    } catch (error) {
      const question = questions.get(questionKey(profile, channel));
      if (question) question.notBefore = clock.now() + FAILED_AGAIN_AFTER_MS;
      if (shouldContinue() && !isPortalBusy(error))
        logger.warn('[EPG] A portal has not told the guide of a channel', error);
      return false;
    }
  }

  /** Nothing when it was asked a while ago, or is not needed. */
  function ask(
    profile: ProviderProfile,
    channel: LibraryChannel,
    window: { fromMs: number; toMs: number },
    records: EpgRecord,
  ): Promise<boolean> | undefined {
    const now = clock.now();
    const [fromMs, toMs] = [Math.max(now, window.fromMs), Math.min(now + DAY_MS, window.toMs)];
    const known = storedEpgKeys(channel).flatMap((key) => records[key] ?? []);
    if (toMs <= fromMs || isArchiveEpgWindowCovered(known, fromMs, toMs)) return undefined;
    const key = questionKey(profile, channel);
    const last = questions.get(key);
    // Whoever asked first tells the news.
    const waitMs = last ? last.notBefore - now : 0;
    // A clock that was put back must not keep it away for long.
    if (last && waitMs > 0 && waitMs <= ASKED_AGAIN_AFTER_MS) return last.done.then(() => false);
    const stop = new AbortController();
    const done = fetchAndStore(profile, channel, stop.signal);
    questions.set(key, { profileId: profile.id, notBefore: now + ASKED_AGAIN_AFTER_MS, stop, done });
    return done;
  }

  return {
    /** Completes when all that is missing of the channels has come, or never will for now. */
    async load(
      profile: ProviderProfile,
      channels: readonly LibraryChannel[],
      window: { fromMs: number; toMs: number },
      records: EpgRecord,
    ): Promise<void> {
      if (!isProfileCurrent(profile)) return;
      const asked = channels.flatMap((channel) => ask(profile, channel, window, records) ?? []);
      const hasNews = (await Promise.all(asked)).includes(true);
      if (hasNews && isProfileCurrent(profile)) onStored(profile);
    },

    /** Stops and forgets what belongs to a profile, or to all. */
    clear(profileId?: string): void {
      for (const [key, question] of questions) {
        if (profileId !== undefined && question.profileId !== profileId) continue;
        questions.delete(key);
        question.stop.abort();
      }
    },
  };
}
