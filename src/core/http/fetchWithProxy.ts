import { clock } from '../../native/clock';
import type { HttpReply } from '../../native/httpClient';
import { delay } from '../timing/delay';
import { fetchProviderUrl, type ProviderRequest } from './fetchProviderUrl';
import {
  FetchWithProxyAbortError,
  FetchWithProxyNetworkError,
  FetchWithProxyTimeoutError,
} from './fetchWithProxyErrors';
import { parseRetryAfterMs } from './retryAfter';

export const DEFAULT_PROVIDER_FETCH_TIMEOUT_MS = 15_000;
/** For long lists of streams and for what tells their size. */
export const MEDIUM_PROVIDER_FETCH_TIMEOUT_MS = 30_000;
/** Many servers write a long list for minutes before they send its first byte. */
export const FIRST_BYTE_TIMEOUT_MS = 180_000;
/** For guide documents. */
export const LARGE_PROVIDER_FETCH_TIMEOUT_MS = 60_000;

export const DEFAULT_PROVIDER_FETCH_RETRIES = 1;
export const DEFAULT_PROVIDER_FETCH_RETRY_DELAY_MS = 400;
export const DEFAULT_PROVIDER_FETCH_RETRY_MAX_DELAY_MS = 5_000;
export const DEFAULT_PROVIDER_FETCH_RETRY_JITTER_MS = 100;

export interface FetchWithProxyOptions extends ProviderRequest {
  /** For each attempt until its headers are there; `null` or 0 for none. */
  timeoutMs?: number | null;
  /** Attempts after the first. */
  retries?: number;
  retryDelayMs?: number;
  /** Also the longest "Retry-After" that is waited for. */
  retryMaxDelayMs?: number;
  retryJitterMs?: number;
  /** Only GET and HEAD are repeated otherwise. */
  retryNonIdempotent?: boolean;
  /** Names the request in error messages. */
  operationName?: string;
}

const isRetryableStatus = (status: number) => status === 408 || status === 429 || status >= 500;

function startTimeLimit(signal: AbortSignal | undefined, timeoutMs: number | null) {
  if (!timeoutMs || !Number.isFinite(timeoutMs) || timeoutMs < 0) {
    return { signal, disarm: () => {}, hasFired: () => false };
  }
  const limit = new AbortController();
  const disarm = clock.setTimer(
    () => limit.abort(new DOMException('Request timed out', 'TimeoutError')),
    timeoutMs,
  );
  return {
    signal: signal ? AbortSignal.any([signal, limit.signal]) : limit.signal,
    disarm,
    hasFired: () => limit.signal.aborted,
  };
}

/**
 * Asks a provider's server, again after a failure that may pass. Every status resolves; only time-outs, aborts and
 * transport failures throw, each as its own class of error with a translated message.
 */
export async function fetchWithProxy(url: string, options: FetchWithProxyOptions = {}): Promise<HttpReply> {
  const {
    timeoutMs = DEFAULT_PROVIDER_FETCH_TIMEOUT_MS,
    retries = DEFAULT_PROVIDER_FETCH_RETRIES,
    retryDelayMs = DEFAULT_PROVIDER_FETCH_RETRY_DELAY_MS,
    retryMaxDelayMs = DEFAULT_PROVIDER_FETCH_RETRY_MAX_DELAY_MS,
    retryJitterMs = DEFAULT_PROVIDER_FETCH_RETRY_JITTER_MS,
    retryNonIdempotent = false,
    operationName,
    signal,
    ...request
  } = options;
  const mayRepeat = retryNonIdempotent || ['GET', 'HEAD'].includes(request.method ?? 'GET');
  const lastAttempt = mayRepeat ? Math.floor(retries) : 0;

  const backOffMs = (attempt: number) =>
    Math.min(retryMaxDelayMs, retryDelayMs * 2 ** attempt) +
    Math.floor(Math.random() * Math.max(0, retryJitterMs));

  const failure = (error: unknown, timedOut: boolean) => {
    if (timedOut) return new FetchWithProxyTimeoutError(timeoutMs ?? 0, operationName, error);
    const isAbort = error instanceof Error && ['AbortError', 'TimeoutError'].includes(error.name);
    return isAbort
      ? new FetchWithProxyAbortError(operationName, error)
      : new FetchWithProxyNetworkError(operationName, error);
  };

  if (signal?.aborted) throw new FetchWithProxyAbortError(operationName, signal.reason);
  for (let attempt = 0; ; attempt += 1) {
    const limit = startTimeLimit(signal, timeoutMs);
    let waitMs: number;
    try {
      const reply = await fetchProviderUrl(url, { ...request, signal: limit.signal });
      if (attempt >= lastAttempt || !isRetryableStatus(reply.status)) return reply;
      const retryAfterMs = parseRetryAfterMs(reply.headers.get('Retry-After'));
      if (retryAfterMs !== null && retryAfterMs > retryMaxDelayMs) return reply;
      waitMs = retryAfterMs ?? backOffMs(attempt);
      // An unread body would keep its connection busy during the wait.
      reply.body?.cancel().catch(() => {});
    } catch (error) {
      if (signal?.aborted) throw new FetchWithProxyAbortError(operationName, error);
      if (attempt >= lastAttempt) throw failure(error, limit.hasFired());
      waitMs = backOffMs(attempt);
    } finally {
      limit.disarm();
    }
    await delay(waitMs, signal).catch((reason) => {
      throw new FetchWithProxyAbortError(operationName, reason);
    });
  }
}
