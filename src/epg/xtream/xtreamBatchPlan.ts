import { RATE_LIMITED_STATUS } from '../EpgHttpError';

/** Stream ids in one request. */
export const XTREAM_EPG_BATCH_SIZE = 1500;
/** Requests that run at the same time. */
export const XTREAM_EPG_BATCH_DAY_COUNT = 7;
/** Requests that are queued before they run. */
export const XTREAM_EPG_BATCH_MAX_REQUESTS = 80;

export interface XtreamEpgBatchPlan {
  shouldUseBatch: boolean;
  chunkCount: number;
  dayCount: number;
  estimatedRequestCount: number;
  maxRequestCount: number;
  skipReason?: 'no-stream-ids';
}

function positiveWhole(value: number, fallback: number): number {
  return Number.isFinite(value) && value >= 1 ? Math.floor(value) : fallback;
}

/** How many requests ask for the guide of so many streams, day by day. */
export function planXtreamEpgBatchRefresh(
  streamIdCount: number,
  chunkSize = XTREAM_EPG_BATCH_SIZE,
  dayCount = XTREAM_EPG_BATCH_DAY_COUNT,
  maxRequestCount = XTREAM_EPG_BATCH_MAX_REQUESTS,
): XtreamEpgBatchPlan {
  const days = positiveWhole(dayCount, XTREAM_EPG_BATCH_DAY_COUNT);
  const chunkCount = Math.ceil(
    positiveWhole(streamIdCount, 0) / positiveWhole(chunkSize, XTREAM_EPG_BATCH_SIZE),
  );
  return {
    shouldUseBatch: chunkCount > 0,
    chunkCount,
    dayCount: days,
    estimatedRequestCount: chunkCount * days,
    maxRequestCount: positiveWhole(maxRequestCount, XTREAM_EPG_BATCH_MAX_REQUESTS),
    ...(chunkCount === 0 && { skipReason: 'no-stream-ids' }),
  };
}

export type XtreamBatchFailureFallback = 'mark-unsupported' | 'skip-xmltv' | 'xmltv';

const FALLBACK_BY_STATUS = new Map<number, XtreamBatchFailureFallback>([
  [400, 'mark-unsupported'],
  [404, 'mark-unsupported'],
  [405, 'mark-unsupported'],
  [RATE_LIMITED_STATUS, 'skip-xmltv'],
]);

/** What a failed batch request means for the rest of the load. */
export function getXtreamBatchFailureFallback(status: unknown): XtreamBatchFailureFallback {
  return FALLBACK_BY_STATUS.get(Number(status)) ?? 'xmltv';
}
