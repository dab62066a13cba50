/*
 * Checks how the owner keeps track of a list's focus through blurs, jumps and remounts, and how a
 * vanished key is replaced. A fresh owner for each test notes scroll targets in `scrolled`, and
 * the fake elements made by `draw` note focus requests in `asked`. Nothing is mounted until `draw`
 * runs, so a test controls when a jump can ask for focus.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { resolveNearestTvFocusKey } from './resolveNearestTvFocusKey';
import { TvVirtualizedFocusOwner } from './TvVirtualizedFocusOwner';

const itemKeys = Array.from({ length: 20 }, (_, index) => `item ${index}`);
/**
 * The owner only hands this on to `onTargetKey`, so its values don't affect these results.
 */
const move = { direction: 'down', immediate: true, repeated: false } as const;
let asked: string[];
let scrolled: number[];
let owner: TvVirtualizedFocusOwner;

beforeEach(() => {
  vi.useFakeTimers();
  asked = [];
  scrolled = [];
  owner = new TvVirtualizedFocusOwner({
    itemKeys,
    onTargetKey: ({ targetIndex }) => scrolled.push(targetIndex),
  });
});
afterEach(() => vi.useRealTimers());

/** The list has scrolled, and mounts its items anew. */
const draw = () => {
  // An element asks for focus on mounting only if its key is the pending target, so `asked` shows
  // which jump was still open.
  for (const key of itemKeys) owner.getItemRef(key)({ requestTVFocus: () => asked.push(key) });
};

test('focus that passes from item to item stays in the list; focus that leaves is let go', () => {
  owner.markItemFocused('item 1');
  owner.scheduleItemBlur('item 1');
  // One millisecond short of the blur delay. The next focus cancels the blur, so the 500 ms that
  // follow change nothing.
  vi.advanceTimersByTime(79);
  expect(owner.markItemFocused('item 2')).toBe('native');
  vi.advanceTimersByTime(500);
  expect([owner.isOwnerFocused(), owner.getCurrentIndex()]).toEqual([true, 2]);
  owner.scheduleItemBlur('item 2');
  // At exactly 80 ms the list counts as left: the index becomes -1, but the key is remembered.
  vi.advanceTimersByTime(80);
  expect([owner.isOwnerFocused(), owner.getCurrentIndex(), owner.getCurrentKey()]).toEqual([
    false,
    -1,
    'item 2',
  ]);
});

test('jumps go on from the last target until one lands', () => {
  owner.markItemFocused('item 3');
  owner.jumpTo(9, move);
  owner.scheduleItemBlur('item 3');
  vi.advanceTimersByTime(100);
  // The blur delay has passed, yet the pending jump keeps the list in focus and its target counts
  // as the current index.
  expect([owner.isOwnerFocused(), owner.getCurrentIndex()]).toEqual([true, 9]);
  // Repeating the pending target and aiming past the 20 items both do nothing, so only 9 and 15
  // are scrolled to.
  owner.jumpTo(9, move);
  owner.jumpTo(25, move);
  owner.jumpTo(15, move);
  draw();
  draw();
  expect([scrolled, asked]).toEqual([
    [9, 15],
    ['item 15', 'item 15'],
  ]);
  // The landing on the target counts as `page` and closes the jump. The next focus is `native`,
  // and a further draw asks for nothing.
  expect([owner.markItemFocused('item 15'), owner.markItemFocused('item 16')]).toEqual(['page', 'native']);
  draw();
  expect(asked).toHaveLength(2);
});

// Each of these clears the pending target, so `item 9` stays silent when it is mounted.
test.each([
  ['another item takes focus', () => owner.markItemFocused('item 4')],
  ['the screen chooses an item', () => owner.setCurrentKey('item 4')],
  ['a menu opens', () => owner.deactivate()],
])('a jump is given up when %s', (_, happens) => {
  owner.markItemFocused('item 3');
  owner.jumpTo(9, move);
  happens();
  draw();
  expect(asked).toEqual([]);
});

test('what has gone is replaced by what stands in its place', () => {
  const orderedKeys = ['a', 'b', 'c'];
  const nearest = (triggerKey: string, triggerIndex?: number) =>
    resolveNearestTvFocusKey({ orderedKeys, triggerKey, triggerIndex });
  // A key that is still there wins over the index, as `b` does with 0. For a missing key the index
  // is held within the list, so 7 gives `c` and -2 gives `a`; without an index the first key is
  // taken.
  expect([nearest('b', 0), nearest('x', 1), nearest('x', 7), nearest('x', -2), nearest('x')]).toEqual([
    'b',
    'b',
    'c',
    'a',
    'a',
  ]);
  expect(resolveNearestTvFocusKey({ orderedKeys: [], triggerKey: 'a', triggerIndex: 0 })).toBeNull();
});
