/*
 * Checks in a real browser how the focusable parts of the kit answer the remote: focus is visible
 * and moves nothing, lists keep the focused item and its ring in view, and an empty scene takes
 * focus once. Each test renders into a fresh page 400 pixels wide, moves the focus, then reads
 * positions and computed styles. The native modules are installed before the dynamic imports, so
 * that the kit loads as on Android TV.
 */
import { createRef } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { installNativeModules } from '../native/nativeModules';
import type { TvEmptySceneHandle } from './frames/TvEmptyScene';

installNativeModules({ deviceFacts: androidTv() });
const { ThemeProvider } = await import('../core/theme/ThemeProvider');
const { pressRemoteKey, Text, View } = await import('../ui/ui');
const kit = await import('./kit');
const { TvCatalogGrid } = await import('./lists/TvCatalogGrid');
const {
  FocusableButton,
  FocusableCard,
  MediaCategoryRow,
  SettingsTextInput,
  TvChannelCard,
  TvFocusableSurface,
} = kit;

// What a focused element draws around itself.
const RING = 5;

let root: ReturnType<typeof createRoot>;
const page = () => document.querySelector('[data-testid=page]') as HTMLElement;
/**
 * The content is in place when this returns, so it can be measured at once. A second call in a
 * test updates the same root, and elements that keep their type and key also keep their focus.
 */
const show = (content: React.ReactNode) =>
  flushSync(() => root.render(<ThemeProvider>{content}</ThemeProvider>));
beforeEach(() => {
  const element = document.body.appendChild(document.createElement('div'));
  element.dataset.testid = 'page';
  element.style.width = '400px';
  root = createRoot(element);
});
// The page is found by its test id, so one left behind by an earlier test would be found first.
afterEach(() => {
  root.unmount();
  page().remove();
});

const focused = () => document.activeElement?.ariaLabel;
/** Focus moves when the running code has ended. */
const focus = async (label: string) => {
  byLabel(label).focus();
  await Promise.resolve();
};
/**
 * Gives the first match in document order, which matters where two elements share a label, as
 * "button" does below. The cast hides a null, so an unknown label fails at the first use of the
 * result.
 */
const byLabel = (label: string) =>
  page().querySelector<HTMLElement>(`[aria-label="${label}"]`) as HTMLElement;

const fieldColors = {
  backgroundColor: '#111',
  borderColor: '#333',
  focusedBorderColor: '#f00',
  textColor: '#fff',
};

test('whatever takes focus shows it, and nothing on the screen moves', async () => {
  show(
    <>
      <FocusableButton label="button" />
      <FocusableButton label="ghost" variant="ghost" />
      <FocusableButton disabled label="disabled button" />
      <FocusableCard accessibilityLabel="card">
        <Text>Card</Text>
      </FocusableCard>
      {(['tile', 'poster', 'row', 'button', 'overlayAction'] as const).map((variant) => (
        <TvFocusableSurface key={variant} accessibilityLabel={variant} variant={variant}>
          <Text>{variant}</Text>
        </TvFocusableSurface>
      ))}
      <TvFocusableSurface accessibilityLabel="disabled tile" disabled />
      <MediaCategoryRow title="category" count={12} isSelected />
      <TvChannelCard title="channel" progress={150} />
      <SettingsTextInput {...fieldColors} placeholder="field" />
    </>,
  );
  // Takes in every element of the page, not just the focusable ones, so a neighbour that is pushed
  // aside by a wider border is noticed too.
  const all = () => Array.from(page().querySelectorAll<HTMLElement>('*'));
  const places = () => all().map((element) => JSON.stringify(element.getBoundingClientRect()));
  const look = (element: Element) => {
    const { borderColor, outlineStyle, opacity } = getComputedStyle(element);
    return `${borderColor} ${outlineStyle} ${opacity}`;
  };
  const before = places();
  await focus('button');
  const seen: (string | null | undefined)[] = [];
  // Down is pressed after each pass. Once it no longer moves the focus, the active element equals
  // the previous one and the loop ends, so the last element is counted once.
  for (
    let previous: Element | null = null;
    document.activeElement !== previous;
    pressRemoteKey('ArrowDown')
  ) {
    previous = document.activeElement as Element;
    seen.push(focused());
    expect(places(), `${focused()} has focus`).toEqual(before);
    // The first colour is the one the kit's own parts show, the second is the #f00 given to the
    // field. Full opacity is asked of the disabled button as well.
    expect(look(previous), `${focused()} shows it`).toMatch(/^rgb\((232, 93, 28|255, 0, 0)\) solid 1$/);
  }
  // The disabled button is among the stops, while the disabled tile is passed over.
  expect(seen).toEqual([
    'button',
    'ghost',
    'disabled button',
    'card',
    ...['tile', 'poster', 'row', 'button', 'overlayAction'],
    'category',
    'channel',
    'field',
  ]);
});

test('a surface whose caller follows the focus lights up for the caller alone', async () => {
  // The keys keep both elements across the two renders, so the real focus stays on "a" while the
  // lit one changes to "b".
  const surface = (focusedName: string) =>
    ['a', 'b'].map((name) => (
      <TvFocusableSurface
        key={name}
        accessibilityLabel={name}
        authoritativeFocus
        focused={name === focusedName}
      />
    ));
  const lit = () => ['a', 'b'].filter((name) => getComputedStyle(byLabel(name)).outlineStyle === 'solid');
  show(surface('none'));
  await focus('a');
  // "a" has the real focus but stays dark, since the caller named neither of the two.
  expect([focused(), lit()]).toEqual(['a', []]);
  show(surface('b'));
  expect([focused(), lit()]).toEqual(['a', ['b']]);
});

test('a rail opens at its item before anything is measured, and keeps its gutter beside what has focus', async () => {
  const { TvPosterRail } = kit;
  show(
    <TvPosterRail
      data={Array.from({ length: 40 }, (_, index) => `item ${index}`)}
      initialScrollIndex={3}
      itemWidth={120}
      keyExtractor={(name) => name}
      renderItem={({ item }) => (
        <TvFocusableSurface accessibilityLabel={item} style={{ width: 110, height: 80 }} />
      )}
      title="Rail"
    />,
  );
  const edges = () => {
    const { left, right } = document.activeElement?.getBoundingClientRect() ?? {};
    return [focused(), left, right];
  };
  // Positions count from the window, so the left edge of the page is added to each expected value.
  const start = page().getBoundingClientRect().left;
  await focus('item 3');
  // The tile begins 12 pixels in and is 110 wide, so it ends at 122. A rail scrolled to the very
  // edge of the item would give 0 and 110.
  expect(edges()).toEqual(['item 3', start + 12, start + 122]);
  // Only the number of presses counts; the values name the items that are reached.
  for (const _ of [4, 5, 6]) pressRemoteKey('ArrowRight');
  // The same 12 pixels now stay free on the right: 400 - 12 - 110 = 278 for the left edge and 388
  // for the right one.
  expect(edges()).toEqual(['item 6', start + 400 - 12 - 110, start + 400 - 12]);
});

test('lists show what has focus with its whole ring, also at their edges', async () => {
  const { MediaCategoryList } = kit;
  const names = Array.from({ length: 40 }, (_, index) => `item ${index}`);
  const items = { data: names, keyExtractor: (name: string) => name };
  const height = 500;
  show(
    <View style={{ height }}>
      <MediaCategoryList
        {...items}
        compact
        renderItem={({ item }) => <MediaCategoryRow title={item} />}
        title="Categories"
      />
    </View>,
  );
  await checkRings();
  show(
    <View style={{ height }}>
      <TvCatalogGrid
        {...items}
        categoryKey={null}
        columnGap={4}
        contentPadding={8}
        contentPaddingBottom={12}
        drawDistance={height}
        estimatedListSize={{ width: 400, height }}
        hasMore={false}
        isMiniPlayerShown={false}
        itemSize={108}
        listRef={null}
        loadMore={() => {}}
        numColumns={3}
        renderItem={({ item }) => <TvFocusableSurface accessibilityLabel={item} style={{ height: 100 }} />}
      />
    </View>,
  );
  await checkRings();

  async function checkRings() {
    await focus('item 0');
    let list = byLabel('item 0');
    // Climbs from the item to the nearest ancestor that scrolls vertically, whose box is what cuts
    // off a ring.
    while (getComputedStyle(list).overflowY !== 'auto') list = list.parentElement as HTMLElement;
    const bounds = list.getBoundingClientRect();
    // The grid has 40 items in 3 columns, so 14 rows. Twenty presses are more than the 13 steps to
    // its last row, and the way back meets the top edge too.
    for (const key of [...Array(20).fill('ArrowDown'), ...Array(20).fill('ArrowUp')]) {
      pressRemoteKey(key);
      const { top = 0, bottom = 0 } = document.activeElement?.getBoundingClientRect() ?? {};
      // The smaller of the gaps above and below. In a list 500 high, a tile of 100 that stands 8
      // below the top has gaps of 8 and 392, so its room is 8 and a ring of 5 fits.
      const room = Math.min(top - bounds.top, bounds.bottom - bottom);
      expect(room, `${key} to ${focused()}`).toBeGreaterThanOrEqual(RING);
    }
  }
});

test('an empty scene takes the focus to its action once, however often it is asked', async () => {
  const { TvEmptyScene } = kit;
  const scene = createRef<TvEmptySceneHandle>();
  show(
    <>
      <FocusableButton label="before" />
      <TvEmptyScene ref={scene} actionLabel="Search" icon="search" onAction={() => {}} title="Nothing" />
    </>,
  );
  await focus('before');
  const events: string[] = [];
  // Added after "before" took the focus, so that event is not recorded. focusin is used because it
  // bubbles up to the page, which focus does not.
  page().addEventListener('focusin', () => events.push(focused() ?? ''));
  scene.current?.focusAction();
  await expect.poll(focused).toBe('Search');
  // Asked again while the action already has the focus. A request that stayed open could pull the
  // focus back after the key press and add a second "Search" to the events.
  scene.current?.focusAction();
  pressRemoteKey('ArrowUp');
  expect(events).toEqual(['Search', 'before']);
});
