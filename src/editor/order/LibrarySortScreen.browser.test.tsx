/*
 * Runs the whole screen in a real browser as an Android TV, steered with remote keys. The tests
 * mostly look at the label of the focused element, which names the row, its position and the
 * total, and at the order and moves of the stage library. Picking, dropping and jumping are
 * asynchronous, so their results are polled for, while plain arrow steps are checked at once.
 */
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { LibraryToEdit } from '../../../tests/stage/LibraryToEdit';
import type { LibraryActionIntent } from '../../browse/useLibraryActionReturn';

installShellDevice(androidTv());
/**
 * Static imports would be evaluated before the line above; loaded this way, the modules find the
 * device already installed.
 */
const { EditorStage } = await import('../../../tests/stage/EditorStage');
const { useLibraryActionReturn } = await import('../../browse/useLibraryActionReturn');
const { Pressable, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { LibrarySortScreen } = await import('./LibrarySortScreen');

let library: LibraryToEdit;
const menus: [string, number][] = [];

function Home() {
  useLibraryActionReturn({
    tab: 'favorites',
    active: true,
    ready: true,
    // The row's index counts from 0, so the menu of the row at position 151 is recorded with 150.
    resolve: (key, _intent, row) => [key, row.index] as [string, number],
    open: (target) => menus.push(target),
  });
  return <Pressable accessibilityLabel="home" hasTVPreferredFocus style={{ height: 50 }} />;
}
const ROUTES = [
  { name: 'Home', component: Home },
  { name: 'LibrarySort', component: LibrarySortScreen },
];

/**
 * Does nothing until a page is open, so the cleanup can run even when a test fails before that.
 */
let unmount = () => {};
afterEach(() => {
  vi.useRealTimers();
  unmount();
});

async function open(count: number, initialKey?: string): Promise<void> {
  library = new LibraryToEdit(count);
  menus.length = 0;
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  unmount = () => {
    root.unmount();
    page.remove();
  };
  // Rendered at once, because the navigation on the next line needs the routes to be there.
  flushSync(() => root.render(<EditorStage library={library} routes={ROUTES} />));
  rootNavigation.navigate('LibrarySort', { scope: { kind: 'favorites' }, initialKey });
  // Keys equal positions in a fresh library, so the key also gives the expected position.
  await hasFocus(row(initialKey ?? '1', Number(initialKey ?? 1), count));
}

const row = (key: string, position: number, total = 250) => `Title ${key}, position ${position} of ${total}`;
const focused = () => document.activeElement?.ariaLabel;
const hasFocus = (name: string) => expect.poll(focused).toBe(name);
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
  return focused();
};
const shows = (text: string) => document.body.textContent?.includes(text) === true;

test('a row is picked up, carried and dropped, and nobody is held at it afterwards', async () => {
  await open(250, '150');
  press('Enter');
  // Picking is asynchronous: arrows pressed before the row is held would move the focus without
  // carrying anything.
  await expect.poll(() => shows('Picked up')).toBe(true);
  expect(press('ArrowUp', 'ArrowUp')).toBe(row('148', 148));
  // Only timeouts are faked, so that three seconds can pass at once further down.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  press('Enter');
  await hasFocus(row('150', 148));
  // Index 146 is position 147: row 150 now stands at 148, and the two rows it passed have each
  // moved down by one.
  expect(library.order.slice(146, 150)).toEqual(['147', '150', '148', '149']);

  expect(press('ArrowDown', 'ArrowDown')).toBe(row('149', 150));
  expect(press('ArrowRight')).toBe('Beginning');
  // Longer than the focus is asked for.
  vi.advanceTimersByTime(3_000);
  // A wish for the focus that was still being repeated would have pulled it back to the dropped
  // row by now.
  expect(focused()).toBe('Beginning');
  expect(press('ArrowLeft')).toBe(row('149', 150));
});

test('back puts a held row back first, and leaves then', async () => {
  await open(250);
  press('ArrowDown', 'Enter');
  await expect.poll(() => shows('Picked up')).toBe(true);
  press('ArrowDown', 'ArrowDown', 'Escape');
  await hasFocus(row('2', 2));
  // The first Escape only gives up the hold; nothing has been written and the screen is still
  // open.
  expect([shows('Picked up'), library.moves]).toEqual([false, []]);
  press('Escape');
  await hasFocus('home');
});

test('the rail carries a held row to the end and to a typed place', async () => {
  await open(250);
  press('Enter');
  await expect.poll(() => shows('Picked up')).toBe(true);
  press('ArrowRight', 'ArrowRight', 'Enter');
  await hasFocus(row('250', 250));
  press('Enter');
  // Nothing follows row 250, so the held row goes to the end and takes position 250 itself.
  await hasFocus(row('1', 250));
  expect(library.order.at(-1)).toBe('1');

  press('Enter');
  await expect.poll(() => shows('Picked up')).toBe(true);
  expect(press('ArrowRight', 'ArrowDown', 'ArrowLeft')).toBe('Position');
  press('Enter');
  await expect.poll(() => document.activeElement instanceof HTMLInputElement).toBe(true);
  await userEvent.keyboard('3{Enter}');
  // With row 1 at the end the order begins 2, 3, 4, so the third place belongs to row 4. The held
  // row comes from below and lands above it.
  await hasFocus(row('4', 3));
  press('Enter');
  await hasFocus(row('1', 3));
  expect(library.order.slice(0, 4)).toEqual(['2', '3', '1', '4']);
});

test('a long press leads to the menu of that row, also while one is held', async () => {
  await open(250, '150');
  press('Enter');
  await expect.poll(() => shows('Picked up')).toBe(true);
  press('ArrowDown');
  pressRemoteKey('Enter', 600);
  // The menu belongs to the focused row 151, not to the held row 150, and opening it drops
  // nothing.
  await expect.poll(() => menus).toEqual([['151', 150]]);
  expect(library.moves).toEqual([]);
  const { name, params } = rootNavigation.getCurrentRoute() ?? {};
  // The intent is gone from the route once it has been used, so it cannot open the menu a second
  // time.
  expect([name, params?.returnTab, params?.libraryActionIntent]).toEqual(['Home', 'favorites', undefined]);
});

test('a menu is not opened once the library has changed', async () => {
  await open(3);
  // Its revision 0 is behind that of the library, so the key may no longer mean the row that was
  // pressed.
  const intent: LibraryActionIntent = {
    id: '1:2',
    scope: { kind: 'favorites' },
    key: '2',
    revision: 0,
    tab: 'favorites',
  };
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home', params: { libraryActionIntent: intent } }] });
  // The intent is cleared although it opens no menu.
  await expect.poll(() => rootNavigation.getCurrentRoute()?.params?.libraryActionIntent).toBeUndefined();
  expect([menus, library.reads]).toEqual([[], [0]]);
});

test('a list that cannot be read says so, and is read again', async () => {
  await open(3);
  // Set before the change, because the change alone makes the screen read the list again.
  library.beforeAnswer = async () => {
    throw new Error('gone');
  };
  library.change();
  await expect.poll(() => shows('The order could not be saved. Try again.')).toBe(true);
  library.beforeAnswer = async () => {};
  await hasFocus('Try again');
  press('Enter');
  await hasFocus(row('1', 1, 3));
  press('Escape');
  await hasFocus('home');

  // With no row to take the focus, it goes to a button of the rail instead.
  library.order = [];
  rootNavigation.navigate('LibrarySort', { scope: { kind: 'favorites' } });
  await hasFocus('Back');
  expect(shows('No editable rows.')).toBe(true);
});
