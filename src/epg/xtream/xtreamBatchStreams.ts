import { chunkValues } from '../../core/database/chunkValues';
import { getCatchupDays } from '../../library/catchup/catchupSupport';
import type { EpgProgram } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { isJsonObject } from '../../providers/jsonObject';
import { readXtreamListing } from './readXtreamListing';
import { XTREAM_EPG_BATCH_SIZE } from './xtreamBatchPlan';

const DAY_MS = 86_400_000;
const DAYS_AHEAD = 5;
/** Channels state archives of a year, and each day is a request for every 1500 of them. */
const MOST_DAYS_BACK = 30;

/** Stream ids in channel order, and the keys under which each stream's programmes are filed. */
export function collectBatchStreams(channels: readonly LibraryChannel[]) {
  const streamIds: string[] = [];
  const keysByStreamId = new Map<string, Set<string>>();
  for (const { id, tvgId, epgChannelId, streamId: statedId } of channels) {
    const number = Number(statedId || id);
    if (!Number.isFinite(number) || number <= 0) continue;
    const streamId = String(Math.floor(number));
    streamIds.push(streamId);
    const keys = keysByStreamId.get(streamId) ?? new Set();
    keysByStreamId.set(streamId, keys);
    for (const key of [id, tvgId, epgChannelId, streamId]) if (key) keys.add(key);
  }
  return { streamIds, keysByStreamId };
}

export interface BatchDays {
  firstMs: number;
  count: number;
}

/** From the first day of the longest archive to five days ahead. */
export function getBatchDays(channels: readonly LibraryChannel[]): BatchDays {
  const archiveDays = channels.reduce(
    (most, channel) => Math.max(most, Math.ceil(getCatchupDays(channel))),
    1,
  );
  const daysBack = Math.min(MOST_DAYS_BACK, archiveDays);
  return { firstMs: clock.now() - daysBack * DAY_MS, count: daysBack + 1 + DAYS_AHEAD };
}

/** One day of the guide of some streams. */
export interface BatchQuestion {
  streamIds: readonly string[];
  date: string;
}

export function* batchQuestions(
  streamIds: readonly string[],
  { firstMs, count }: BatchDays,
): Generator<BatchQuestion> {
  for (const ids of chunkValues(streamIds, XTREAM_EPG_BATCH_SIZE)) {
    for (let day = 0; day < count; day += 1) {
      yield { streamIds: ids, date: new Date(firstMs + day * DAY_MS).toISOString().slice(0, 10) };
    }
  }
}

/** The programmes of one reply, each once for every key of its stream. */
export function* readBatchReply(
  reply: unknown,
  keysByStreamId: ReadonlyMap<string, Iterable<string>>,
): Generator<EpgProgram> {
  if (!isJsonObject(reply)) return;
  for (const [streamId, guide] of Object.entries(reply)) {
    const keys = keysByStreamId.get(streamId);
    if (!keys || !isJsonObject(guide) || !Array.isArray(guide.epg_listings)) continue;
    for (const listing of guide.epg_listings) {
      const programme = isJsonObject(listing) && readXtreamListing(streamId, listing);
      if (!programme) continue;
      for (const channelId of keys) yield { ...programme, channelId };
    }
  }
}
