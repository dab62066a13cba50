/*
 * Checks the texts and the percentage of a watched entry: the edges between minutes, hours and
 * days, a time in the future, and entries that lack a usable number or length.
 */
import { expect, test } from 'vitest';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';
import { describeEntry, formatTimeAgo, progressOfEntry } from './watchedEntryLook';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

// The time is 0 in each row, so the age serves as now. 24 hours less a minute is 1439 minutes,
// which floors to 23 hours.
test.for([
  [59 * MINUTE, 'en', '59 minutes ago'],
  [HOUR, 'en', '1 hour ago'],
  [24 * HOUR - MINUTE, 'en', '23 hours ago'],
  [24 * HOUR, 'de', 'gestern'],
  [-5 * MINUTE, 'en', 'in 5 minutes'],
] as const)('%i ms ago reads in %s as "%s"', ([age, language, expected]) => {
  expect(formatTimeAgo(0, age, language)).toBe(expected);
});

test('only an episode with both its numbers names them, and only what has a length shows how far it was seen', () => {
  const entries = [
    { type: 'series', seasonNumber: 2, episodeNumber: 5, position: 1_800_000, duration: 5_400_000 },
    { type: 'series', seasonNumber: 0, episodeNumber: 5, position: 10, duration: 0 },
    { type: 'vod', seasonNumber: 2, episodeNumber: 5, position: 0, duration: 10 },
  ] as RecentlyWatchedItem[];
  expect(entries.map((entry) => describeEntry(entry, 'now', (key) => key))).toEqual([
    'S2 E5 - series - now',
    'series - now',
    'vod - now',
  ]);
  // An undefined progress is turned into -1. The first entry has seen 1.8 of 5.4 million, which is
  // 33.3 percent and rounds to 33.
  expect(entries.map((entry) => Math.round(progressOfEntry(entry) ?? -1))).toEqual([33, -1, -1]);
});
