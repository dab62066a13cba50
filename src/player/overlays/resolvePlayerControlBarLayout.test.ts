import { expect, test } from 'vitest';
import {
  type ControlBarLayoutInput,
  resolvePlayerControlBarLayout,
  resolvePlayerControlBarScrollOffset,
} from './resolvePlayerControlBarLayout';

const ON_TV: ControlBarLayoutInput = {
  viewportWidth: 960,
  safeInsetLeft: 0,
  safeInsetRight: 0,
  outerGutter: 24,
  timelineLabelReserve: 96,
  horizontalTimelineGap: 24,
  infoBarHeight: 168,
  minimumVerticalGap: 12,
  controlVisualOverflow: 3,
  actionCount: 6,
  actionWidth: 46,
  actionGap: 10,
  contentPadding: 8,
};

test.each([
  ['six fit', {}, [144, 352, false]],
  ['eleven just fit', { actionCount: 11 }, [144, 632, false]],
  ['twelve have to scroll', { actionCount: 12 }, [144, 672, true]],
  ['a margin on one side moves both ends', { safeInsetLeft: 30, actionCount: 11 }, [174, 612, true]],
  ['no window yet', { viewportWidth: Number.NaN, actionCount: 0 }, [144, 0, true]],
])('%s', (_, difference, [horizontalInset, maxWidth, requiresHorizontalScroller]) => {
  expect(resolvePlayerControlBarLayout({ ...ON_TV, ...difference })).toEqual({
    horizontalInset,
    maxWidth,
    requiresHorizontalScroller,
    controlBarBottom: 183,
  });
});

test.each([
  [672, 0, 0],
  [672, 11, 16],
  [400, 5, 121],
])('in a row of %i, action %i is brought to the middle by %i', (viewportWidth, focusedIndex, offset) => {
  const row = { viewportWidth, contentWidth: 688, actionWidth: 46, actionGap: 10, focusPadding: 8 };
  expect(resolvePlayerControlBarScrollOffset({ ...row, focusedIndex })).toBe(offset);
});
