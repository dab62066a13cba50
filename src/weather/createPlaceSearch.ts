/*
 * Turns a typed name or postcode into at most five places with label and coordinates. A search is
 * normalised and checked, then answered from memory if the same one succeeded recently. Otherwise
 * it must pass the throttle, which allows one request at a time and none before a shared moment.
 * Replies are read feature by feature, and unusable features are skipped. Failures push that
 * shared moment further ahead, so they slow down all later searches that are not remembered.
 */
import { isLatitude, isLongitude, type WeatherLocation } from '../core/settings/weatherPreferences';
import { placeKey, truncateCoordinate } from './coordinates';
import { keepLatest } from './keepLatest';
import { MINUTE_MS, requestJson, retryTimeOf, type WeatherFetch } from './requestJson';
import { memberAt, serviceText } from './serviceText';
import { isAborted, WeatherRequestError } from './WeatherRequestError';

const MOST_RESULTS = 5;
/**
 * Bounds the work on a long reply, even if few of its features are usable.
 */
const MOST_FEATURES = 20;
const MOST_REMEMBERED = 10;
const LEAST_PAUSE_MS = 1_000;

/** Languages in which the service has names. To everybody else it gives those that people use at the place. */
const KNOWN_LANGUAGES = ['en', 'de', 'fr'];

export interface PlaceSearchOptions {
  enabled: boolean;
  signal?: AbortSignal;
  /** Two letters. */
  countryCode?: string;
}

interface PlaceSearchParts {
  fetch: WeatherFetch;
  /** Origin of the service. */
  origin: string;
  now(): number;
  /** Of the person who searches: two letters. */
  language(): string;
}

function readFeature(feature: unknown): WeatherLocation | null {
  // GeoJSON puts the longitude first. Wrapping and flattening lets a value that is no array pass
  // without throwing; latitude is then undefined.
  const [longitude, latitude] = [memberAt(feature, 'geometry', 'coordinates')].flat() as unknown[];
  if (memberAt(feature, 'geometry', 'type') !== 'Point' || !isLatitude(latitude) || !isLongitude(longitude))
    return null;
  const property = (name: string) => serviceText(memberAt(feature, 'properties', name));
  const names = ['name', 'postcode', 'city', 'state', 'country'].map(property).filter(Boolean);
  const countryCode = property('countrycode').toUpperCase();
  if (!names.length) return null;
  // The set drops repeated names: Berlin, Berlin, Germany becomes "Berlin, Germany". The id and
  // the coordinates are cut to the same four decimals, so they agree.
  return {
    id: placeKey(latitude, longitude),
    label: [...new Set(names)].join(', '),
    latitude: truncateCoordinate(latitude),
    longitude: truncateCoordinate(longitude),
    ...(countryCode && { countryCode }),
  };
}

function readPlaces(body: unknown, countryCode: string): WeatherLocation[] {
  const features = memberAt(body, 'features');
  if (!Array.isArray(features)) throw new WeatherRequestError('unavailable');
  const places = new Map<string, WeatherLocation>();
  for (const feature of features.slice(0, MOST_FEATURES)) {
    const place = readFeature(feature);
    // Keyed by id, so features at the same four decimals count as one place, and the later one
    // supplies the label. With a country given, a feature without a country code is left out.
    if (place && (!countryCode || place.countryCode === countryCode)) places.set(place.id, place);
    if (places.size === MOST_RESULTS) break;
  }
  return [...places.values()];
}

/** Finds places by name or postcode, one search a second at most. */
export function createPlaceSearch({ fetch, origin, now, language }: PlaceSearchParts) {
  const remembered = new Map<string, WeatherLocation[]>();
  // Written both by the search, for the normal pause, and by ask, after a refusal.
  let notBefore = 0;
  let isBusy = false;

  async function ask(
    query: string,
    countryCode: string,
    spoken: string,
    signal?: AbortSignal,
  ): Promise<WeatherLocation[]> {
    // The country is just a hint within the query text; readPlaces does the actual filtering.
    const text = countryCode ? `${query}, ${countryCode}` : query;
    const headers = KNOWN_LANGUAGES.includes(spoken) ? { 'Accept-Language': spoken } : undefined;
    const url = `${origin}/api/?q=${encodeURIComponent(text)}&limit=${MOST_RESULTS}`;
    const reply = await requestJson(fetch, url, { signal, headers });
    if (reply.status < 200 || reply.status > 299) {
      const refusal = (reply.status === 429 ? 15 : 1) * MINUTE_MS;
      // A 429 holds for at least 15 minutes, other refusals for one, and longer if the reply asks
      // for it.
      notBefore = Math.max(now() + refusal, retryTimeOf(reply, now()));
      throw new WeatherRequestError('unavailable');
    }
    return readPlaces(reply.body, countryCode);
  }

  /** Fails with "aborted", "invalid-query", "throttled" or "unavailable". */
  return async function searchWeatherLocations(
    text: string,
    { enabled, signal, countryCode = '' }: PlaceSearchOptions,
  ): Promise<WeatherLocation[]> {
    if (!enabled) return [];
    if (signal?.aborted) throw new WeatherRequestError('aborted');
    // Collapsed before the length check and the key, so "New   York" and " new york" share one
    // remembered answer.
    const query = text.trim().replace(/\s+/g, ' ');
    const country = countryCode.trim().toUpperCase();
    if (query.length < 3 || query.length > 120 || !/^([A-Z]{2})?$/.test(country))
      throw new WeatherRequestError('invalid-query');

    const spoken = language();
    const key = [query.toLocaleLowerCase(), country, spoken].join('|');
    const known = remembered.get(key);
    // Comes before the throttle: a remembered answer costs no request, so it is given even during
    // a pause.
    if (known) return known;
    if (isBusy || notBefore > now()) throw new WeatherRequestError('throttled');
    isBusy = true;
    // Counted from the start of the request; isBusy covers those that take longer than a second.
    notBefore = now() + LEAST_PAUSE_MS;
    try {
      const places = await ask(query, country, spoken, signal);
      keepLatest(remembered, key, places, MOST_REMEMBERED);
      return places;
    } catch (error) {
      // An abort keeps the one-second pause but does not earn the minute below.
      if (isAborted(error)) throw error;
      // Taking the later time preserves a longer wait that ask has just set, such as 15 minutes
      // after a 429.
      notBefore = Math.max(notBefore, now() + MINUTE_MS);
      throw error instanceof WeatherRequestError ? error : new WeatherRequestError('unavailable');
    } finally {
      isBusy = false;
    }
  };
}
