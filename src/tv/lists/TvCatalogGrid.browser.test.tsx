import { useRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installNativeModules } from '../../native/nativeModules';

installNativeModules({ deviceFacts: androidTv() });
const { Pressable, pressRemoteKey, useRemoteEvents, View } = await import('../../ui/ui');
const { getTvFocusMemory, resetTvFocusMemory } = await import('../focus/TvFocusMemory');
const { TvCatalogGrid } = await import('./TvCatalogGrid');
const { useTvPosterGridFocus } = await import('./useTvPosterGridFocus');

type List = import('../../ui/ui').FixedListElement;

const COLUMNS = 5;
const ROW = 120;

interface MoviesProps {
  count: number;
  category?: string;
  /** In place of the usual titles. */
  titles?: readonly string[];
  isMiniPlayerShown?: boolean;
  coveredBelow?: number;
  onLeft?(opensDrawer: boolean): void;
}

let screen: ReturnType<typeof useTvPosterGridFocus>;

const titlesOf = (category: string, count: number) =>
  Array.from({ length: count }, (_, index) => `${category} ${index}`);

function Movies({
  count,
  category = 'all',
  titles,
  isMiniPlayerShown = false,
  coveredBelow,
  onLeft,
}: MoviesProps) {
  const listRef = useRef<List>(null);
  const keys = titles ?? titlesOf(category, count);
  const focus = useTvPosterGridFocus({
    enabled: true,
    itemKeys: keys,
    listRef,
    numColumns: COLUMNS,
    diagnosticSurface: 'movies-grid',
    screenId: 'movies',
    isReady: true,
    hasPreview: true,
  });
  screen = focus;
  useRemoteEvents(({ eventType }) => {
    if (eventType === 'left') onLeft?.(focus.grid.canOpenDrawerFromLeft());
  });
  return (
    <View style={{ width: 800, height: 600, flexDirection: 'row' }}>
      <Pressable testID="sidebar" style={{ width: 100 }} />
      <TvCatalogGrid
        categoryKey={category}
        data={keys}
        keyExtractor={(key) => key}
        renderItem={({ item: key }) => (
          <Pressable {...focus.getTileProps(key)} testID={key} style={{ height: ROW - 20 }} />
        )}
        numColumns={COLUMNS}
        columnGap={10}
        itemSize={ROW}
        drawDistance={600}
        estimatedListSize={{ width: 700, height: 600 }}
        contentPadding={0}
        contentPaddingBottom={0}
        coveredBelow={coveredBelow}
        hasMore={false}
        loadMore={() => {}}
        listRef={listRef}
        isMiniPlayerShown={isMiniPlayerShown}
      />
      <Pressable testID="mini player" style={{ width: 100 }} />
    </View>
  );
}

const focused = () => (document.activeElement as HTMLElement).dataset.testid;
const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
  return focused();
};
const top = () => document.activeElement?.getBoundingClientRect().top ?? Number.NaN;

let root = createRoot(document.createElement('div'));
const show = (movies: React.ReactNode) => flushSync(() => root.render(movies));
const begin = (movies: React.ReactNode) => {
  resetTvFocusMemory();
  root = createRoot(document.body.appendChild(document.createElement('div')));
  show(movies);
};
afterEach(() => root.unmount());

test('the remote walks and pages through 60,000 posters', async () => {
  begin(<Movies count={60_000} />);
  await expect.poll(focused).toBe('all 0');
  expect(press('ArrowRight', 'ArrowRight', 'ArrowDown', 'ArrowDown')).toBe('all 12');
  press('PageDown', 'PageDown');
  await expect.poll(focused).toBe('all 52');
  expect(press('ArrowDown', 'ArrowLeft')).toBe('all 56');
  expect(document.querySelectorAll('[data-testid^=all]').length).toBeLessThan(150);
  press('PageUp');
  await expect.poll(focused).toBe('all 36');
  expect(press('PageDown', 'ArrowLeft'), 'an arrow goes on from where the page key leads').toBe('all 55');
});

test('a grid keeps its focus, but lets it go to the mini player', async () => {
  begin(<Movies count={7} />);
  await expect.poll(focused).toBe('all 0');
  expect(press('ArrowDown', 'ArrowRight', 'ArrowRight', 'ArrowDown')).toBe('all 6');
  expect(press('ArrowUp', 'ArrowRight', 'ArrowRight', 'ArrowRight', 'ArrowRight')).toBe('all 4');
  show(<Movies count={7} isMiniPlayerShown />);
  expect(press('ArrowRight')).toBe('mini player');
  expect(press('ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft', 'ArrowLeft')).toBe('all 0');
});

test.each([
  [
    'moved to the start',
    (titles: readonly string[]) => ['all 37', ...titles.filter((each) => each !== 'all 37')],
  ],
  ['behind a few new titles', (titles: readonly string[]) => [...titlesOf('new', 20), ...titles]],
  ['behind many new titles', (titles: readonly string[]) => [...titlesOf('new', 4_000), ...titles]],
])('the list follows the title that has the focus: %s', async (_, change) => {
  begin(<Movies count={300} />);
  await expect.poll(focused).toBe('all 0');
  press(...Array(7).fill('ArrowDown'), 'ArrowRight', 'ArrowRight');
  expect(focused()).toBe('all 37');
  show(<Movies count={300} titles={change(titlesOf('all', 300))} />);
  await expect.poll(focused).toBe('all 37');
  expect(top()).toBeGreaterThanOrEqual(0);
  expect(top()).toBeLessThanOrEqual(600 - ROW + 20);
});

test('the list follows the title that has the focus: to another row that was drawn already', async () => {
  begin(<Movies count={120} />);
  await expect.poll(focused).toBe('all 0');
  press('ArrowRight');
  await expect.poll(() => document.querySelector('[data-testid="all 46"]')).toBeTruthy();
  const titles = titlesOf('all', 120).filter((each) => each !== 'all 1');
  show(<Movies count={120} titles={titles.toSpliced(46, 0, 'all 1')} />);
  expect(focused()).toBe('all 1');
  expect(top()).toBeGreaterThanOrEqual(0);
  expect(top()).toBeLessThanOrEqual(600 - ROW + 20);
});

test('no row stays under the small player, not even the last one', async () => {
  begin(<Movies count={50} />);
  await expect.poll(focused).toBe('all 0');
  show(<Movies count={50} coveredBelow={200} isMiniPlayerShown />);
  await new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  press(...Array(9).fill('ArrowDown'));
  expect(focused()).toBe('all 45');
  expect(document.activeElement?.getBoundingClientRect().bottom).toBeLessThanOrEqual(400);
});

test('left at the edge opens the drawer, but not with the press that leads there', async () => {
  const opened: boolean[] = [];
  begin(<Movies count={50} onLeft={(opensDrawer) => opened.push(opensDrawer)} />);
  await expect.poll(focused).toBe('all 0');
  press('ArrowRight', 'ArrowLeft', 'ArrowLeft');
  expect(opened).toEqual([false, false]);
  await expect.poll(() => screen.grid.canOpenDrawerFromLeft()).toBe(true);
  screen.leaveGrid();
  expect(screen.grid.canOpenDrawerFromLeft()).toBe(false);
});

test('focus returns to a far tile at once, and another category begins at its start', async () => {
  begin(<Movies count={60_000} />);
  await expect.poll(focused).toBe('all 0');
  flushSync(() => screen.requestFocus('all 40003'));
  await expect.poll(focused).toBe('all 40003');
  expect(top()).toBeCloseTo(0.3 * (600 - ROW), 0);
  expect(getTvFocusMemory().lastFocusedElementByScreen.get('movies')).toBe('all 40003');
  show(<Movies count={60} category="drama" />);
  expect(focused()).toBeUndefined();
  flushSync(() => screen.requestFocus());
  await expect.poll(focused).toBe('drama 0');
  expect(top()).toBe(0);
});
