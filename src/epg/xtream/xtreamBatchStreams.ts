import { getCatchupDays } from '../../library/catchup/catchupSupport';
import type { EpgProgram } from '../../library/epgTypes';
import type { LibraryChannel } from '../../library/libraryTypes';
import { clock } from '../../native/clock';
import { isJsonObject } from '../../providers/jsonObject';
import { readXtreamListing } from './readXtreamListing';
import { XTREAM_EPG_BATCH_SIZE } from './xtreamBatchPlan';

const DAY_MS = 86_400_000;
const DAYS_AHEAD = 5;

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
  const firstMs = clock.now() - archiveDays * DAY_MS;
  // Servers state any length for their archives, also one that begins before the calendar does.
  if (Number.isNaN(new Date(firstMs).getTime())) throw new Error('Invalid Xtream archive duration');
  return { firstMs, count: archiveDays + 1 + DAYS_AHEAD };
}

export function* batchAddresses(
  apiBase: string,
  streamIds: readonly string[],
  { firstMs, count }: BatchDays,
) {
  for (let first = 0; first < streamIds.length; first += XTREAM_EPG_BATCH_SIZE) {
    const ids = encodeURIComponent(streamIds.slice(first, first + XTREAM_EPG_BATCH_SIZE).join(','));
    for (let day = 0; day < count; day += 1) {
      const date = new Date(firstMs + day * DAY_MS).toISOString().slice(0, 10);
      yield `${apiBase}&action=get_epg_batch&stream_ids=${ids}&date=${date}`;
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
