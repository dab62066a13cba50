import { logger } from '../../core/logging/logger';
import { createShouldContinue } from '../../core/timing/createShouldContinue';
import { stopTogether, untilAborted } from '../../core/timing/stopTogether';
import { clock } from '../../native/clock';
import type { EpgLoadOptions, EpgLoadResult, LoadedEpg } from './epgLoadTypes';
import { loadIptvEpgWithinDeadline } from './loadIptvEpgWithinDeadline';

/** For a load and what follows it. */
const DEADLINE_MS = 600_000;
/** The shortest time between the starts of two loads of the same sources that nobody forced. */
export const EPG_MIN_RELOAD_INTERVAL_MS = 5_000;

function createDeadlineError(): Error {
  const error = new Error('EPG refresh exceeded its overall deadline');
  error.name = 'EpgRefreshTimeoutError';
  return error;
}

/** Loads the guide of one profile. It never fails: however the load ends, the result tells. */
export async function loadIptvEpg(options: EpgLoadOptions): Promise<EpgLoadResult> {
  const { signal } = options;
  const shouldContinue = createShouldContinue(options);
  const deadline = clock.monotonicNow() + DEADLINE_MS;
  const overdue = createDeadlineError();
  const stop = new AbortController();
  const isOverdue = () => stop.signal.reason === overdue;
  let publication: LoadedEpg | undefined;

  /** Work that is left behind ends at its next check, since the signal stays fired. */
  async function runInTime<T>(work: () => Promise<T>): Promise<T> {
    if (!shouldContinue()) stop.abort();
    const release = stopTogether(stop, signal, deadline - clock.monotonicNow(), overdue);
    try {
      stop.signal.throwIfAborted();
      return await untilAborted(stop.signal, work());
    } finally {
      release();
    }
  }

  function answerFailure(error: unknown): EpgLoadResult {
    if (!shouldContinue()) {
      const { published, contentChanged } = publication ?? {};
      return { status: 'stale', published, contentChanged };
    }
    const failureReason = isOverdue() ? 'deadline' : undefined;
    if (publication) return { ...publication, hydrationFailed: true, failureReason };
    if (!isOverdue()) logger.warn('[EPG] Refresh failed before completion', error);
    const facts = { successfulCheck: false, contentChanged: false, published: false };
    return { status: 'unchanged', reason: 'failed', failureReason, ...facts };
  }

  function withinDeadline(result: LoadedEpg, followUp: () => Promise<void>): LoadedEpg {
    return {
      ...result,
      async afterApply() {
        if (!shouldContinue()) return;
        try {
          await runInTime(followUp);
        } catch (error) {
          if (!shouldContinue()) return;
          if (!result.published) throw error;
          logger.warn('[EPG] Published guide; optional follow-up failed', error);
        }
      },
    };
  }

  try {
    const result = await runInTime(() =>
      loadIptvEpgWithinDeadline({
        ...options,
        signal: stop.signal,
        shouldContinue: createShouldContinue({ signal: stop.signal, shouldContinue }),
        onPublication: (each) => {
          publication = each;
        },
      }),
    );
    if (result.status === 'stale' && publication) return { ...result, published: true, contentChanged: true };
    const followUp = result.status === 'loaded' && result.afterApply;
    return followUp ? withinDeadline(result, followUp) : result;
  } catch (error) {
    return answerFailure(error);
  }
}
