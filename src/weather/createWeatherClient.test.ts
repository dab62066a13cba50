/*
 * Checks the weather client from the outside, through its two functions. Two tests run it against
 * a local provider server and look at the requests that arrive there; the rules for waiting,
 * caching and searching are checked with standIn, which replaces clock, chance, storage and
 * network with one mutable device object. A test fills device.answers, calls the client, moves
 * device.time and reads device.asked to see what was really sent. Answers are used up in order, so
 * a surplus request shows as a wrong answer or a failure.
 */
import { expect, test, vi } from 'vitest';
import { startProviderServer } from '../../tests/provider/startProviderServer';
import { clock } from '../native/clock';
import { createWeatherClient } from './createWeatherClient';
import type { WeatherFetch } from './requestJson';
import { WEATHER_CACHE_KEY, WEATHER_USER_AGENT, weatherUserAgent } from './weatherServices';

const NOON = Date.parse('2026-03-01T12:00:00Z');
const MINUTE = 60_000;
const BERLIN = { latitude: 52.52009, longitude: 13.40499 };
/**
 * HTTP headers carry whole seconds only. The times passed in have no milliseconds, so nothing is
 * lost on the way.
 */
const httpDate = (time: number) => new Date(time).toUTCString();

interface Answer {
  status?: number;
  headers?: Record<string, string>;
  body?: unknown;
}

/**
 * Minutes count from noon, negative ones lie before it. The temperature is untyped so that a test
 * can pass one the parser refuses.
 */
const entry = (minutes: number, temperature: unknown, symbol = 'rain') => ({
  time: new Date(NOON + minutes * MINUTE).toISOString(),
  data: {
    instant: { details: { air_temperature: temperature } },
    next_1_hours: { summary: { symbol_code: symbol } },
  },
});
const series = (...timeseries: unknown[]) => ({ body: { properties: { timeseries } } });

/** A client at a time of its own, whose services give the answers in turn. */
function standIn(stored: string | null = null) {
  // The closures below read this object at each call, so a test can change the time or add answers
  // after the client exists.
  const device = { time: NOON, stored, asked: [] as string[], answers: [] as (Answer | Error | 'silence')[] };
  const fetch: WeatherFetch = async (url, { headers, signal }) => {
    const since = headers?.['If-Modified-Since'];
    // Keeps the query alone, and marks a conditional request by the date it carries.
    device.asked.push(url.replace(/^.*\?/, '') + (since ? ` since ${since}` : ''));
    const answer = device.answers.shift() ?? new Error('no answer left');
    // Settles only through an abort, which lets a test hold a request open for as long as it
    // needs.
    if (answer === 'silence')
      return new Promise((_, fail) => signal?.addEventListener('abort', () => fail(signal.reason)));
    if (answer instanceof Error) throw answer;
    const given = new Headers(answer.headers);
    return { status: answer.status ?? 200, headers: given, json: async () => answer.body };
  };
  const client = createWeatherClient({
    fetch,
    now: () => device.time,
    // A fixed draw makes the waits that depend on chance come out the same on each run.
    random: () => 0.5,
    storage: {
      getItem: async () => device.stored,
      setItem: async (key, text) => {
        expect(key).toBe(WEATHER_CACHE_KEY);
        device.stored = text;
      },
    },
  });
  const weather = (place = BERLIN, signal?: AbortSignal) =>
    client.fetchCurrentWeather(place, { enabled: true, signal });
  // Gives labels on success and the error's message on failure, so that both can be compared as
  // plain values.
  const search = (text: string, countryCode?: string) =>
    client.searchWeatherLocations(text, { enabled: true, countryCode }).then(
      (places) => places.map(({ label }) => label),
      (error) => error.message,
    );
  return { device, weather, search };
}

test('asks the services by name and place, as the stand-ins for them understand it', async () => {
  const server = await startProviderServer();
  const { fetchCurrentWeather, searchWeatherLocations } = createWeatherClient({
    services: { forecast: server.origin, places: server.origin },
  });
  const [place] = await searchWeatherLocations('  ham ', { enabled: true });
  expect(place).toEqual({
    id: '53.5511,9.9937',
    label: 'Hamburg, Germany',
    latitude: 53.5511,
    longitude: 9.9937,
    countryCode: 'DE',
  });
  const weather = await fetchCurrentWeather(place ?? BERLIN, { enabled: true });
  expect(Math.abs(Date.now() - (weather?.observedAt ?? 0))).toBeLessThan(3_600_000);
  expect(server.requests.map(({ path, headers }) => [path, headers['user-agent']])).toEqual([
    ['/api/?q=ham&limit=5', WEATHER_USER_AGENT],
    ['/weatherapi/locationforecast/2.0/compact?lat=53.5511&lon=9.9937', WEATHER_USER_AGENT],
  ]);
  await server.close();
});

test('names places as the person reads them, in the languages that the service knows', async () => {
  const server = await startProviderServer();
  // One client takes one search a second, so each language gets a client of its own.
  const nameIn = async (language: string) => {
    const services = { forecast: server.origin, places: server.origin };
    const { searchWeatherLocations } = createWeatherClient({ services, language: () => language });
    return (await searchWeatherLocations('athens', { enabled: true }))[0]?.label;
  };
  expect([await nameIn('en'), await nameIn('el')]).toEqual([
    'Athens, Attica, Greece',
    'Αθήνα, Αττική, Ελλάς',
  ]);
  // For "el" no language header is sent at all, and the service answers with the local names.
  expect(server.requests.map(({ headers }) => headers['accept-language'])).toEqual(['en', undefined]);
  await server.close();
});

test('the services are told whom to turn to, and no website that does not exist', () => {
  expect(weatherUserAgent('https://tv.example')).toBe('RedizevOdeziz/1.0 (+https://tv.example)');
  expect(weatherUserAgent(null)).toBe('RedizevOdeziz/1.0 (private installation, no website)');
});

test('keeps a forecast as long as the service says, and the old one while nothing has changed', async () => {
  const { device, weather } = standIn();
  const headers = { Expires: httpDate(NOON + 30 * MINUTE), 'Last-Modified': httpDate(NOON - MINUTE) };
  // At noon the 71 degrees are out of range and dropped. The entries 30 minutes before and after
  // are then equally near, and the one listed first wins, which gives 5.
  device.answers = [
    { ...series(entry(-90, 4), entry(-30, 5), entry(30, 6), entry(0, 71)), headers },
    { status: 304 },
  ];
  const first = await weather();
  expect(first).toMatchObject({
    temperatureC: 5,
    conditionCode: 'rain',
    observedAt: NOON - 30 * MINUTE,
    expiresAt: NOON + 30 * MINUTE,
    refreshAfter: NOON + 32.5 * MINUTE,
    stale: false,
  });

  // The forecast expired at 30 minutes, but refreshAfter is 32.5. In between it is shown as stale
  // and nothing is sent.
  device.time = NOON + 31 * MINUTE;
  expect(await weather()).toEqual({ ...first, stale: true });
  expect(device.asked).toEqual(['lat=52.5200&lon=13.4049']);

  // Past 32.5 minutes the client asks again, with the date of the last change. The 304 names no
  // expiry, so the old forecast holds for another 30 minutes: 33 + 30 = 63.
  device.time = NOON + 33 * MINUTE;
  expect(await weather()).toMatchObject({ temperatureC: 5, expiresAt: NOON + 63 * MINUTE, stale: false });
  expect(device.asked[1]).toBe(`lat=52.5200&lon=13.4049 since ${headers['Last-Modified']}`);

  // A restart asks nothing either.
  const restarted = standIn(device.stored);
  restarted.device.time = device.time;
  expect(await restarted.weather()).toMatchObject({ temperatureC: 5, stale: false });
  expect(restarted.device.asked).toEqual([]);
});

// The number is the rest in minutes. Retry-After can lengthen the usual rest but not shorten it:
// after a 429, 30 seconds still mean 15 minutes, while 3600 seconds mean 60. The entry at -181
// lies one minute outside the window of three hours.
test.each<[string, Answer | Error, number]>([
  ['no connection', new Error('offline'), 4.5],
  ['a reply without a forecast', { body: {} }, 4.5],
  ['only entries from long ago', series(entry(-181, 5)), 4.5],
  ['a fault of the server', { status: 500 }, 4.5],
  ['a refusal', { status: 403 }, 60],
  ['too many requests', { status: 429, headers: { 'Retry-After': '30' } }, 15],
  ['a longer wait that it asks for', { status: 429, headers: { 'Retry-After': '3600' } }, 60],
  ['a time that it names', { status: 503, headers: { 'Retry-After': httpDate(NOON + 20 * MINUTE) } }, 20],
])('after %s it gives the service a rest', async (_, answer, minutes) => {
  const { device, weather } = standIn();
  device.answers = [answer, series(entry(0, 8))];
  expect(await weather()).toBeNull();
  // One millisecond before the rest ends there is still no second request; the next millisecond
  // allows it.
  device.time = NOON + minutes * MINUTE - 1;
  expect(await weather()).toBeNull();
  expect(device.asked).toHaveLength(1);
  device.time += 1;
  expect(await weather()).toMatchObject({ temperatureC: 8 });
});

test('waits longer with every failure, and shows what it has meanwhile', async () => {
  const { device, weather } = standIn();
  device.answers = [series(entry(0, 8))];
  await weather();
  // Late enough for the first forecast to be due again. No answers are left, so each further
  // request fails.
  device.time += 40 * MINUTE;
  const waits: number[] = [];
  for (let attempt = 0; attempt < 7; attempt += 1) {
    const shown = await weather();
    expect(shown).toMatchObject({ temperatureC: 8, stale: true });
    waits.push(((shown?.refreshAfter ?? 0) - device.time) / MINUTE);
    device.time = shown?.refreshAfter ?? 0;
  }
  // Without the constant 2.5 these are 2, 4, 8, 16 and 32 minutes, then 60 as the upper limit. The
  // seventh attempt comes 177 minutes after noon, and the forecast for noon is still shown.
  expect(waits).toEqual([4.5, 6.5, 10.5, 18.5, 34.5, 62.5, 62.5]);
});

test('a forecast that was asked for while the clock was ahead keeps no other one away', async () => {
  const ahead = standIn();
  ahead.device.time = NOON + 170 * MINUTE;
  ahead.device.answers = [series(entry(0, 8))];
  expect(await ahead.weather()).toMatchObject({ temperatureC: 8 });

  const { device, weather } = standIn(ahead.device.stored);
  device.answers = [new Error('offline'), series(entry(0, 9))];
  // The wall clock stays at noon while only the monotonic one moves. Those 15 minutes are enough
  // for the stored forecast to be given up.
  const passed = vi.spyOn(clock, 'monotonicNow').mockReturnValue(0);
  expect(await weather()).toMatchObject({ temperatureC: 8 });
  passed.mockReturnValue(15 * MINUTE);
  expect(await weather()).toBeNull();
  // Longer than the 4.5 minutes of rest after the failed request, so the second answer is fetched.
  device.time += 5 * MINUTE;
  expect(await weather()).toMatchObject({ temperatureC: 9 });
  // The spy sits on the shared clock object and would otherwise stay frozen for the tests that
  // follow.
  passed.mockRestore();
});

test('callers of one place share a request; an abort ends it for all and leaves no trace', async () => {
  const { device, weather } = standIn();
  device.answers = [series(entry(0, 8)), 'silence', series(entry(0, 9))];
  const [a, b] = await Promise.all([weather(), weather()]);
  expect([a?.temperatureC, b, device.asked.length]).toEqual([8, a, 1]);

  // Coordinates are cut to four decimals, not rounded: -33.86789 becomes -33.8678, and -0.00005
  // becomes 0.0000 without a minus sign.
  const place = { latitude: -33.86789, longitude: -0.00005 };
  const first = new AbortController();
  const asked = [weather(place, first.signal), weather(place)];
  // Collected before the abort, so that neither rejection goes unhandled.
  const outcomes = Promise.allSettled(asked);
  await expect.poll(() => device.asked.length).toBe(2);
  first.abort();
  // Called right after the abort: it must start a request of its own instead of joining the ended
  // one, and an abort must not count as a failure that demands a rest.
  expect(await weather(place)).toMatchObject({ temperatureC: 9 });
  expect((await outcomes).map((outcome) => 'reason' in outcome && outcome.reason.code)).toEqual([
    'aborted',
    'aborted',
  ]);
  expect(device.asked.slice(1)).toEqual(Array(2).fill('lat=-33.8678&lon=0.0000'));
  // Cut to four decimals this would read 90, so the range has to be checked on the value as given.
  await expect(weather({ latitude: 90.00001, longitude: 0 })).rejects.toThrow('invalid-location');
});

test('searches once a second, remembers what it found, and names a place without repeating itself', async () => {
  const { device, search } = standIn();
  const feature = (properties: object, coordinates: unknown = [13.4, 52.5], type = 'Point') => ({
    geometry: { type, coordinates },
    properties,
  });
  const berlin = { name: 'Berlin', postcode: '10115', city: 'Berlin', state: 'Berlin', country: 'Germany' };
  // The feature without a name and the one that is no point are left out. In the label "Berlin"
  // appears once, though name, city and state all hold it.
  device.answers = [
    { body: { features: [feature(berlin), feature({}), feature({ name: 'A line' }, [1, 2], 'LineString')] } },
    { status: 429 },
  ];
  expect(await search('  Berlin   Mitte ')).toEqual(['Berlin, 10115, Germany']);
  expect(device.asked).toEqual(['q=Berlin%20Mitte&limit=5']);
  // No time has passed since the first search, so a new text is refused, while a remembered one is
  // answered whatever its case.
  expect(await search('Bonn')).toBe('throttled');
  expect(await search('berlin mitte')).toEqual(['Berlin, 10115, Germany']);
  expect([await search('ab '), await search('Bonn', 'DEU')]).toEqual(['invalid-query', 'invalid-query']);

  device.time += 1_000;
  expect(await search('Bonn', 'de')).toBe('unavailable');
  // The second request overall, which proves that the throttled and the invalid searches sent
  // nothing.
  expect(device.asked[1]).toBe('q=Bonn%2C%20DE&limit=5');
  // The 429 closes the search for 15 minutes, and this is the last millisecond of them.
  device.time += 15 * MINUTE - 1;
  expect(await search('Bonn')).toBe('throttled');
});
