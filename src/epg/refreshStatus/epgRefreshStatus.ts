import type { EpgLoadResult, MissingEpgSources } from '../load/epgLoadTypes';

const OUTCOMES = [
  'success',
  'unchanged',
  'partial',
  'cache-hit',
  'cache-fallback',
  'rate-limited',
  'aborted',
  'error',
  'no-source',
  'no-room',
] as const;
type Outcome = (typeof OUTCOMES)[number];

const FAILURES: readonly Outcome[] = ['partial', 'cache-fallback', 'rate-limited', 'error'];
const FIRST_RETRY_MS = 30_000;
const LONGEST_RETRY_MS = 1_800_000;
const DAY_MS = 86_400_000;

/** How the guide of a profile was last refreshed. Times are milliseconds since the epoch. */
export interface EpgRefreshStatus {
  outcome: Outcome;
  lastAttemptAt: number;
  lastSuccessfulCheckAt: number | null;
  lastContentChangedAt: number | null;
  lastPublishedAt: number | null;
  consecutiveFailures: number;
  retryAt: number | null;
  /** Only these have failed, and are asked again at that time. */
  missingSourceIds?: readonly string[];
}

/** What counts of a guide load; "aborted" and "error" are ends that the load itself does not report. */
export type EpgRefreshResult = Pick<
  EpgLoadResult,
  | 'source'
  | 'reason'
  | 'sourceFailures'
  | 'missingSourceIds'
  | 'successfulCheck'
  | 'published'
  | 'contentChanged'
  | 'retryAfterMs'
  | 'foundNoRoom'
> & { status: EpgLoadResult['status'] | 'aborted' | 'error' };

const NEVER_REFRESHED: EpgRefreshStatus = {
  outcome: 'aborted',
  lastAttemptAt: 0,
  lastSuccessfulCheckAt: null,
  lastContentChangedAt: null,
  lastPublishedAt: null,
  consecutiveFailures: 0,
  retryAt: null,
};

function isTime(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value) && value >= 0;
}

function isRefreshStatus(value: unknown): value is EpgRefreshStatus {
  if (typeof value !== 'object' || value === null) return false;
  const status = value as Record<keyof EpgRefreshStatus, unknown>;
  const times = [
    status.lastSuccessfulCheckAt,
    status.lastContentChangedAt,
    status.lastPublishedAt,
    status.retryAt,
  ];
  return (
    OUTCOMES.includes(status.outcome as Outcome) &&
    isTime(status.lastAttemptAt) &&
    isTime(status.consecutiveFailures) &&
    Number.isInteger(status.consecutiveFailures) &&
    times.every((time) => time === null || isTime(time)) &&
    (status.missingSourceIds === undefined || Array.isArray(status.missingSourceIds))
  );
}

/** Reads a stored status; one that does not hold together counts as none. */
export function parseEpgRefreshStatus(text: string | null | undefined): EpgRefreshStatus | undefined {
  if (!text) return undefined;
  try {
    const value: unknown = JSON.parse(text);
    return isRefreshStatus(value) ? value : undefined;
  } catch {
    return undefined;
  }
}

/** Doubles with each failure in a row; a server that asks for a longer wait gets it. */
export function getEpgRetryDelayMs(
  consecutiveFailures: number,
  retryAfterMs?: number,
  longestMs = LONGEST_RETRY_MS,
): number {
  const failures = Number.isFinite(consecutiveFailures) ? Math.max(1, consecutiveFailures) : 1;
  const delay = Math.min(longestMs, FIRST_RETRY_MS * 2 ** (failures - 1));
  const serverWait = Number.isFinite(retryAfterMs) ? (retryAfterMs as number) : 0;
  return Math.max(delay, Math.min(DAY_MS, serverWait));
}

/** What a load needs to know of the sources that the last one has missed, unless it asks all of them anyway. */
export function getMissingEpgSources(
  status: EpgRefreshStatus | undefined,
  nowMs: number,
): MissingEpgSources | undefined {
  if (!status?.missingSourceIds || status.retryAt === null) return undefined;
  const waitMs = status.retryAt - nowMs;
  // A clock that was ahead would put them off until the time catches up.
  return { ids: status.missingSourceIds, areDue: waitMs <= 0 || waitMs > DAY_MS };
}

function isSuccessfulCheck({ status, successfulCheck }: EpgRefreshResult): boolean {
  return successfulCheck === true || (status === 'loaded' && successfulCheck !== false);
}

function outcomeOf(result: EpgRefreshResult): Outcome {
  const { status, source, reason, sourceFailures = 0 } = result;
  if (status === 'aborted') return 'aborted';
  // No failure that is soon over: the whole guide would come again and again.
  if (result.foundNoRoom) return 'no-room';
  if (reason === 'no-source') return 'no-source';
  if (sourceFailures > 0 || reason === 'partial') return 'partial';
  if (status === 'loaded' && source === 'db-cache-hit') return 'cache-hit';
  if (status === 'loaded' && source === 'db-cache-fallback') return 'cache-fallback';
  if (reason === 'rate-limited') return 'rate-limited';
  if (status === 'error' || !isSuccessfulCheck(result)) return 'error';
  return status === 'loaded' ? 'success' : 'unchanged';
}

/** The status after an attempt that ended at `attemptAt`. A load that became stale says nothing. */
export function updateEpgRefreshStatus(
  previous: EpgRefreshStatus | null | undefined,
  result: EpgRefreshResult,
  attemptAt: number,
): EpgRefreshStatus {
  const base = previous ?? NEVER_REFRESHED;
  if (result.status === 'stale') return base;
  const outcome = outcomeOf(result);
  if (outcome === 'cache-hit') return { ...base, outcome, lastAttemptAt: attemptAt };

  const isChecked = outcome === 'success' || outcome === 'unchanged';
  const isPublished = result.published === true || (outcome === 'success' && result.published !== false);
  const isChanged = isPublished && result.contentChanged !== false;
  const hasFailed = FAILURES.includes(outcome);
  const consecutiveFailures = hasFailed ? base.consecutiveFailures + 1 : 0;
  // The guide is there but for an address that may be dead for good: all others would be loaded every half an hour.
  const longestMs = outcome === 'partial' && result.successfulCheck ? DAY_MS : undefined;
  const delayMs = getEpgRetryDelayMs(consecutiveFailures, result.retryAfterMs, longestMs);
  return {
    outcome,
    lastAttemptAt: attemptAt,
    lastSuccessfulCheckAt: isChecked ? attemptAt : base.lastSuccessfulCheckAt,
    lastContentChangedAt: isChanged ? attemptAt : base.lastContentChangedAt,
    lastPublishedAt: isPublished ? attemptAt : base.lastPublishedAt,
    consecutiveFailures,
    retryAt: hasFailed ? attemptAt + delayMs : null,
    missingSourceIds: hasFailed ? result.missingSourceIds : undefined,
  };
}
