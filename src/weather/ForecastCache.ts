import { createAsyncMutationQueue } from '../core/timing/createAsyncMutationQueue';
import { isPlaceKey } from './coordinates';
import { keepLatest } from './keepLatest';
import type { Forecast } from './parseForecast';
import { readHttpDate } from './readDate';
import { memberAt } from './serviceText';
import { WEATHER_ATTRIBUTION, WEATHER_CACHE_KEY } from './weatherServices';

/** Times are milliseconds since the epoch. */
export interface WeatherSnapshot extends Forecast {
  expiresAt: number;
  /** The service is not asked again before this. */
  refreshAfter: number;
  attribution: string;
  /** Handed out after it had expired. */
  stale: boolean;
  /** The service will end this kind of forecast. */
  deprecated: boolean;
}

export interface WeatherCacheEntry {
  /** When the service was last asked; 0 for never. */
  askedAt: number;
  snapshot?: WeatherSnapshot;
  /** Sent back, so that an unchanged forecast need not be sent again. */
  lastModified?: string;
  /** No request before this; 0 for none. */
  retryAt: number;
  /** Failed attempts since the last success, 8 at most. */
  failures: number;
}

export interface WeatherStorage {
  getItem(key: string): Promise<string | null>;
  setItem(key: string, text: string): Promise<void>;
}

const MOST_PLACES = 4;

const finite = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

function readSnapshot(stored: unknown): WeatherSnapshot | undefined {
  const number = (name: string) => finite(memberAt(stored, name));
  const temperatureC = number('temperatureC');
  const observedAt = number('observedAt');
  const expiresAt = number('expiresAt');
  const refreshAfter = number('refreshAfter');
  const conditionCode = memberAt(stored, 'conditionCode');
  if (temperatureC === null || observedAt === null || expiresAt === null || refreshAfter === null)
    return undefined;
  if (typeof conditionCode !== 'string') return undefined;
  return {
    temperatureC,
    conditionCode: conditionCode.slice(0, 60),
    observedAt,
    expiresAt,
    refreshAfter,
    attribution: WEATHER_ATTRIBUTION,
    stale: false,
    deprecated: memberAt(stored, 'deprecated') === true,
  };
}

function readEntry(stored: unknown, now: number): WeatherCacheEntry {
  const lastModified = memberAt(stored, 'lastModified');
  return {
    // Entries of earlier versions lack it. Counted as wrong, they cost one request.
    askedAt: finite(memberAt(stored, 'askedAt')) ?? Number.POSITIVE_INFINITY,
    snapshot: readSnapshot(memberAt(stored, 'snapshot')),
    lastModified: isPastHttpDate(lastModified, now) ? lastModified : undefined,
    retryAt: finite(memberAt(stored, 'retryAt')) ?? 0,
    failures: finite(memberAt(stored, 'failures')) ?? 0,
  };
}

export function isPastHttpDate(text: unknown, now: number): text is string {
  const time = readHttpDate(text);
  return time !== null && time <= now;
}

/** The last forecasts by place, the newest attempt last. They survive restarts as far as the storage works. */
export class ForecastCache {
  readonly #entries = new Map<string, WeatherCacheEntry>();
  readonly #queueWrite = createAsyncMutationQueue();
  #loading?: Promise<void>;
  readonly #storage;
  readonly #now;

  constructor(storage: WeatherStorage | undefined, now: () => number) {
    this.#storage = storage;
    this.#now = now;
  }

  /** Reads what is stored, once. */
  load(): Promise<void> {
    this.#loading ??= this.#read().catch(() => {});
    return this.#loading;
  }

  get(place: string): WeatherCacheEntry {
    return this.#entries.get(place) ?? { askedAt: 0, retryAt: 0, failures: 0 };
  }

  forget(place: string): void {
    this.#entries.delete(place);
  }

  put(place: string, entry: WeatherCacheEntry): void {
    this.#keep(place, entry);
    const text = JSON.stringify([...this.#entries]);
    this.#queueWrite(() => this.#storage?.setItem(WEATHER_CACHE_KEY, text)).catch(() => {});
  }

  #keep(place: string, entry: WeatherCacheEntry): void {
    keepLatest(this.#entries, place, entry, MOST_PLACES);
  }

  async #read(): Promise<void> {
    const stored: unknown = JSON.parse((await this.#storage?.getItem(WEATHER_CACHE_KEY)) ?? '[]');
    if (!Array.isArray(stored)) return;
    for (const pair of stored.slice(-MOST_PLACES)) {
      const [place, entry] = Array.isArray(pair) ? pair : [];
      if (isPlaceKey(place)) this.#keep(place, readEntry(entry, this.#now()));
    }
  }
}
