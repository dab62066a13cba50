/*
 * Pins how stored refresh settings are read and how long the wait for the next refresh is, with
 * fixed numbers instead of a clock.
 */
import { expect, test } from 'vitest';
import {
  getPlaylistAutoRefreshDelayMs,
  getPlaylistUpdateIntervalMs,
  parsePlaylistRefreshAtMs,
} from './playlistRefresh';

test('intervals and times are read from the beginning of their texts', () => {
  // 1.5 is rounded down to 1, whereas '0' and -5 lie below the one-hour minimum and give the
  // default 24, not 1.
  const hours = ['12', '48h', 1.5, '0', -5, 'daily', '', null].map((value) => {
    return getPlaylistUpdateIntervalMs(value) / 3_600_000;
  });
  expect(hours).toEqual([12, 48, 1, 24, 24, 24, 24, 24]);
  expect(['123abc', '0', '-4', 'now', null].map(parsePlaylistRefreshAtMs)).toEqual([
    123,
    null,
    null,
    null,
    null,
  ]);
});

// With nowMs 1000 and intervalMs 100, a refresh at 901 is due at 1001, hence 1.
test.each([
  ['one interval ago', { lastRefreshAtMs: 900 }, 0],
  ['a moment later', { lastRefreshAtMs: 901 }, 1],
  ['in the future', { lastRefreshAtMs: 1500 }, 600],
  ['never', { lastRefreshAtMs: null }, 0],
  ['never, with a first wait', { lastRefreshAtMs: null, firstRefreshDelayMs: 5000 }, 5000],
  ['never, with a first wait that is over', { lastRefreshAtMs: null, firstRefreshDelayMs: -10 }, 0],
])('last refreshed %s', (_, input, delayMs) => {
  expect(getPlaylistAutoRefreshDelayMs({ nowMs: 1000, intervalMs: 100, ...input })).toBe(delayMs);
});
