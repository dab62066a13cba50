import { clock } from '../../native/clock';
import type { Off } from '../../native/off';

/**
 * Until it is released, the controller also fires with the caller's signal and when the time is over. No time left
 * fires it at once.
 */
export function stopTogether(
  stop: AbortController,
  signal: AbortSignal | undefined,
  limitMs: number,
  overdue: Error,
): Off {
  const follow = () => stop.abort(signal?.reason);
  const end = () => stop.abort(overdue);
  if (signal?.aborted) follow();
  if (limitMs <= 0) end();
  if (stop.signal.aborted) return () => {};
  signal?.addEventListener('abort', follow, { once: true });
  const stopTimer = clock.setTimer(end, limitMs);
  return () => {
    stopTimer();
    signal?.removeEventListener('abort', follow);
  };
}

/** Fails with the signal's reason as soon as it fires. The work that is left behind may fail unheard. */
export function untilAborted<T>(signal: AbortSignal, work: Promise<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    const onAbort = () => reject(signal.reason);
    if (signal.aborted) onAbort();
    signal.addEventListener('abort', onAbort, { once: true });
    const detach = () => signal.removeEventListener('abort', onAbort);
    work.then(resolve, reject).finally(detach);
  });
}
