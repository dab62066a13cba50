/*
 * Answers with the weather of a place, asking the service when the cached entry is due and using
 * the cache otherwise. A call checks its input, loads the cache, drops an entry with an impossible
 * time and then returns the held forecast, joins a running request or starts one. Replies and
 * failures alike are written back to the cache, so the next call knows how long to wait. A failed
 * request yields the last forecast marked with its age, or null, while aborts are passed on.
 */
import { isLatitude, isLongitude } from '../core/settings/weatherPreferences';
import { TimesAhead } from '../core/timing/TimesAhead';
import { coordinateText, placeKey } from './coordinates';
import {
  type ForecastCache,
  isPastHttpDate,
  type WeatherCacheEntry,
  type WeatherSnapshot,
} from './ForecastCache';
import { parseForecast } from './parseForecast';
import { readHttpDate } from './readDate';
import { type JsonReply, MINUTE_MS, requestJson, retryTimeOf, type WeatherFetch } from './requestJson';
import { isAborted, WeatherRequestError } from './WeatherRequestError';
import { WEATHER_ATTRIBUTION } from './weatherServices';

/**
 * Used when the reply has no readable Expires date.
 */
const DEFAULT_LIFETIME_MS = 30 * MINUTE_MS;
const LEAST_LIFETIME_MS = MINUTE_MS;
const MOST_JITTER_MS = 5 * MINUTE_MS;
/**
 * The delay doubles with each failure: 2, 4, 8 minutes and so on. From the sixth on, 2 ** 6 = 64
 * is cut to 60; the cap on the count keeps the stored number small.
 */
const MOST_FAILURES = 8;
const MOST_BACK_OFF_MINUTES = 60;

/** How long a refusal holds at the least: going on after these would get the app blocked. */
const REFUSAL_MINUTES = new Map([
  [403, 60],
  [429, 15],
]);

export interface Coordinates {
  latitude: number;
  longitude: number;
}

export interface ForecastOptions {
  enabled: boolean;
  signal?: AbortSignal;
}

interface ForecastParts {
  cache: ForecastCache;
  fetch: WeatherFetch;
  /** Origin of the service. */
  origin: string;
  now(): number;
  random(): number;
}

/** The weather of a place: from the service when it is due, else from the cache. */
export function createForecastService({ cache, fetch, origin, now, random }: ForecastParts) {
  // Requests under way by place key, so that callers for the same place share one. The signal is
  // kept to tell whether a request has been aborted.
  const running = new Map<string, { snapshot: Promise<WeatherSnapshot | null>; signal?: AbortSignal }>();
  const timesAhead = new TimesAhead();

  // Devices that all came on at the same time must not ask at the same time.
  const jitter = () => Math.floor(Math.min(1, Math.max(0, random())) * MOST_JITTER_MS);

  // Works on a copy, leaving the cached snapshot untouched. Staleness is judged at the moment of
  // handing out, and refreshAfter is moved back to retryAt, so a caller that waits for it does not
  // come during a back-off.
  function held({ snapshot, retryAt }: WeatherCacheEntry): WeatherSnapshot | null {
    if (!snapshot) return null;
    const { refreshAfter, expiresAt } = snapshot;
    return { ...snapshot, refreshAfter: Math.max(refreshAfter, retryAt), stale: now() >= expiresAt };
  }

  function readReply(reply: JsonReply, { snapshot, lastModified }: WeatherCacheEntry): WeatherCacheEntry {
    const time = now();
    // A 304 says that the forecast is unchanged, so the held one is kept and gets new times.
    const forecast = reply.status === 304 && snapshot ? snapshot : parseForecast(reply.body, time);
    const expires = readHttpDate(reply.headers.get('Expires'));
    // An Expires date already past still gives one minute, so an old date or a fast clock cannot
    // cause a request on each call.
    const expiresAt =
      expires === null ? time + DEFAULT_LIFETIME_MS : Math.max(time + LEAST_LIFETIME_MS, expires);
    const modified = reply.headers.get('Last-Modified');
    return {
      askedAt: time,
      snapshot: {
        observedAt: forecast.observedAt,
        temperatureC: forecast.temperatureC,
        conditionCode: forecast.conditionCode,
        attribution: WEATHER_ATTRIBUTION,
        expiresAt,
        refreshAfter: expiresAt + jitter(),
        stale: false,
        deprecated: reply.status === 203 || snapshot?.deprecated === true,
      },
      // A date ahead of the clock would hide every change until then.
      lastModified: isPastHttpDate(modified, time) ? modified : lastModified,
      retryAt: 0,
      failures: 0,
    };
  }

  async function ask(place: string, coordinates: Coordinates, signal?: AbortSignal) {
    const entry = cache.get(place);
    const { lastModified } = entry;
    const query = `lat=${coordinateText(coordinates.latitude)}&lon=${coordinateText(coordinates.longitude)}`;
    // Stays 0 when no reply came, for instance without a network; then the back-off alone decides.
    let notBefore = 0;
    try {
      const reply = await requestJson(fetch, `${origin}/weatherapi/locationforecast/2.0/compact?${query}`, {
        signal,
        headers: lastModified ? { 'If-Modified-Since': lastModified } : {},
      });
      if (![200, 203, 304].includes(reply.status)) {
        const refusal = (REFUSAL_MINUTES.get(reply.status) ?? 1) * MINUTE_MS;
        // A 429 without a later retry time holds for 15 minutes, even though the first back-off
        // would be 2 minutes plus jitter.
        notBefore = Math.max(retryTimeOf(reply, now()), now() + refusal);
        throw new WeatherRequestError('unavailable');
      }
      const renewed = readReply(reply, entry);
      cache.put(place, renewed);
      return renewed.snapshot ?? null;
    } catch (error) {
      // An abort says nothing about the service, so it neither counts as a failure nor touches the
      // cache.
      if (isAborted(error)) throw error;
      const failures = Math.min(MOST_FAILURES, entry.failures + 1);
      const backOff = Math.min(MOST_BACK_OFF_MINUTES, 2 ** failures) * MINUTE_MS;
      const retryAt = Math.max(notBefore, now() + backOff + jitter());
      // Spreading the old entry keeps its snapshot and lastModified, so the last forecast outlives
      // the failure.
      const failed = { ...entry, askedAt: now(), failures, retryAt };
      cache.put(place, failed);
      return held(failed);
    }
  }

  /** Fails with "aborted" or "invalid-location" only: a failed request gives the last forecast, or none. */
  return async function fetchCurrentWeather(
    coordinates: Coordinates,
    { enabled, signal }: ForecastOptions,
  ): Promise<WeatherSnapshot | null> {
    if (!enabled) return null;
    if (signal?.aborted) throw new WeatherRequestError('aborted');
    const { latitude, longitude } = coordinates;
    if (!isLatitude(latitude) || !isLongitude(longitude)) throw new WeatherRequestError('invalid-location');
    await cache.load();
    // Checked again because the caller may have given up while the cache was loading.
    if (signal?.aborted) throw new WeatherRequestError('aborted');

    const place = placeKey(latitude, longitude);
    // An entry asked at a time the clock cannot account for would block requests for too long.
    // Forgetting it makes the next line read an empty entry, which is due at once.
    if (timesAhead.isWrong(cache.get(place).askedAt, now())) cache.forget(place);
    const entry = cache.get(place);
    if (Math.max(entry.retryAt, entry.snapshot?.refreshAfter ?? 0) > now()) return held(entry);
    // There is no await between this lookup and running.set, so two callers cannot both start a
    // request. One whose signal has aborted is not joined, as it would fail for the newcomer too.
    const shared = running.get(place);
    if (shared && !shared.signal?.aborted) return shared.snapshot;
    const request = { snapshot: ask(place, coordinates, signal), signal };
    running.set(place, request);
    try {
      return await request.snapshot;
    } finally {
      // After an abort a newer request may have taken the place.
      if (running.get(place) === request) running.delete(place);
    }
  };
}
