/*
 * Pins down how focus is brought into a list after scrolling: first the timed attempts on a single
 * target, then the request that picks an item, pages towards it and stands until it is served or
 * withdrawn. Fake timers make the attempts exact, and a shared log records loads, scrolls and
 * focus calls in the order in which they happen.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { rememberTvFocusedElement } from '../focusMemory/rememberTvFocus';
import { getTvFocusMemory, resetTvFocusMemory } from '../focusMemory/TvFocusMemory';
import { focusTvTargetAfterScroll } from './focusTvTargetAfterScroll';
import { TvListFocusRequest, type TvListFocusRequestOptions } from './TvListFocusRequest';

beforeEach(() => {
  vi.useFakeTimers({ now: 0 });
  // The focus memory is shared by all lists, so an item remembered in one test would otherwise
  // steer the next.
  resetTvFocusMemory();
});
afterEach(() => vi.useRealTimers());

test('focus is asked for until its owner has had enough', () => {
  const attempts: number[] = [];
  const target = { focus: () => attempts.push(Date.now()) };
  const run = (schedule: Partial<Parameters<typeof focusTvTargetAfterScroll<number>>[0]>) => {
    attempts.length = 0;
    // With the clock back at zero, each recorded time equals the delay of its attempt.
    vi.setSystemTime(0);
    const cancel = focusTvTargetAfterScroll({ targetRef: () => target, isTV: true, ...schedule });
    vi.advanceTimersByTime(5000);
    cancel();
    return [...attempts];
  };
  // Delays count from the call, not from the attempt before.
  expect(run({})).toEqual([120, 300, 700, 1200, 1800, 2600]);
  // The target is looked up anew for each attempt: the one at 120 finds null, the other five
  // succeed.
  expect(run({ targetRef: () => (Date.now() < 300 ? null : target) })).toHaveLength(5);
  expect(run({ isTV: false, delays: [10] })).toEqual([]);
  const hasAcceptedFocus = () => attempts.length === 2;
  // Acceptance after the second attempt stops the remaining four.
  expect(run({ owner: { token: 1, isCurrent: () => true, hasAcceptedFocus } })).toEqual([120, 300]);
  expect(run({ owner: { token: 1, isCurrent: (token) => token === 2 } })).toEqual([]);
});

test('preferred focus is marked unless the caller does that', () => {
  const calls: unknown[] = [];
  const target = {
    focus: () => calls.push('focus'),
    setNativeProps: (props: object) => calls.push(props),
    requestTVFocus: () => calls.push('request'),
  };
  for (const setPreferredFocus of [true, false])
    focusTvTargetAfterScroll({ targetRef: () => target, isTV: true, delays: [1], setPreferredFocus });
  vi.advanceTimersByTime(1);
  // Both timers fire at 1 ms in the order they were set, so the first three entries belong to
  // `true` and the last two to `false`.
  expect(calls).toEqual(['focus', { hasTVPreferredFocus: true }, 'request', 'focus', 'request']);
});

/** A list that grows by pages of three, up to nine items. */
function pagedList(change: Partial<TvListFocusRequestOptions> = {}) {
  const log: string[] = [];
  const keys = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i'];
  const options = (count: number): TvListFocusRequestOptions => ({
    screenId: 'movies',
    itemKeys: keys.slice(0, count),
    isReady: true,
    hasMore: count < keys.length,
    loadMore: () => log.push(`load after ${count}`),
    scrollToIndex: (index) => log.push(`scroll to ${index}`),
    getTargetRef: (key) => ({ focus: () => log.push(`ask ${key}`) }),
    ...change,
  });
  const request = new TvListFocusRequest(options(3), (key) => log.push(`prefer ${key}`));
  // Does what the hook does after a render: new options first, then another try at the pending
  // request.
  const grow = (count: number) => {
    request.options = options(count);
    request.serve();
  };
  // Empties the log, so each call tells only what is new. Clearing the preferred key happens on
  // every withdrawal and is left out as noise.
  const told = () => log.splice(0).filter((line) => line !== 'prefer null');
  return { request, grow, told };
}

test('a wanted item is looked for page by page, then shown and focused', () => {
  const { request, grow, told } = pagedList();
  expect(request.request('h')).toBe(true);
  grow(6);
  grow(9);
  // With three and six items `h` is absent and more pages remain, so only loads happen; with nine
  // it stands at index 7.
  expect(told()).toEqual(['load after 3', 'load after 6', 'scroll to 7', 'prefer h']);
  vi.advanceTimersByTime(120);
  expect(told()).toEqual(['ask h']);
  request.markItemFocused('h');
  vi.advanceTimersByTime(5000);
  grow(9);
  expect(told()).toEqual([]);
  expect(getTvFocusMemory().lastFocusedElementByScreen.get('movies')).toBe('h');
});

test('without a wish the list returns to its last item, and what has gone gives way to that', () => {
  rememberTvFocusedElement(getTvFocusMemory(), 'movies', 'b');
  const { request, grow, told } = pagedList();
  request.request();
  expect(told()).toEqual(['scroll to 1', 'prefer b']);
  request.request('gone');
  grow(9);
  // On the last page `gone` can no longer turn up, so the choice falls back to the remembered `b`
  // at index 1.
  expect(told()).toEqual(['load after 3', 'scroll to 1', 'prefer b']);
  request.withdraw();
  grow(9);
  vi.advanceTimersByTime(5000);
  expect(told()).toEqual([]);
});

test('the last item is looked for on further pages only in the category where it had focus', () => {
  const films = pagedList({ section: 'Films' });
  // Remembers both the item and its section; the next request compares the section before it looks
  // for `h`.
  films.request.markItemFocused('h');
  films.told();
  films.request.request();
  expect(films.told()).toEqual(['load after 3']);
  films.request.withdraw();
  const news = pagedList({ section: 'News' });
  news.request.request();
  // The section differs, so no page is loaded for `h`, and the first item is taken at once.
  expect(news.told()).toEqual(['scroll to 0', 'prefer a']);
  news.request.request('h');
  expect(news.told(), 'what is asked for by name may stand anywhere').toEqual(['load after 3']);
});

test('a request waits for its screen, and an empty list takes none', () => {
  const { request, grow, told } = pagedList({ isReady: false });
  expect(request.request()).toBe(true);
  expect(told()).toEqual([]);
  // Changed by hand because `grow` would apply `isReady: false` again.
  request.options = { ...request.options, isReady: true };
  request.serve();
  expect(told()).toEqual(['scroll to 0', 'prefer a']);
  grow(0);
  expect(request.request()).toBe(false);
});
