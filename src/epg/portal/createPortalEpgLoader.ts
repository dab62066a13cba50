import { logger } from '../../core/logging/logger';
import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import {
  type AsyncMutationQueue,
  createAsyncMutationQueue,
} from '../../core/timing/createAsyncMutationQueue';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { loadStalkerChannelEpg } from '../../providers/stalker/loadStalkerEpg';
import { isPortalBusy, isStalkerAuthError } from '../../providers/stalker/StalkerProviderError';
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
  /** The signals of all who wait. */
  wantedBy: Set<AbortSignal | undefined>;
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
  /** By profile: a portal refuses some of many questions at the same moment. */
  const queues = new Map<string, AsyncMutationQueue>();
  /** Some shut out the home of a device that goes on asking after it was refused. */
  const refusedAt = new Map<string, number>();
  const isRefused = ({ id }: ProviderProfile) => {
    const passedMs = clock.now() - (refusedAt.get(id) ?? Number.NEGATIVE_INFINITY);
    return passedMs >= 0 && passedMs < FAILED_AGAIN_AFTER_MS;
  };
  const nextAskAt = (profile: ProviderProfile) =>
    isRefused(profile) ? clock.now() + FAILED_AGAIN_AFTER_MS : Number.POSITIVE_INFINITY;

  /** Nothing where nobody wants it any more, or the portal has refused others. */
  function askInTurn(
    profile: ProviderProfile,
    { wantedBy }: Pick<Question, 'wantedBy'>,
    load: () => Promise<EpgProgram[]>,
  ): Promise<EpgProgram[] | undefined> {
    const inTurn = queues.get(profile.id) ?? createAsyncMutationQueue();
    queues.set(profile.id, inTurn);
    return inTurn(() => {
      const isWanted = [...wantedBy].some((signal) => !signal?.aborted);
      return isWanted && !isRefused(profile) ? load() : undefined;
    });
  }

  async function fetchAndStore(
    profile: ProviderProfile,
    channel: LibraryChannel,
    question: Pick<Question, 'stop' | 'wantedBy'>,
  ): Promise<boolean> {
    const now = clock.now();
    const span = { startMs: now - HOUR_MS, endMs: now + KEPT_AHEAD_MS };
    const { signal } = question.stop;
    const key = questionKey(profile, channel);
    const shouldContinue = () => !signal.aborted && isProfileCurrent(profile);
    try {
      const load = () => loadStalkerChannelEpg({ profile, channel, ...span }, signal);
      const programmes = await askInTurn(profile, question, load);
      // Whoever comes back to it asks anew.
      if (!programmes && questions.get(key)?.stop === question.stop) questions.delete(key);
      if (!programmes?.length || !shouldContinue()) return false;
      const channelKeys = storedEpgKeys(channel);
      const told = { profileId: profile.id, channelKeys, programs: programmes, shouldContinue };
      await channelPrograms.add({ ...told, ...span });
      return true;
    } catch (error) {
      const asked = questions.get(key);
      if (asked) asked.notBefore = clock.now() + FAILED_AGAIN_AFTER_MS;
      if (isPortalBusy(error) || isStalkerAuthError(error)) refusedAt.set(profile.id, clock.now());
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
    signal?: AbortSignal,
  ): Promise<boolean> | undefined {
    const now = clock.now();
    const [fromMs, toMs] = [Math.max(now, window.fromMs), Math.min(now + DAY_MS, window.toMs)];
    const known = storedEpgKeys(channel).flatMap((key) => records[key] ?? []);
    const isKnown = toMs <= fromMs || isArchiveEpgWindowCovered(known, fromMs, toMs);
    if (isKnown || isRefused(profile)) return undefined;
    const key = questionKey(profile, channel);
    const last = questions.get(key);
    // Whoever asked first tells the news.
    const waitMs = last ? last.notBefore - now : 0;
    // A clock that was put back must not keep it away for long.
    if (last && waitMs > 0 && waitMs <= ASKED_AGAIN_AFTER_MS) {
      last.wantedBy.add(signal);
      return last.done.then(() => false);
    }
    const question = { stop: new AbortController(), wantedBy: new Set([signal]) };
    const done = fetchAndStore(profile, channel, question);
    questions.set(key, {
      ...question,
      ...{ profileId: profile.id, notBefore: now + ASKED_AGAIN_AFTER_MS, done },
    });
    return done;
  }

  return {
    /**
     * Completes when all that is missing of the channels has come, or never will for now. Gives when to ask again: a portal
     * that refuses this television may have it back by then.
     *
     * @param signal fires when nobody looks at the channels any more: what was only passed is not asked for
     */
    async load(
      profile: ProviderProfile,
      channels: readonly LibraryChannel[],
      window: { fromMs: number; toMs: number },
      records: EpgRecord,
      signal?: AbortSignal,
    ): Promise<number> {
      if (!isProfileCurrent(profile)) return Number.POSITIVE_INFINITY;
      const asked = channels.flatMap((channel) => ask(profile, channel, window, records, signal) ?? []);
      if (asked.length === 0) return nextAskAt(profile);
      const hasNews = (await Promise.all(asked)).includes(true);
      if (hasNews && isProfileCurrent(profile)) onStored(profile);
      return nextAskAt(profile);
    },

    /** Stops and forgets what belongs to a profile, or to all. */
    clear(profileId?: string): void {
      for (const [key, question] of questions) {
        if (profileId !== undefined && question.profileId !== profileId) continue;
        questions.delete(key);
        question.stop.abort();
      }
      if (profileId === undefined) refusedAt.clear();
      else refusedAt.delete(profileId);
    },
  };
}
