import { createShouldContinue, type ShouldContinue } from '../../core/timing/createShouldContinue';
import { clock } from '../../native/clock';
import { isJsonObject, type JsonObject } from '../jsonObject';
import type { PortalCall, PortalConnection } from './PortalConnection';
import type { OperationScope, PortalParameters, PortalRequests } from './PortalRequests';
import { invalidResponse, StalkerProviderError } from './StalkerProviderError';
import { strictInteger } from './strictInteger';

const HOUR_MS = 3_600_000;
const MAX_WINDOW_HOURS = 48;
const MAX_PERIOD_HOURS = 168;
const MAX_BATCH_CHANNELS = 100;
const MAX_PROGRAMMES = 200_000;
const MAX_DURATION_MS = 120_000;
/** 24 MiB: that of a few hundred channels passes the limit of other replies. */
const MAX_WHOLE_GUIDE_BYTES = 25_165_824;

export interface EpgInfoRequest {
  channelIds: readonly string[];
  startMs: number;
  endMs: number;
  shouldContinue?: ShouldContinue;
  signal?: AbortSignal;
}

const limit = (message: string) => new StalkerProviderError('limit', message);
const isChannelNumber = (id: string) => /^[1-9]\d*$/.test(id) && Number.isSafeInteger(Number(id));

/** How many channels a portal lets a request name; nothing for a portal that only gives its whole guide. */
function scopedBatchSize(
  profile: JsonObject,
  channelIds: readonly string[],
  hours: number,
): number | undefined {
  const offer = profile.epg_bulk;
  if (!isJsonObject(offer) || offer.version !== 1) return undefined;
  const channels = strictInteger(offer.max_channels, 'EPG batch size', 1) ?? 0;
  const longest = strictInteger(offer.max_window_hours, 'EPG window', 1) ?? 0;
  if (channels === 0 || hours > longest || !channelIds.every(isChannelNumber)) {
    throw invalidResponse('invalid scoped EPG capability or channel');
  }
  return Math.min(MAX_BATCH_CHANNELS, channels);
}

function readChannelLists({ js }: JsonObject): [string, unknown][] {
  const payload: JsonObject = isJsonObject(js) ? js : {};
  if (payload.truncated === true || payload.truncated === 1) {
    throw limit('provider EPG response was truncated');
  }
  if (!isJsonObject(js) || payload.error) throw invalidResponse('invalid EPG response');
  return Object.entries(isJsonObject(payload.data) ? payload.data : payload);
}

const CHANNEL_PROGRAMMES = 100;
/** Some tell no more than the next few, however many they are asked for. */
const FEW_PROGRAMMES = 10;

const readList = ({ js }: JsonObject): unknown[] => {
  const list = isJsonObject(js) ? js.data : js;
  return Array.isArray(list) ? list : [];
};

export interface ChannelGuideAnswer<Programme> {
  programmes: Programme[];
  /** Where it was only the beginning: asks for all, these among them. */
  askForAll?(): Promise<Programme[]>;
}

/** What is on now on one channel, and comes after. Each question has a time of its own: others may come in between. */
export async function fetchChannelGuide(
  call: PortalCall,
  channelId: string,
  newScope: () => OperationScope,
): Promise<ChannelGuideAnswer<unknown>> {
  const ask = (action: string, parameters: PortalParameters) =>
    call(action, parameters, 'live', newScope()).then(readList);
  const size = CHANNEL_PROGRAMMES;
  const next = await ask('get_short_epg', { type: 'itv', ch_id: channelId, size });
  // Where there are more, some have the end of the guide in the last place.
  if (next.length >= size) return { programmes: next.slice(0, -1) };
  if (next.length === 0 || next.length > FEW_PROGRAMMES) return { programmes: next };
  return {
    programmes: next,
    // It tells of all of them, but only names and times.
    askForAll: async () => [
      ...next,
      ...(await ask('get_all_program_for_ch', { type: 'epg', ch_id: channelId })),
    ],
  };
}

/**
 * The portal's programme records by channel id; all or nothing. A portal that gives its whole guide also gives
 * channels that were not asked for. Nothing where it only tells of one channel at a time.
 */
export async function fetchEpgInfo(
  portal: Pick<PortalConnection, 'session' | 'authenticate' | 'call'>,
  requests: Pick<PortalRequests, 'left'>,
  request: EpgInfoRequest,
  overallTimeoutMs: number,
): Promise<Map<string, unknown[]> | null> {
  const { channelIds, startMs, endMs, signal } = request;
  const shouldContinue = createShouldContinue(request);
  const throwIfStopped = () => {
    if (!shouldContinue()) {
      throw new StalkerProviderError('cancelled', 'provider EPG request cancelled');
    }
  };
  throwIfStopped();
  const ids = [...new Set(channelIds)];
  const lists = new Map<string, unknown[]>();
  if (ids.length === 0) return lists;
  const hours = (endMs - startMs) / HOUR_MS;
  if (!(startMs > 0 && hours > 0 && hours <= MAX_WINDOW_HOURS)) {
    throw limit('provider EPG window exceeds limit');
  }

  const scope = { signal, deadline: clock.monotonicNow() + Math.min(overallTimeoutMs, MAX_DURATION_MS) };
  const { profile } = portal.session ?? (await portal.authenticate(scope));
  throwIfStopped();
  const scopedSize = scopedBatchSize(profile, ids, hours);
  const batchSize = scopedSize ?? ids.length;
  if (Math.ceil(ids.length / batchSize) > requests.left('epg')) {
    throw limit('provider EPG request budget exceeded');
  }

  let programmes = 0;
  for (let start = 0; start < ids.length; start += batchSize) {
    throwIfStopped();
    const batch = ids.slice(start, start + batchSize);
    const hoursAhead = Math.ceil((endMs - Date.now()) / HOUR_MS);
    const parameters = {
      type: 'itv',
      period: Math.min(MAX_PERIOD_HOURS, Math.max(1, hoursAhead)),
      ...(scopedSize && {
        channel_ids: batch.join(','),
        start_timestamp: Math.floor(startMs / 1000),
        stop_timestamp: Math.ceil(endMs / 1000),
      }),
    };
    const reply = await portal.call('get_epg_info', parameters, 'epg', {
      ...scope,
      ...(!scopedSize && { maxResponseBytes: MAX_WHOLE_GUIDE_BYTES }),
    });
    throwIfStopped();
    if (!scopedSize && isJsonObject(reply.js) && Array.isArray(reply.js.data)) return null;
    const asked = scopedSize && new Set(batch);
    for (const [channelId, list] of readChannelLists(reply)) {
      if (!Array.isArray(list) || (asked && !asked.has(channelId))) {
        throw invalidResponse('invalid EPG channel response');
      }
      programmes += list.length;
      if (programmes > MAX_PROGRAMMES) throw limit('provider EPG program limit exceeded');
      lists.set(channelId, list);
    }
  }
  return lists;
}
