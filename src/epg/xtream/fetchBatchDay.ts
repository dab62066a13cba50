import { fetchWithProxy, MEDIUM_PROVIDER_FETCH_TIMEOUT_MS } from '../../core/http/fetchWithProxy';
import { stopTogether, untilAborted } from '../../core/timing/stopTogether';
import { getXtreamUserInfo } from '../../providers/xtream/userInfo';
import { EpgHttpError } from '../EpgHttpError';
import { noCacheHeaders } from '../noCacheHeaders';

const NOT_OFFERED = 404;

export interface BatchDayOptions {
  forceUpdate?: boolean;
  signal?: AbortSignal;
  throwIfStopped(): void;
  /** Running requests by kind and address; one without a signal of its own joins them. */
  batchInflightRequests: Map<string, Promise<unknown>>;
}

async function requestBatchDay(url: string, { forceUpdate, signal, throwIfStopped }: BatchDayOptions) {
  const stop = new AbortController();
  // One limit for the request, its repetition and its body.
  const release = stopTogether(
    stop,
    signal,
    MEDIUM_PROVIDER_FETCH_TIMEOUT_MS,
    new Error('Xtream EPG request timed out'),
  );
  try {
    const reply = await fetchWithProxy(url, {
      signal: stop.signal,
      turn: 'later',
      timeoutMs: 0,
      operationName: 'xtream-epg-batch',
      headers: noCacheHeaders(forceUpdate),
    });
    if (!reply.ok) throw EpgHttpError.of(reply, `Batch EPG request failed with status ${reply.status}`);
    throwIfStopped();
    const text = await untilAborted(stop.signal, reply.text());
    throwIfStopped();
    // Most servers know no such question, and answer it like the sign-in, or with nothing.
    const guide: unknown = text && JSON.parse(text);
    if (!text || getXtreamUserInfo(guide)) throw new EpgHttpError('The server has no batch EPG', NOT_OFFERED);
    return guide;
  } finally {
    release();
  }
}

/** The guide of up to 1500 streams for one day, as the server sends it. */
export async function fetchBatchDay(url: string, options: BatchDayOptions): Promise<unknown> {
  const { batchInflightRequests: inflight, forceUpdate, signal } = options;
  options.throwIfStopped();
  const key = `${forceUpdate ? 'force' : 'normal'}:${url}`;
  const running = signal ? undefined : inflight.get(key);
  if (running) return running;
  const request = requestBatchDay(url, options).finally(() => {
    if (inflight.get(key) === request) inflight.delete(key);
  });
  inflight.set(key, request);
  return request;
}
