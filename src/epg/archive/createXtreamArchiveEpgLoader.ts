import { fetchWithProxy, MEDIUM_PROVIDER_FETCH_TIMEOUT_MS } from '../../core/http/fetchWithProxy';
import { logger } from '../../core/logging/logger';
import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { createShouldContinue } from '../../core/timing/createShouldContinue';
import { stopTogether, untilAborted } from '../../core/timing/stopTogether';
import { getCatchupWindowMs } from '../../library/catchup/catchupSupport';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { mergeEpgProgramSlice } from '../../library/guide/mergeEpgProgramSlice';
import { queryProviderEpgWindow } from '../../library/guide/queryProviderEpgWindow';
import { cancellationCheck } from '../../library/guide/XmltvImportCancelledError';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { isJsonObject } from '../../providers/jsonObject';
import type { ChannelPrograms } from '../ChannelPrograms';
import { EpgHttpError, errorRetryAfterMs, errorStatus, RATE_LIMITED_STATUS } from '../EpgHttpError';
import {
  type EpgRefreshStatus,
  getEpgRetryDelayMs,
  updateEpgRefreshStatus,
} from '../refreshStatus/epgRefreshStatus';
import { storedEpgKeys } from '../storedEpgKeys';
import { buildXtreamApiBase } from '../xtream/buildXtreamApiBase';
import { readXtreamListing } from '../xtream/readXtreamListing';
import { type ArchiveSpan, archivePartOfWindow } from './archiveSpan';
import { findClockError } from './findClockError';
import { isArchiveEpgWindowCovered } from './isArchiveEpgWindowCovered';

const REQUESTS_AT_ONCE = 4;
const DAY_MS = 86_400_000;

/** Who waits for an archive. */
type Wanting = AbortSignal | undefined;

interface RunningLoad {
  profileId: string;
  stop: AbortController;
  done: Promise<void>;
  wantedBy: Set<Wanting>;
}

export type XtreamArchiveEpgLoader = ReturnType<typeof createXtreamArchiveEpgLoader>;

interface ArchiveRequest {
  profile: ProviderProfile;
  url: string;
  streamId: string;
  channelKeys: readonly string[];
  /** All that the provider keeps. */
  archive: ArchiveSpan;
  /** What somebody wants to see of it. */
  wanted: ArchiveSpan;
}

function readListings(reply: unknown, streamId: string): EpgProgram[] {
  const listings = isJsonObject(reply) && Array.isArray(reply.epg_listings) ? reply.epg_listings : [];
  return listings.flatMap((listing) => {
    if (!isJsonObject(listing)) return [];
    const { start_timestamp, stop_timestamp, start, end } = listing;
    return readXtreamListing(streamId, listing, start_timestamp ?? start, stop_timestamp ?? end) ?? [];
  });
}

/** What the archive holds of the listed programmes, at the times at which they were on. */
async function readArchive(
  listed: readonly EpgProgram[],
  { profile, channelKeys, archive }: ArchiveRequest,
): Promise<EpgProgram[]> {
  const now = clock.now();
  const db = await getEpgDatabase();
  // Archives tell of the past alone: what is to come is from the guide document.
  const coming = await queryProviderEpgWindow(db, profile.id, channelKeys, now, now + DAY_MS);
  const error = findClockError(listed, Object.values(coming).flat());
  const programmes = listed
    .map((programme) => ({ ...programme, start: programme.start - error, end: programme.end - error }))
    // What is still running has no recording to show.
    .filter(({ start, end }) => start >= archive.fromMs && end <= archive.toMs);
  return mergeEpgProgramSlice([], programmes);
}

/**
 * Fills the past of the guide for channels with catch-up, one channel at a time and only as far as somebody looks. It
 * remembers what it asked, so that a provider with gaps is not asked again and again.
 */
export function createXtreamArchiveEpgLoader(
  isProfileCurrent: (profile: ProviderProfile) => boolean,
  channelPrograms: ChannelPrograms,
) {
  const running = new Map<string, RunningLoad>();
  const statuses = new Map<string, EpgRefreshStatus>();
  /** Until when a provider wants no request at all. */
  const blockedUntil = new Map<string, number>();
  const lanes = Array.from({ length: REQUESTS_AT_ONCE }, createAsyncMutationQueue);
  let turn = 0;

  function nextRetryAt(key: string, profileId: string): number | undefined {
    const blocked = blockedUntil.get(profileId) ?? 0;
    const status = statuses.get(key);
    if (!status) return blocked > clock.now() ? blocked : undefined;
    return Math.max(blocked, status.retryAt ?? 0, status.lastAttemptAt + getEpgRetryDelayMs(1));
  }

  async function backfill(key: string, stop: AbortController, request: ArchiveRequest): Promise<void> {
    const { profile, wanted } = request;
    const overdue = new Error('Archive EPG request cancelled');
    const inTime = new AbortController();
    const { signal } = inTime;
    const shouldContinue = () => !stop.signal.aborted && isProfileCurrent(profile);
    const shouldStore = createShouldContinue({ signal, shouldContinue });
    const throwIfStopped = cancellationCheck(shouldStore, overdue.message);
    if (!shouldContinue() || clock.now() < (blockedUntil.get(profile.id) ?? 0)) return;

    const previous = statuses.get(key);
    const record = (result: Parameters<typeof updateEpgRefreshStatus>[1]) => {
      const status = updateEpgRefreshStatus(previous, result, clock.now());
      statuses.set(key, status);
      return status;
    };
    const release = stopTogether(inTime, stop.signal, MEDIUM_PROVIDER_FETCH_TIMEOUT_MS, overdue);
    try {
      const reply = await untilAborted(
        signal,
        fetchWithProxy(request.url, {
          signal,
          turn: 'later',
          timeoutMs: 0,
          retries: 0,
          operationName: 'xtream-archive-epg',
        }),
      );
      throwIfStopped();
      if (!reply.ok) throw EpgHttpError.of(reply, `Archive EPG request failed with status ${reply.status}`);
      const guide = await untilAborted(signal, reply.json());
      throwIfStopped();
      const programmes = await readArchive(readListings(guide, request.streamId), request);
      throwIfStopped();
      if (programmes.length > 0) {
        const { channelKeys, archive } = request;
        await channelPrograms.add({
          ...{ profileId: profile.id, channelKeys, programs: programmes, shouldContinue: shouldStore },
          ...{ startMs: archive.fromMs, endMs: archive.toMs },
        });
      }
      throwIfStopped();
      const isWhole = isArchiveEpgWindowCovered(programmes, wanted.fromMs, wanted.toMs);
      record(isWhole ? { status: 'loaded', published: false } : { status: 'unchanged', reason: 'partial' });
    } catch (error) {
      if (!shouldContinue()) return;
      if (errorStatus(error) === RATE_LIMITED_STATUS) {
        const retryAfterMs = errorRetryAfterMs(error);
        const { retryAt } = record({ status: 'unchanged', reason: 'rate-limited', retryAfterMs });
        blockedUntil.set(profile.id, retryAt ?? 0);
      } else record({ status: 'error' });
      logger.warn('[EPG] Archive guide backfill failed', error);
    } finally {
      release();
    }
  }

  return {
    /**
     * Loads the archive of one channel when the window needs it. Gives the time at which the channel may be asked
     * again, or nothing when there is nothing to ask.
     *
     * @param signal fires when nobody looks at the channel any more: what was only passed is not asked for
     */
    async load(
      profile: ProviderProfile,
      channel: LibraryChannel,
      fromMs: number,
      toMs: number,
      records: EpgRecord,
      signal?: AbortSignal,
    ): Promise<number | undefined> {
      const apiBase = buildXtreamApiBase(profile);
      if (!apiBase || !isProfileCurrent(profile)) return undefined;
      if (channel.providerId && channel.providerId !== profile.id) return undefined;
      const now = clock.now();
      const wanted = archivePartOfWindow(channel, { fromMs, toMs }, now);
      if (!wanted) return undefined;
      const channelKeys = storedEpgKeys(channel);
      const known = channelKeys.flatMap((key) => records[key] ?? []);
      if (isArchiveEpgWindowCovered(known, wanted.fromMs, wanted.toMs)) return undefined;
      const streamId = Number(channel.streamId || getRawProviderItemId(channel));
      if (!Number.isSafeInteger(streamId) || streamId <= 0) return undefined;

      const key = `${profile.id}\0${getProviderProfileSourceSignature(profile)}\0${streamId}`;
      const joined = running.get(key);
      if (joined) {
        joined.wantedBy.add(signal);
        await joined.done;
        return nextRetryAt(key, profile.id);
      }
      const notBefore = nextRetryAt(key, profile.id);
      if (notBefore !== undefined && now < notBefore) return notBefore;

      const stop = new AbortController();
      const request: ArchiveRequest = {
        profile,
        url: `${apiBase}&action=get_simple_data_table&stream_id=${streamId}`,
        streamId: String(streamId),
        channelKeys,
        archive: { fromMs: now - getCatchupWindowMs(channel), toMs: now },
        wanted,
      };
      const lane = lanes[turn]!;
      turn = (turn + 1) % lanes.length;
      const wantedBy = new Set([signal]);
      const done = lane(async () => {
        if ([...wantedBy].some((each) => !each?.aborted)) await backfill(key, stop, request);
        // Whoever comes from here on has missed it.
        if (running.get(key)?.stop === stop) running.delete(key);
      });
      running.set(key, { profileId: profile.id, stop, done, wantedBy });
      await done;
      return nextRetryAt(key, profile.id);
    },

    /** Stops and forgets what belongs to a profile, or to all. */
    clear(profileId?: string): void {
      const isCleared = (id: string) => profileId === undefined || id === profileId;
      for (const [key, { profileId: id, stop }] of running) {
        if (!isCleared(id)) continue;
        running.delete(key);
        stop.abort();
      }
      for (const key of statuses.keys()) if (isCleared(key.slice(0, key.indexOf('\0')))) statuses.delete(key);
      for (const id of blockedUntil.keys()) if (isCleared(id)) blockedUntil.delete(id);
    },
  };
}
