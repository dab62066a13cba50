/*
 * Drives TvVirtualizedFocusOwner without React, through a small paged list that writes loads,
 * scrolls and focus requests to a log. A test states a wish, then changes items, draws elements or
 * moves focus, and compares the log with what should have happened. The list uses the real list
 * memory, so what one step remembers steers a later one.
 */
import { beforeEach, expect, test } from 'vitest';
import type { TvElement } from '../../ui/ui';
import { getEntryKeyOfList, rememberItemOfList } from './listMemory';
import { getTvFocusMemory, resetTvFocusMemory } from './TvFocusMemory';
import { TvVirtualizedFocusOwner, type TvVirtualizedFocusOwnerOptions } from './TvVirtualizedFocusOwner';

// The focus memory is shared by the whole module, so a test would otherwise start with the last
// item of the one before.
beforeEach(() => resetTvFocusMemory());

const KEYS = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i'];

/** A list that grows by pages of three, up to nine items, and draws an item as soon as it has scrolled there. */
function pagedList(change: Partial<TvVirtualizedFocusOwnerOptions> = {}) {
  const log: string[] = [];
  // Changes add up: what one show call sets, such as a section, holds for the later ones.
  let more = change;
  const optionsFor = (itemKeys: readonly string[]): TvVirtualizedFocusOwnerOptions => ({
    itemKeys,
    hasMore: itemKeys.length < KEYS.length,
    loadMore: () => log.push(`load after ${itemKeys.length}`),
    onTargetKey: ({ targetIndex }) => log.push(`scroll to ${targetIndex}`),
    getEntryKey: () => getEntryKeyOfList('movies', more.section, itemKeys),
    onItemFocus: (key) => rememberItemOfList('movies', more.section, key),
    ...more,
  });
  const owner = new TvVirtualizedFocusOwner(optionsFor(KEYS.slice(0, 3)));
  const elements = new Map<string, TvElement>();
  return {
    owner,
    show(itemKeys: readonly string[], now: Partial<TvVirtualizedFocusOwnerOptions> = {}) {
      more = { ...more, ...now };
      // The options must be in place before serve, which judges the open wish by them.
      owner.options = optionsFor(itemKeys);
      owner.serve();
    },
    draw(key: string) {
      const element = { requestTVFocus: () => void log.push(`ask ${key}`) };
      elements.set(key, element);
      owner.getItemRef(key)(element);
    },
    remove: (key: string) => owner.getItemRef(key)(null),
    // A key that was not drawn, such as 'button', gives a fresh object that the list does not
    // know, and so stands for a control outside it.
    focus: (key: string | null, isByKey = false) =>
      owner.follow(key === null ? null : (elements.get(key) ?? {}), isByKey),
    /** Once what was wanted has been served. */
    async told() {
      // The owner's work may be put off to a microtask, so one turn is awaited. Emptying the log
      // makes each answer cover only what happened since the last.
      await Promise.resolve();
      return log.splice(0);
    },
  };
}

test('a wanted item is looked for page by page, then shown and focused as it is drawn', async () => {
  const { owner, show, draw, focus, told } = pagedList();
  // The item h has index 7, so the pages ending at 3 and 6 are not enough and the third brings it.
  // Drawing g asks for nothing.
  owner.want({ key: 'h' });
  expect(await told()).toEqual(['load after 3']);
  show(KEYS.slice(0, 6));
  show(KEYS);
  draw('g');
  draw('h');
  expect(await told()).toEqual(['load after 6', 'scroll to 7', 'ask h']);
  focus('h');
  // A new array with the same keys must not bring back a wish that has been fulfilled.
  show([...KEYS]);
  expect(await told()).toEqual([]);
  expect(getTvFocusMemory().lastFocusedElementByScreen.get('movies')).toBe('h');
});

test('without a name the list returns to its last item, and what has gone gives way to that', async () => {
  rememberItemOfList('movies', undefined, 'b');
  const { owner, show, told } = pagedList();
  owner.want({});
  expect(await told()).toEqual(['scroll to 1']);
  // A missing key is given up only when no more pages are left; then the remembered b at index 1
  // takes its place.
  owner.want({ key: 'gone' });
  expect(await told()).toEqual(['load after 3']);
  show(KEYS);
  expect(await told()).toEqual(['scroll to 1']);
  owner.deactivate();
  show(KEYS);
  expect(await told()).toEqual([]);
});

test('the last item is looked for on further pages only in the category where it had focus', async () => {
  rememberItemOfList('movies', 'Films', 'h');
  const films = pagedList({ section: 'Films' });
  films.owner.want({});
  expect(await films.told()).toEqual(['load after 3']);
  const news = pagedList({ section: 'News' });
  // The remembered h belongs to Films, so News starts at its first item instead of loading pages
  // in search of it.
  news.owner.want({});
  expect(await news.told()).toEqual(['scroll to 0']);
  news.owner.want({ key: 'h' });
  expect(await news.told(), 'what is asked for by name may stand anywhere').toEqual(['load after 3']);
});

test('a wish waits for its screen and its category; the first of a new one is no place in the old one', async () => {
  const { owner, show, told } = pagedList({ section: 'News', isReady: false });
  // The wish names Films while News is shown. Becoming ready is not enough, and neither is the
  // right category before it has loaded; until then enter returns false.
  owner.want({ section: 'Films', index: 0 });
  show(KEYS.slice(0, 3), { isReady: true });
  show(KEYS.slice(3, 6), { section: 'Films', isLoaded: false });
  expect([owner.enter(), await told()]).toEqual([false, []]);
  show(KEYS.slice(3, 6), { isLoaded: true });
  expect([owner.enter(), await told()]).toEqual([true, ['scroll to 0']]);
});

test('an item that goes gives the focus to the one in its place, in another category to the first', async () => {
  const { draw, focus, remove, show, told } = pagedList({ section: 'News' });
  for (const key of ['a', 'b', 'c']) draw(key);
  focus('b');
  remove('b');
  // With b gone from index 1, c stands there and gets the focus. In the new category the old index
  // 2 means nothing, so the list goes to 0.
  show(['a', 'c'], { hasMore: false });
  focus(null);
  expect(await told()).toEqual(['scroll to 1', 'ask c']);
  focus('c');
  remove('c');
  show(['x', 'y', 'z'], { section: 'Films' });
  focus(null);
  expect(await told()).toEqual(['scroll to 0']);
});

test.each([
  ['the item that was left has the focus first, as after a menu', 'a', false, ['scroll to 2', 'ask c']],
  ['a direction key has moved the focus within the list', 'a', true, []],
  ['a direction key has moved the focus out of the list', 'button', true, []],
])('a wish stands until it is fulfilled or people have moved: %s', async (_, goesTo, isByKey, expected) => {
  const { owner, draw, focus, show, told } = pagedList();
  draw('a');
  owner.want({ key: 'c' });
  await told();
  // Focus on an item by itself does not end the wish for c; the same move made by a direction key
  // does.
  focus(goesTo, isByKey);
  draw('c');
  show(KEYS);
  // Only the first two entries are compared, since the wish is still open and may be served again.
  expect((await told()).slice(0, 2)).toEqual(expected);
});

test('what stands in for an empty list is asked once, and gives way to the items when they come', async () => {
  const stands: boolean[] = [];
  let isDrawn = false;
  const focusStandIn = () => {
    stands.push(isDrawn);
    return isDrawn;
  };
  const { owner, focus, show, told } = pagedList({ focusStandIn });
  show([]);
  owner.want({});
  await told();
  isDrawn = true;
  show([]);
  focus('button');
  show([]);
  expect(stands).toEqual([false, true]);
  show(['a']);
  expect(await told()).toEqual(['scroll to 0']);
});

test('the home screen takes the focus from no control that people were quicker to reach', async () => {
  const { owner, focus, told } = pagedList();
  focus('button');
  // Here enter returns true without scrolling: focus already rests on something, and that settles
  // the matter.
  expect([owner.enter(), await told()]).toEqual([true, []]);
  focus(null);
  expect([owner.enter(), await told()]).toEqual([true, ['scroll to 0']]);
});

test('the answer to where the player was left counts only while people have not gone on', async () => {
  const { owner, focus, told } = pagedList();
  // While an answer is awaited, enter holds back, or the list would take focus at a place that the
  // answer then changes.
  owner.awaitAnswer();
  expect(owner.enter()).toBe(false);
  owner.answer({ key: 'b' });
  expect(await told()).toEqual(['scroll to 1']);
  owner.awaitAnswer();
  // A move by key cancels the waiting, so the answer that follows is dropped.
  focus('button', true);
  owner.answer({ key: 'c' });
  expect(await told()).toEqual([]);
});

test('an item that was moved is looked for on so many pages, then the one in its place counts', async () => {
  const { owner, show, told } = pagedList();
  // The item i would come with the third page, but one further page is the limit. After it, index
  // 1 is taken although more could be loaded.
  owner.want({ key: 'i', index: 1, pages: 1 });
  expect(await told()).toEqual(['load after 3']);
  show(KEYS.slice(0, 6));
  expect(await told()).toEqual(['scroll to 1']);
});

test('a page key goes on from where the one before it leads, and its item asks as soon as it is drawn', async () => {
  const { owner, draw, focus, told } = pagedList();
  draw('a');
  focus('a');
  const move = { direction: 'down', immediate: true, repeated: false } as const;
  owner.jumpTo(1, move);
  // The focus is lost while the list scrolls, yet the current index stays at the target 1, so the
  // next jump starts from there. The second jump replaces the first, and drawing b then asks for
  // nothing.
  focus(null);
  expect(owner.getCurrentIndex()).toBe(1);
  owner.jumpTo(2, move);
  draw('b');
  draw('c');
  expect(await told()).toEqual(['scroll to 1', 'scroll to 2', 'ask c']);
});
