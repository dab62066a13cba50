import { expect, test } from 'vitest';
import { resolveEpgDisplayNowMs } from '../../../library/epgTimeline/epgTimeBounds';
import type { LibraryChannel } from '../../../library/libraryTypes';
import { resolveGuideReach } from './resolveGuideReach';

const HOUR = 3_600_000;
const NOW = 20_000 * 24 * HOUR;
const ofPortal = { playbackLocator: { source: 'stalker-api' } } as LibraryChannel;
const recorded = { catchupDays: 1 } as LibraryChannel;
const plain = {} as LibraryChannel;

/** In hours from now: for what programmes are stored, how far people can go, and what the guide shows as now. */
test.each<[string, LibraryChannel, [number, number] | null, [number, number], number]>([
  ['a document', plain, [-24, 48], [-24, 48], 0],
  ['a document that has run out', plain, [-48, -12], [-48, -12], -12],
  ['nothing', plain, null, [-3, 24], 0],
  ['recordings alone', recorded, [-20, -2], [-24, 24], 0],
  ['what comes next at a portal', ofPortal, [1, 30], [0, 30], 0],
  ['what a portal told days ago', ofPortal, [-60, -12], [-60, 24], 0],
])('the guide of %s', (_, channel, stored, reach, shown) => {
  const { axis, bounds } = resolveGuideReach({
    nowMs: NOW,
    channels: [channel],
    storedBounds: stored && { minStart: NOW + stored[0] * HOUR, maxEnd: NOW + stored[1] * HOUR },
    epg: {},
    pixelsPerMinute: 4,
    viewportWidth: 700,
  });
  const hours = (ms = Number.NaN) => (ms - NOW) / HOUR;
  expect([hours(axis?.startMs), hours(axis?.endMs)]).toEqual(reach);
  expect(Math.round(hours(resolveEpgDisplayNowMs({ nowMs: NOW, bounds })))).toBe(shown);
});
