import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { LibraryChannel } from '../libraryTypes';
import {
  getCatchupDays,
  getCatchupWindowMs,
  hasCatchupSupport,
  isProgramCatchupAvailable,
} from './catchupSupport';
import { type CatchupOptions, generateCatchupUrl } from './generateCatchupUrl';

const NOW = new Date(2025, 2, 4, 12).getTime();
const HOUR = 3_600_000;

beforeEach(() => void vi.useFakeTimers({ now: NOW }));
afterEach(() => void vi.useRealTimers());

test.each([
  [{ tvArchive: 1 }, 7],
  [{ tvArchive: '1', catchupDays: '3' }, 3],
  [{ tvArchive: 0, catchupDays: 0, tvArchiveDuration: 5 }, 5],
  [{ catchupDays: 1.5 }, 1.5],
  [{ tvArchive: '0', catchupDays: 'none' }, 0],
])('the archive of %j reaches back %d days', (channel, days) => {
  expect([getCatchupDays(channel), hasCatchupSupport(channel)]).toEqual([days, days > 0]);
  expect(getCatchupWindowMs(channel)).toBe(days * 24 * HOUR);
});

test('only programmes that ended and began inside the archive can be played', () => {
  const available = (start: number, end: number) =>
    isProgramCatchupAvailable({ catchupDays: 1 }, new Date(NOW + start * HOUR), NOW + end * HOUR);
  expect([available(-24, 0), available(-25, -24), available(-1, 1)]).toEqual([true, false, false]);
});

const start = new Date(2025, 2, 3, 20, 15);
const end = new Date(2025, 2, 3, 21, 50);
const [from, to, now] = [start, end, NOW].map((time) => Number(time) / 1000);

function urlOf(channel: Partial<LibraryChannel>, options?: CatchupOptions): string | null {
  const archived = { url: 'http://h/1', catchupDays: 3, ...channel };
  return generateCatchupUrl(archived, start, end, ' http://xc:80// ', 'a b', 'p/w', options);
}

test('Xtream archives are addressed by start and length', () => {
  expect(urlOf({ streamId: 12 })).toBe('http://xc:80/timeshift/a%20b/p%2Fw/95/2025-03-03:20-15/12.ts');
  expect(urlOf({})).toBeNull();
  expect(urlOf({ streamId: 12, catchupDays: 0 })).toBeNull();
});

test.each([
  ['Asia/Kolkata', '2025-07-04:02-15'],
  ['America/New_York', '2025-07-03:16-45'],
  [330, '2025-07-04:02-15'],
  [-240, '2025-07-03:16-45'],
])('a server in the time zone %s is asked in its own time', (catchupTimeZone, expected) => {
  vi.setSystemTime(Date.UTC(2025, 6, 5));
  const summerEvening = Date.UTC(2025, 6, 3, 20, 45);
  const channel = { streamId: 12, tvArchive: 1, catchupTimeZone };
  const address = generateCatchupUrl(channel, summerEvening, summerEvening + HOUR, 'http://xc', 'a', 'b');
  expect(address).toBe(`http://xc/timeshift/a/b/60/${expected}/12.ts`);
});

test('playlists of today name the whole address, and how long ago the programme began', () => {
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the placeholders of playlists look like this.
  const source = 'http://h/archive/${start}?offset=-${offset}';
  const address = `http://h/archive/${from}?offset=-${Number(now) - Number(from)}`;
  expect(urlOf({}, { type: 'default', source })).toBe(address);
  expect(urlOf({ streamId: 12 }, { type: 'default', source })).toContain('/timeshift/');
  expect(urlOf({}, { type: 'default', source: '?offset=1' })).toBeNull();
});

test.each([
  ['flussonic', 'http://h/1', `http://h/1?utc=${from}&lutc=${now}`],
  ['archive', 'http://h/1', `http://h/1?archive=${from}&archive_end=${to}`],
  ['timeshift', 'http://h/1?token=abc', `http://h/1?token=abc&timeshift=${from}&timenow=${now}`],
  ['append', 'http://h/1?token=abc', `http://h/1?token=abc&s=${from}&e=${to}&d=95&n=${now}&s=${from}`],
  ['append', 'http://h/{one}', `http://h/{one}?s=${from}&e=${to}&d=95&n=${now}&s=${from}`],
  ['unknown', 'http://h/1', null],
])('playlist archives of the type %s extend %s', (type, url, expected) => {
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the placeholders of playlists look like this.
  const source = '?s=${start}&e=${end}&d=${duration}&n=${timestamp}&s=${start}';
  expect(urlOf({ url }, { type, source })).toBe(expected);
  expect(urlOf({}, { type: 'append', source: '' })).toBeNull();
});

// biome-ignore lint/suspicious/noTemplateCurlyInString: the placeholders of playlists look like this.
test.each(['{utc}', '${lutc}', '{Y}-{m}-{d}', '{duration:60}'])(
  'an address in which nobody fills in %s is none',
  (placeholder) => {
    expect(urlOf({}, { type: 'append', source: `?start=${placeholder}` })).toBeNull();
    expect(urlOf({}, { type: 'default', source: `http://h/${placeholder}` })).toBeNull();
  },
);
