/*
 * Runs the live tab, the poster tab and the player's drawer on a staged library and checks which
 * category is selected after the list of categories changes. Each hook is wrapped to return the
 * same Shown shape, and Probe keeps the latest result in shown, which the tests poll. A test first
 * sets categories or bare, then calls publish with a new number to raise the catalog revision.
 * These variables belong to the module, so the tests must not run at the same time.
 */
import { type ReactNode, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { installShellDevice } from '../../tests/stage/installShellDevice';

// The device has to be in place before the stages and hooks are evaluated. Static imports would
// run ahead of this call, hence the awaited ones below.
installShellDevice(androidTv());
const { ShellStage } = await import('../../tests/stage/ShellStage');
const { LibraryStage } = await import('../../tests/stage/LibraryStage');
const { usePlayerChannelDrawerController } = await import('../player/live/usePlayerChannelDrawerController');
const { useLiveChannelController } = await import('../screens/live/useLiveChannelController');
const { usePosterCategory } = await import('../screens/posters/usePosterCategory');

const NONE: readonly string[] = [];

interface Shown {
  titles: string[];
  selected: string | undefined;
  hasItems?: boolean;
  select(title: string): void;
}

function useLiveTab(): Shown {
  const tab = useLiveChannelController({
    isActive: true,
    initialSelectedGroup: undefined,
    onSelectedGroupChange() {},
  });
  const titles = tab.groups.map(({ title }) => title);
  const hasItems = tab.selectedItems.length > 0;
  return { titles, selected: tab.selectedGroup, hasItems, select: tab.setSelectedGroup };
}

function usePosters(): Shown {
  const tab = usePosterCategory('movie', true);
  const titles = tab.groups.map(({ title }) => title);
  const hasItems = tab.titles.length > 0;
  return { titles, selected: tab.selectedGroupMeta?.title, hasItems, select: tab.select };
}

/**
 * The drawer selects by group instead of by title, so a title passed to select must be among its
 * groups at that moment.
 */
function usePlayerDrawer(): Shown {
  const drawer = usePlayerChannelDrawerController({
    active: true,
    currentChannels: [],
    currentChannel: null,
    currentCategoryTitle: null,
    playingId: undefined,
    includeAdult: false,
    lockedChannels: NONE,
    onLiveChannelSelected() {},
    playStream: () => true,
    showChannelSwitchBriefly() {},
  });
  const groups = drawer.categoryGroups;
  return {
    titles: groups.map(({ title }) => title),
    selected: drawer.selectedCategoryTitle,
    select: (title) => drawer.handleDrawerCategorySelect(groups.find((group) => group.title === title)!),
  };
}

const news = (owner: string, categoryId: string) => ({
  ...{ categoryId, name: 'News', count: 1, isAdult: false },
  ...{ providerId: owner.toLowerCase(), providerName: owner },
});
/**
 * Id 1 occurs under both providers, so neither the name nor the id alone tells these categories
 * apart.
 */
const ALL = [news('North', '1'), news('South', '1'), news('South', '2'), news('South', '3')];

let categories = ALL;
/** The ids of categories of which everything is hidden or locked. */
let bare = ['1', '2', '3'];
/**
 * Serves channels and movies alike: one item for a category, or none if bare lists it, whatever
 * count the category claims.
 */
const queryItems = async ({ categoryId = '' } = {}) =>
  bare.includes(categoryId) ? [] : [{ id: categoryId, libraryKey: categoryId, name: 'Any' }];
let publish = (_: number) => {};
let shown: Shown;

function Stage({ children }: { children: ReactNode }) {
  const [catalogRevision, setRevision] = useState(0);
  // Hands the setter to the tests. React skips an update to the same number, so each call within a
  // test needs a new one.
  publish = setRevision;
  const access = {
    catalogRevision,
    listCategories: async () => categories,
    queryLiveChannels: queryItems,
    queryMovies: queryItems,
  };
  return <LibraryStage access={access as never}>{children}</LibraryStage>;
}

function Probe({ use }: { use(): Shown }) {
  shown = use();
  return null;
}

function open(use: () => Shown) {
  const root = createRoot(document.createElement('div'));
  flushSync(() =>
    root.render(
      <ShellStage profiles={[]}>
        <Stage>
          <Probe use={use} />
        </Stage>
      </ShellStage>,
    ),
  );
  return root;
}

test.each([
  ['live tab', useLiveTab],
  ['tab of posters', usePosters],
  ['drawer of the player', usePlayerDrawer],
])(
  'the %s stays in its category when that is called differently, since others were hidden',
  async (_, use) => {
    categories = ALL;
    const root = open(use);
    await expect
      .poll(() => shown.titles)
      .toEqual(['News · North', 'News · South', 'News · South 2', 'News · South 3']);
    flushSync(() => shown.select('News · South 2'));

    // Without South's first category the titles move up: id 2, chosen as "News · South 2", is now
    // "News · South", and its old title belongs to id 3. A selection that followed the title would
    // end up in the wrong category.
    categories = ALL.toSpliced(1, 1);
    flushSync(() => publish(1));
    await expect.poll(() => shown.titles).toEqual(['News · North', 'News · South', 'News · South 2']);
    await expect.poll(() => shown.selected).toBe('News · South');
    // With a single category left the suffix goes, and it returns below with North's. The
    // selection has to stay on id 2 through both changes.
    categories = [news('South', '2')];
    flushSync(() => publish(2));
    await expect.poll(() => shown.titles).toEqual(['News']);
    await expect.poll(() => shown.selected).toBe('News');
    categories = [news('North', '1'), news('South', '2')];
    flushSync(() => publish(3));
    await expect.poll(() => shown.selected).toBe('News · South');
    root.unmount();
  },
);

test.each([
  ['live tab', useLiveTab],
  ['tab of posters', usePosters],
])('the %s begins in the first category that shows anything, and stays there', async (_, use) => {
  // The name doubles as the category id here, so bare can list categories by name.
  const category = (name: string, count: number) => ({ ...news('North', name), name, count });
  // Empty has a count of 0, while Hidden claims two items but its query returns none. Both have to
  // be passed over for Full.
  categories = [category('Empty', 0), category('Hidden', 2), category('Full', 2)];
  bare = ['Empty', 'Hidden'];
  const root = open(use);
  await expect.poll(() => shown.selected).toBe('Full');
  // New comes first and has an item, yet a category that is already selected must not give way to
  // it.
  categories = [category('New', 1), ...categories];
  flushSync(() => publish(1));
  await expect.poll(() => shown.titles).toContain('New');
  await expect.poll(() => shown.selected).toBe('Full');
  flushSync(() => shown.select('Empty'));
  await expect.poll(() => shown.selected).toBe('Empty');
  flushSync(() => shown.select('Full'));
  // Full has to be seen with items before it is emptied. Otherwise this would be the choice of an
  // empty category, which is to stay selected, as Empty did above.
  await expect.poll(() => shown.hasItems).toBe(true);
  // Full is emptied in both respects: its query returns nothing and its count drops to 0. New is
  // then the first category with an item.
  bare = ['Empty', 'Hidden', 'Full'];
  categories = categories.map((each) => (each.name === 'Full' ? { ...each, count: 0 } : each));
  flushSync(() => publish(2));
  // A refresh has emptied it.
  await expect.poll(() => shown.selected).toBe('New');
  root.unmount();
});
