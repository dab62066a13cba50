import { fetchWithProxy, MEDIUM_PROVIDER_FETCH_TIMEOUT_MS } from '../../core/http/fetchWithProxy';
import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { stopTogether, untilAborted } from '../../core/timing/stopTogether';
import { getCatchupWindowMs } from '../../library/catchup/catchupSupport';
import type { EpgProgram } from '../../library/epgTypes';
import { getEpgDatabase } from '../../library/guide/epgDatabase';
import { mergeEpgProgramSlice } from '../../library/guide/mergeEpgProgramSlice';
import { queryProviderEpgWindow } from '../../library/guide/queryProviderEpgWindow';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import { clock } from '../../native/clock';
import { isJsonObject } from '../../providers/jsonObject';
import {
  type ChannelAnswer,
  type ChannelFetch,
  ChannelGuideLoader,
  type ChannelQuestion,
} from '../channels/ChannelGuideLoader';
import type { ChannelPrograms } from '../channels/ChannelPrograms';
import { EpgHttpError, errorRetryAfterMs, errorStatus, RATE_LIMITED_STATUS } from '../EpgHttpError';
import { getEpgRetryDelayMs } from '../refreshStatus/epgRefreshStatus';
import { storedEpgKeys } from '../storedEpgKeys';
import { buildXtreamApiBase } from '../xtream/buildXtreamApiBase';
import { readXtreamListing } from '../xtream/readXtreamListing';
import { archivePartOfWindow } from './archiveSpan';
import { findClockError } from './findClockError';

const DAY_MS = 86_400_000;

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
  { profile, channel, kept }: ChannelQuestion,
): Promise<EpgProgram[]> {
  const now = clock.now();
  const db = await getEpgDatabase();
  // Archives tell of the past alone: what is to come is from the guide document.
  const coming = await queryProviderEpgWindow(db, profile.id, storedEpgKeys(channel), now, now + DAY_MS);
  const error = findClockError(listed, Object.values(coming).flat());
  const programmes = listed
    .map((programme) => ({ ...programme, start: programme.start - error, end: programme.end - error }))
    // What is still running has no recording to show.
    .filter(({ start, end }) => start >= kept.fromMs && end <= kept.toMs);
  return mergeEpgProgramSlice([], programmes);
}

async function askForArchive(question: ChannelQuestion): Promise<ChannelAnswer> {
  const { profile, channel } = question;
  const streamId = streamIdOf(profile, channel);
  const inTime = new AbortController();
  const { signal } = inTime;
  const overdue = new Error('Archive EPG request cancelled');
  const release = stopTogether(inTime, question.signal, MEDIUM_PROVIDER_FETCH_TIMEOUT_MS, overdue);
  try {
    const url = `${buildXtreamApiBase(profile)}&action=get_simple_data_table&stream_id=${streamId}`;
    const options = { signal, turn: 'later', timeoutMs: 0, retries: 0 } as const;
    const sent = fetchWithProxy(url, { ...options, operationName: 'xtream-archive-epg' });
    const reply = await untilAborted(signal, sent);
    if (!reply.ok) throw EpgHttpError.of(reply, `Archive EPG request failed with status ${reply.status}`);
    const listings = readListings(await untilAborted(signal, reply.json()), String(streamId));
    return { programmes: await readArchive(listings, question) };
  } finally {
    release();
  }
}

function streamIdOf(profile: ProviderProfile, channel: ChannelQuestion['channel']): string | undefined {
  const id = Number(channel.streamId || getRawProviderItemId(channel));
  return buildXtreamApiBase(profile) && Number.isSafeInteger(id) && id > 0 ? String(id) : undefined;
}

const archiveFetch: ChannelFetch = {
  questionsAtOnce: 4,
  idOf: streamIdOf,
  partOf: archivePartOfWindow,
  keptOf: (channel, nowMs) => ({ fromMs: nowMs - getCatchupWindowMs(channel), toMs: nowMs }),
  ask: askForArchive,
  restAfterAnswer: (gaps) => getEpgRetryDelayMs(gaps),
  restAfterFailure(error, failures) {
    logger.warn('[EPG] Archive guide backfill failed', error);
    const restMs = getEpgRetryDelayMs(failures, errorRetryAfterMs(error));
    return { restMs, againMs: restMs, isOfAll: errorStatus(error) === RATE_LIMITED_STATUS };
  },
  tellsPresent: false,
  fillsGaps: true,
};

/** Fills the past of the guide for channels with catch-up, only as far as somebody looks. */
export const createXtreamArchiveEpgLoader = (
  isProfileCurrent: (profile: ProviderProfile) => boolean,
  channelPrograms: ChannelPrograms,
) => new ChannelGuideLoader(archiveFetch, isProfileCurrent, channelPrograms);
