/*
 * Fixes the edge cases of the timeline: which range it covers, where the present time stands,
 * which header slots are made, and how a programme's state and progress are read. Times are small
 * plain numbers where only their order matters, and multiples of `HOUR` where hours are converted.
 */
import { expect, test } from 'vitest';
import type { EpgProgram } from '../epgTypes';
import { getEpgRecordTimeBounds, resolveEpgDisplayNowMs } from './epgTimeBounds';
import {
  getEpgTimelinePastHoursForViewport,
  getEpgTimelineScrollXForPosition,
  getEpgTimelineVisibleHeaders,
  resolveEpgTimelineBounds,
} from './epgTimeline';
import { getEpgProgramPlaybackState, getQuantizedProgramProgressPercent } from './programState';

const HOUR = 3_600_000;
const program = (start: number, end: number): EpgProgram => ({
  id: '',
  channelId: '',
  title: '',
  start,
  end,
});

test('bounds span all lists or those of the given channels', () => {
  const epg = { a: [program(5, 9), program(Number.NaN, 20)], b: [program(1, 2)], c: [program(3, 3)] };
  // Start and end are judged apart: the programme with the unreadable start still supplies the end
  // of 20.
  expect(getEpgRecordTimeBounds(epg)).toEqual({ startMs: 1, endMs: 20 });
  expect(getEpgRecordTimeBounds(epg, ['b', 'x', ''])).toEqual({ startMs: 1, endMs: 2 });
  // Unknown channels give no bounds and do not fall back to the whole record.
  expect(getEpgRecordTimeBounds(epg, ['x'])).toBeNull();
  expect(getEpgRecordTimeBounds(epg, ['c'])).toBeNull();
});

test('now stays inside the guide', () => {
  const bounds = { startMs: 10, endMs: 12 };
  const shown = [9, 11, 12].map((nowMs) => resolveEpgDisplayNowMs({ nowMs, bounds }));
  // The end is exclusive, so 12 becomes 11, the last millisecond inside.
  expect(shown).toEqual([10, 11, 11]);
  expect(resolveEpgDisplayNowMs({ nowMs: 9, bounds: { startMs: 10, endMs: 10 } })).toBe(9);
});

// In hours, with now at 100. An archive of 48 reaches back to 52, which moves the stored start of
// 90 but not that of 50. Stored bounds of no length give way to memory, and the default ignores
// the archive: 98, not 52.
test.each([
  ['stored', { minStart: 50 * HOUR, maxEnd: 120 * HOUR }, { a: [program(1, 2)] }, 48, [50, 120]],
  ['stored', { minStart: 90 * HOUR, maxEnd: 120 * HOUR }, {}, 48, [52, 120]],
  ['memory', { minStart: 50, maxEnd: 50 }, { a: [program(99 * HOUR, 101 * HOUR)] }, 0, [99, 101]],
  ['default', null, {}, 48, [98, 124]],
])('the timeline covers what is %s', (source, storedBounds, epg, archivePastHours, [start, end]) => {
  const bounds = resolveEpgTimelineBounds({
    nowMs: 100 * HOUR,
    archivePastHours,
    storedBounds,
    epg,
    defaultPastHours: 2,
    defaultFutureHours: 24,
  });
  expect(bounds).toEqual({ startMs: start! * HOUR, endMs: end! * HOUR, source });
});

test('the header holds the slots in view', () => {
  // Local time, as the header looks for midnight by local hours.
  const midnight = new Date(2025, 2, 4).getTime();
  const timeline = {
    timelineStartMs: midnight - HOUR,
    timelineEndMs: midnight + 2 * HOUR,
    pixelsPerMinute: 4,
  };
  const slots = getEpgTimelineVisibleHeaders({
    ...timeline,
    visibleStartMs: midnight - HOUR / 4,
    visibleEndMs: midnight + HOUR / 2,
  });
  // Slots are 120 pixels wide and count from 23:00. The view runs from minute 45 to minute 90, so
  // slots 1 to 3 are made, and slot 2 is midnight.
  expect(slots.map(({ index, left, showDate }) => [index, left, showDate])).toEqual([
    [1, 120, false],
    [2, 240, true],
    [3, 360, false],
  ]);
  const whole = { visibleStartMs: midnight - HOUR, visibleEndMs: midnight, overscanMs: 9 * HOUR };
  // The overscan is cut off at the timeline's ends, which leaves the six half hours of its three.
  expect(getEpgTimelineVisibleHeaders({ ...timeline, ...whole })).toHaveLength(6);
  expect(getEpgTimelineVisibleHeaders({ ...timeline, ...whole, pixelsPerMinute: 0 })).toEqual([]);
});

test('the present time can stand at its anchor', () => {
  const view = { viewportWidth: 1000, anchorFraction: 0.5 };
  const hours = { pixelsPerMinute: 4, basePastHours: 1, maxCatchupHours: 0 };
  // The anchor lies 500 pixels in, at 240 pixels an hour: 2.08 hours, rounded up to 3.
  expect(getEpgTimelinePastHoursForViewport({ ...view, ...hours })).toBe(3);
  const scroll = (position: number) =>
    getEpgTimelineScrollXForPosition({ ...view, position, totalWidth: 3000 });
  // 100 - 500 is held at 0, and 2900 - 500 at 3000 - 1000, the furthest scroll.
  expect([scroll(100), scroll(1500), scroll(2900)]).toEqual([0, 1000, 2000]);
});

test('programmes end exactly when the next one starts', () => {
  const state = (startMs: number, endMs: number, hasCatchup = true) => {
    const playback = getEpgProgramPlaybackState({
      nowMs: 100,
      startMs,
      endMs,
      hasCatchup,
      catchupWindowMs: 50,
    });
    return [playback.isNow, playback.isPast, playback.isPlayable];
  };
  // A programme ending at 100 is already past at 100. The catch-up window reaches back to 50 and
  // is measured against the start: 50 can be played, 49 cannot.
  expect([state(100, 110), state(50, 100), state(49, 100), state(50, 100, false)]).toEqual([
    [true, false, true],
    [false, true, true],
    [false, true, false],
    [false, true, false],
  ]);
});

test('progress is full only at the end', () => {
  const percent = (start: number, end: number, now: number) =>
    getQuantizedProgramProgressPercent(program(start, end), now);
  // Progress goes down to a step of 5, so 99.9 shows as 95 and 49 as 45; a programme of no length
  // shows 0.
  expect([percent(0, 1000, 999), percent(0, 1000, 1000), percent(0, 100, 49), percent(5, 5, 5)]).toEqual([
    95, 100, 45, 0,
  ]);
});
