/*
 * Checks the small helpers behind the grids: focus keys, cover addresses, render regions,
 * scrolling, the left-edge rule and the preview delay. Many cases sit right on a limit, so a
 * changed comparison shows up here. Only the preview test uses fake timers; the hook after each
 * test puts the real ones back even when an expectation fails.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { createTvPreviewFocusScheduler } from './createTvPreviewFocusScheduler';
import { getPosterUri } from './getPosterUri';
import { getFocusedGridRenderRegions, getGridItemLayout } from './gridLayout';
import { safeScrollToIndex } from './safeScrollToIndex';
import { shouldOpenDrawerOnTvLeft } from './shouldOpenDrawerOnTvLeft';
import { getMovieFocusKey, getSeriesFocusKey } from './tvFocusKeys';

afterEach(() => vi.useRealTimers());

test('tiles are told apart by all that they are', () => {
  // An empty group reads as Unknown in the key, just like a missing one. The series key leaves out
  // the stream address even though the object carries one.
  const movie = { id: 'home:movie:1', streamUrl: 'http://a/1', name: 'One', group: '' };
  expect(getMovieFocusKey(movie)).toBe('Unknown::home:movie:1::http://a/1::One');
  expect(getSeriesFocusKey({ ...movie, group: 'Drama' })).toBe('Drama::home:movie:1::One');
});

// An address needs an http or https scheme, a leading double slash or a first part that looks like
// a host. A port's colon spoils that look, so pictures.example:8080 gives undefined. Escaped
// slashes are undone first, which is how the fifth case comes to start with a double slash and
// gets https.
test.each([
  ['  ', undefined],
  ['covers/one.jpg', undefined],
  ['pictures.example:8080/one.jpg', undefined],
  ['ftp://pictures.example/one.jpg', undefined],
  ['\\/\\/pictures.example\\/one two.jpg', 'https://pictures.example/one%20two.jpg'],
  [' HTTP://pictures.example/ä%20.jpg', 'HTTP://pictures.example/%C3%A4%2520.jpg'],
  ['www.pictures/one', 'https://www.pictures/one'],
  ['Pictures.Example/one', 'https://Pictures.Example/one'],
  ['cover.jpg', 'https://cover.jpg'],
  ['https://pictures.example/\ud83d.jpg', 'https://pictures.example/%EF%BF%BD.jpg'],
])('the cover %j is loaded from %j', (text, address) => {
  expect(getPosterUri(text)).toBe(address);
});

test('rows near the focus stay drawn', () => {
  // 25 items in 4 columns fill rows 0 to 6. With three rows kept on either side, item 0 gives 0 to
  // 3 and item 24, in row 6, gives 3 to 6.
  const regions = (focusedIndex: number, itemCount: number) =>
    getFocusedGridRenderRegions({ focusedIndex, itemCount, numColumns: 4 });
  expect([regions(0, 25), regions(24, 25), regions(0, 0), regions(-1, 25)]).toEqual([
    [{ first: 0, last: 3 }],
    [{ first: 3, last: 6 }],
    [],
    [],
  ]);
  // Item 9 is in row 2, so its offset is 2 × 120; the index handed back is the item's, not the
  // row's.
  expect(getGridItemLayout(100, 20, 4, 9)).toEqual({ length: 120, offset: 240, index: 9 });
});

test('a list that cannot go to an item goes to its offset', () => {
  const calls: unknown[] = [];
  const scrollToOffset = (to: object) => void calls.push(to);
  // Items past 5 throw, which forces the way through the offset.
  const scrollToIndex = ({ index }: { index: number }) => {
    if (index > 5) throw new Error('not measured');
    calls.push(index);
  };
  const list = { scrollToOffset, scrollToIndex };
  const to = { itemCount: 9, fallbackOffset: -10 };
  expect([
    safeScrollToIndex(list, { ...to, index: 9 }),
    safeScrollToIndex(list, { ...to, index: 5 }),
    safeScrollToIndex(list, { ...to, index: 6 }),
    safeScrollToIndex(list, { ...to, index: 5, fallbackOffset: 70, preferOffset: true }),
    safeScrollToIndex({ scrollToOffset }, { ...to, index: 5 }),
  ]).toEqual([false, true, false, true, false]);
  // Index 9 of 9 is refused without a call. Item 6 throws, and the last list has no scrollToIndex,
  // so both go to -10 raised to 0 and still report false.
  const start = { offset: 0, animated: false };
  expect(calls).toEqual([5, start, { offset: 70, animated: false }, start]);
});

test('left opens the drawer once focus has come to rest at the edge', () => {
  const opens = (isAtLeftEdge: boolean, lastFocusMoveAt: number | null, lastLeftEdgeBlurAt?: number) =>
    shouldOpenDrawerOnTvLeft({ isAtLeftEdge, lastFocusMoveAt, lastLeftEdgeBlurAt, now: 1000 });
  // At 1000 with 250 ms to settle, a move at 751 is 249 ms old and too fresh; one at 750 is just
  // old enough.
  expect([opens(true, 751), opens(true, 750), opens(true, null), opens(false, 0)]).toEqual([
    false,
    true,
    true,
    false,
  ]);
  // A blur counts up to and including 250 ms; one stamped 1001 lies in the future and is ignored.
  expect([opens(false, 0, 750), opens(false, 0, 749), opens(false, 0, 1001)]).toEqual([true, false, false]);
});

test('the preview follows focus that stays', () => {
  vi.useFakeTimers();
  const shown: string[] = [];
  const show = (key: string) => void shown.push(key);
  const preview = createTvPreviewFocusScheduler();
  preview.schedule('a', show);
  vi.advanceTimersByTime(100);
  preview.schedule('b', show);
  preview.cancel('a');
  // The wait began anew with b, and cancelling a, no longer pending, left it alone: b commits 240
  // ms after its own start.
  vi.advanceTimersByTime(239);
  expect(shown).toEqual([]);
  vi.advanceTimersByTime(1);
  preview.schedule('c', show);
  preview.cancel('c');
  preview.schedule('d', show);
  // An immediate commit also drops the waiting d.
  preview.commitImmediately('e', show);
  preview.schedule('f', show);
  preview.dispose();
  preview.schedule('g', show);
  vi.advanceTimersByTime(999);
  expect(shown).toEqual(['b', 'e']);
});
