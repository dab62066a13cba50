import { expect, test } from 'vitest';
import type { EpgProgram } from '../../../library/epgTypes';
import { getEpgDayJumpTargetDate, getEpgQuickJumpTargetDate } from './epgJumpTargets';
import { buildEpgRowSlotLayout } from './epgRowSlots';
import { resolveGuideSizes } from './guideSizes';
import {
  getEpgVisibleTimelineRange,
  getEpgVisibleTimelineWindow,
  shouldUpdateEpgVisibleTimelineWindow,
} from './guideWindow';
import { limitGuideAxis } from './limitGuideAxis';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

test('the drawn part is the view with an hour on both sides, and follows in steps of half an hour', () => {
  const view = { viewportWidth: 1000, hourWidth: 240, overscanHours: 1 };
  const window = getEpgVisibleTimelineWindow({ ...view, scrollX: 100 });
  expect(window).toEqual({ startX: 0, endX: 1340 });
  const moved = (by: number) =>
    shouldUpdateEpgVisibleTimelineWindow(window, { startX: by, endX: 1340 + by }, 240);
  expect([moved(119.9), moved(120)]).toEqual([false, true]);
  expect(
    getEpgVisibleTimelineRange({ timelineStartMs: HOUR, visibleWindow: window, pixelsPerMinute: 4 }),
  ).toEqual({ startMs: HOUR, endMs: HOUR + 335 * MINUTE });
});

test('a row has the programmes of the window, cut at the ends of the timeline', () => {
  const programs = [
    [0, 90],
    [90, 120],
    [120, 150],
    [150, 400],
    [400, 500],
  ].map(([start, end], index) => ({
    id: `${index}`,
    start: (start as number) * MINUTE,
    end: (end as number) * MINUTE,
  })) as EpgProgram[];
  const layout = (from: number, to: number, channelHasCatchup = true) =>
    buildEpgRowSlotLayout({
      programs,
      timelineStartMs: HOUR,
      timelineEndMs: 300 * MINUTE,
      windowStartMs: from * MINUTE,
      windowEndMs: to * MINUTE,
      nowMs: 150 * MINUTE,
      pixelsPerMinute: 4,
      channelHasCatchup,
      catchupWindowMs: HOUR,
    }).map((slot) => [
      slot.idx,
      slot.leftOffset,
      slot.width,
      slot.isNow ? 'now' : slot.isCatchupAvailable ? 'catch-up' : slot.isPast ? 'past' : 'to come',
    ]);
  expect(layout(60, 400)).toEqual([
    [0, 0, 120, 'past'],
    [1, 120, 120, 'catch-up'],
    [2, 240, 120, 'catch-up'],
    [3, 360, 600, 'now'],
  ]);
  expect(layout(120, 150, false)).toEqual([[2, 240, 120, 'past']]);
  expect(layout(500, 600)).toEqual([]);
});

test('jumps go by the clock on the wall, days by their length', () => {
  const at = (day: number, ...time: number[]) => new Date(2025, 0, day, ...(time as [number]));
  expect(getEpgQuickJumpTargetDate('plus2', at(1, 23, 30))).toEqual(at(2, 1, 30));
  expect(getEpgQuickJumpTargetDate('evening', at(1, 20, 14, 59, 999))).toEqual(at(1, 20, 15));
  expect(getEpgQuickJumpTargetDate('evening', at(1, 20, 15))).toEqual(at(2, 20, 15));
  const jump = { timelineStartMs: 10 * DAY, scrollX: 240, pixelsPerMinute: 4, dayMs: DAY };
  expect(getEpgDayJumpTargetDate({ ...jump, dayDelta: -1 }).getTime()).toBe(9 * DAY + HOUR);
});

test.each([
  ['a usual guide', [-3.2 * HOUR, 26 * HOUR], [-3.5 * HOUR, 26 * HOUR]],
  ['one programme dated 2099', [-HOUR, 27_000 * DAY], [-HOUR, 35 * DAY]],
  ['catch-up of 99,999 days', [-99_999 * DAY, DAY], [-35 * DAY, DAY]],
  ['nothing but a programme dated 2099', [27_000 * DAY, 27_001 * DAY], null],
])('the timeline stays within a page: %s', (_, [start, end], expected) => {
  const nowMs = 20_000 * DAY;
  const axis = limitGuideAxis({ startMs: nowMs + (start as number), endMs: nowMs + (end as number) }, nowMs);
  expect(axis && [axis.startMs - nowMs, axis.endMs - nowMs]).toEqual(expected);
});

test.each([
  ['upright', 360, 800],
  ['on its side', 800, 360],
])('a phone %s shows more than half an hour, in letters that can be read', (_, width, height) => {
  const sizes = resolveGuideSizes({ isTV: false, densityProfile: 'appleTv', width, height });
  expect((width - sizes.channelWidth) / sizes.pixelsPerMinute).toBeGreaterThan(30);
  const letters = [sizes.label, sizes.channel, sizes.title, sizes.time].map(({ fontSize }) => fontSize);
  expect(Math.min(...letters)).toBeGreaterThanOrEqual(12);
});

test('the guide grows with the television', () => {
  const rowHeights = (['androidTvCompact', 'androidTvStandard', 'appleTv'] as const).map(
    (densityProfile) =>
      resolveGuideSizes({ isTV: true, densityProfile, width: 1920, height: 1080 }).rowHeight,
  );
  expect(rowHeights).toEqual([58, 72, 88]);
});
