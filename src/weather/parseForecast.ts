/*
 * Turns the untyped reply of the forecast service into the one entry that counts for a given time.
 * Entries that cannot be read or lie over three hours away are dropped before the nearest is
 * chosen.
 */
import { readIsoDate } from './readDate';
import { memberAt, serviceText } from './serviceText';
import { WeatherRequestError } from './WeatherRequestError';

export interface Forecast {
  /** Milliseconds since the epoch. */
  observedAt: number;
  temperatureC: number;
  conditionCode: string;
}

const WINDOW_MS = 3 * 3_600_000;
const SUMMARIES = ['next_1_hours', 'next_6_hours', 'next_12_hours'];

function readEntry(entry: unknown): Forecast | null {
  const data = memberAt(entry, 'data');
  const observedAt = readIsoDate(serviceText(memberAt(entry, 'time')));
  const temperatureC = memberAt(data, 'instant', 'details', 'air_temperature');
  if (observedAt === null || typeof temperatureC !== 'number') return null;
  // Written as a negation so that NaN is refused too.
  if (!(temperatureC >= -100 && temperatureC <= 70)) return null;
  // The shortest period present decides, even if its symbol is unreadable; the code is then
  // "unknown".
  const summary = SUMMARIES.map((name) => memberAt(data, name)).find((block) => block !== undefined);
  const symbol = serviceText(memberAt(summary, 'summary', 'symbol_code'));
  return { observedAt, temperatureC, conditionCode: /^[a-z_]{1,60}$/.test(symbol) ? symbol : 'unknown' };
}

/** The entry nearest to a time, the earlier one of two. Fails with "unavailable" when none is near. */
export function parseForecast(body: unknown, time: number): Forecast {
  const series = memberAt(body, 'properties', 'timeseries');
  const distance = ({ observedAt }: Forecast) => Math.abs(observedAt - time);
  // Sorting is stable, so of two equally near entries the one listed first wins.
  const [nearest] = (Array.isArray(series) ? series : [])
    .map(readEntry)
    .filter((entry) => entry !== null)
    .filter((entry) => distance(entry) <= WINDOW_MS)
    .sort((a, b) => distance(a) - distance(b));
  if (!nearest) throw new WeatherRequestError('unavailable');
  return nearest;
}
