/*
 * Sends a single request with a time limit and reduces its outcome to a status with headers, a
 * parsed body or one of two errors. Callers judge statuses outside 200 to 299 themselves, with
 * retryTimeOf to read how long the service wants to be left alone.
 */
import { clock } from '../native/clock';
import type { HttpReply, HttpRequestOptions } from '../native/httpClient';
import { readHttpDate } from './readDate';
import { WeatherRequestError } from './WeatherRequestError';
import { WEATHER_USER_AGENT } from './weatherServices';

const REQUEST_TIMEOUT_MS = 15_000;
export const MINUTE_MS = 60_000;

export type WeatherFetch = (
  url: string,
  options: Pick<HttpRequestOptions, 'headers' | 'signal'>,
) => Promise<Pick<HttpReply, 'status' | 'headers' | 'json'> & Partial<Pick<HttpReply, 'body'>>>;

export interface JsonReply {
  status: number;
  headers: HttpReply['headers'];
  /** Absent unless the status tells of success. */
  body?: unknown;
}

/** One attempt. Fails with "aborted" or "unavailable". */
export async function requestJson(
  fetch: WeatherFetch,
  url: string,
  { signal, headers }: Pick<HttpRequestOptions, 'headers' | 'signal'>,
): Promise<JsonReply> {
  if (signal?.aborted) throw new WeatherRequestError('aborted');
  const limit = new AbortController();
  const stopTimer = clock.setTimer(() => limit.abort(), REQUEST_TIMEOUT_MS);
  try {
    const reply = await fetch(url, {
      headers: { Accept: 'application/json', 'User-Agent': WEATHER_USER_AGENT, ...headers },
      signal: signal ? AbortSignal.any([signal, limit.signal]) : limit.signal,
    });
    const { status } = reply;
    // Awaited inside the try, so the time limit covers the body and broken JSON fails as
    // "unavailable".
    if (status >= 200 && status <= 299) return { status, headers: reply.headers, body: await reply.json() };
    // An unread body would keep its connection busy.
    reply.body?.cancel().catch(() => {});
    return { status, headers: reply.headers };
  } catch {
    // Only the caller's own signal makes it "aborted"; the time limit ends as "unavailable".
    throw new WeatherRequestError(signal?.aborted ? 'aborted' : 'unavailable');
  } finally {
    stopTimer();
  }
}

/** The earliest time at which the service wants to be asked again. */
export function retryTimeOf({ headers }: JsonReply, now: number): number {
  const text = headers.get('Retry-After')?.trim() ?? '';
  const wait = /^\d+$/.test(text) ? Number(text) * 1_000 : 0;
  // "30" gives now + 30,000. A missing, unreadable or past value gives now.
  return Math.max(now + wait, readHttpDate(text) ?? now);
}
