/*
 * Runs the library editor against an imported catalogue, real customisation and collections
 * controllers and the storage, with stubs for the remaining services. One import of live channels
 * serves all tests, while favourites and customisation are cleared before each test and setUp
 * builds fresh controllers. The helpers reduce an editor call to its titles or its status and fill
 * in the current revision unless a move is given an older one.
 */
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { FAVORITES_STORAGE_KEY, LIBRARY_CUSTOMIZATION_STORAGE_KEY } from '../../core/storage/storageKeys';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import * as catalogueReads from '../catalogue/catalogueReads';
import { beginProviderLibraryImport } from '../catalogue/importSession';
import { CollectionsController } from '../collections/CollectionsController';
import { LibraryCustomizationController } from '../customization/LibraryCustomizationController';
import { IdentityMoves } from '../playlistChanges/IdentityMoves';
import { FavoritesPageEditor } from './FavoritesPageEditor';
import { LibraryEditor } from './LibraryEditor';
import type { LibraryEditorScope } from './libraryEditorTypes';

/**
 * The tests read only a few of these channels at a time, yet expect the category count and the
 * stored order to cover all 1,200.
 */
const CHANNELS_IN_NEWS = 1200;

beforeAll(async () => {
  const session = await beginProviderLibraryImport('p', { section: 'live' });
  await session.insertCategoriesBatch('live', [
    { categoryId: 'news', name: 'News' },
    { categoryId: 'late', name: 'Late', isAdult: true },
    { categoryId: 'kids', name: 'Kids' },
  ]);
  const news = Array.from({ length: CHANNELS_IN_NEWS }, (_, index) => ({
    id: `${index}`,
    name: `News ${index}`,
    url: `http://h/${index}`,
    categoryId: 'news',
    providerOrder: index,
  }));
  // The late channel has no adult flag of its own; only its category is marked, so its lock must
  // come from there. The identifier a:b contains the separator of library keys and has to appear
  // encoded in them.
  const others = [
    { id: 'late', name: 'Late', url: 'http://h/late', categoryId: 'late', providerOrder: 5000 },
    {
      id: 'a:b',
      name: 'Kids',
      url: 'http://h/kids',
      categoryId: 'kids',
      providerOrder: 5001,
      logo: 'kids.png',
    },
  ];
  await session.insertChannelsBatch([...news, ...others]);
  await session.commit({ section: 'live' });
});

// The catalogue is left alone; only what the tests themselves write is removed, so a check of the
// storage sees no earlier writes.
beforeEach(() => AsyncStorage.removeMany([FAVORITES_STORAGE_KEY, LIBRARY_CUSTOMIZATION_STORAGE_KEY]));

/**
 * Both editors share one queue, one customisation and one adult state, so a change through either
 * is seen by the other. Passing other reads lets a test count catalogue calls.
 */
function setUp(reads = catalogueReads) {
  // A mutable object, because the services read it at each call: a test unlocks adult content by
  // assignment, without building the editor again.
  const state = { isAdultUnlocked: false };
  const runProviderMutation = createAsyncMutationQueue();
  const getCurrentProfileId = () => 'p';
  const customization = new LibraryCustomizationController({
    getCurrentProfileId,
    runProviderMutation,
    reads,
  });
  const services = {
    getCurrentProfileId,
    runProviderMutation,
    customization,
    isAdultLocked: () => !state.isAdultUnlocked,
    resolveCollectionItemAdultFlag: async () => false,
    isMarkedAdult: () => false,
    getMovesOfPlaying: () => new IdentityMoves([]),
    onPersistenceError: () => {},
    isCollectionItemInVisibleScope: () => true,
    isFavoriteHidden: async () => false,
  };
  const collections = new CollectionsController(services);
  // Null means that nothing is stored, so the controllers start without favourites, orders or
  // hidden targets.
  void customization.loadLibraryCustomizationFromStorage({ libraryCustomizationJson: null });
  void collections.loadCollectionsFromStorage({ favoritesJson: null, recentlyWatchedJson: null });
  const favoriteEditor = new FavoritesPageEditor({ ...services, collections });
  const editor = new LibraryEditor({
    getProfiles: () => [{ id: 'p', name: 'Home' }],
    isAdultUnlocked: () => state.isAdultUnlocked,
    getFavoriteEditor: () => favoriteEditor,
    runProviderMutation,
    reads,
    customization,
  });
  const titles = async (scope: LibraryEditorScope, offset?: number, size?: number) =>
    (await editor.readPage(scope, offset, size)).rows.map(({ title }) => title);
  const move = async (
    scope: LibraryEditorScope,
    targetKey: string,
    beforeKey: string | null,
    revision?: number,
  ) => {
    const expectedRevision = revision ?? customization.getLibraryRevision();
    return (await editor.moveBefore({ scope, targetKey, beforeKey, expectedRevision })).status;
  };
  // The favorite is typed unknown so that a test can also send a string, which the editor must
  // refuse.
  const star = async (scope: LibraryEditorScope, targetKey: string, favorite: unknown) => {
    const request = { scope, targetKey, favorite: favorite as boolean };
    return (await editor.setFavorite({ ...request, expectedRevision: customization.getLibraryRevision() }))
      .status;
  };
  return { state, customization, collections, editor, titles, move, star };
}

const categories = { kind: 'categories', providerId: 'p', section: 'live' } as const;
/**
 * Category keys in the editor begin with the provider, whereas the customisation stores them
 * without it: p:live:category:news here is live:category:news there.
 */
const itemsOf = (category: string) =>
  ({ kind: 'items', providerId: 'p', section: 'live', categoryKey: `p:live:category:${category}` }) as const;

test('categories are listed as the user sees them, and counted whole', async () => {
  const { state, customization, editor, titles } = setUp();
  // Late is adult by its category and locked, so two of the three categories remain.
  expect(await editor.readPage(categories)).toEqual({
    revision: 0,
    total: 2,
    nextOffset: null,
    rows: [
      { key: 'p:live:category:news', title: 'News', count: CHANNELS_IN_NEWS, isAdult: false },
      { key: 'p:live:category:kids', title: 'Kids', count: 1, isAdult: false },
    ],
  });
  state.isAdultUnlocked = true;
  await customization.hideLibraryTarget({
    type: 'category',
    section: 'live',
    categoryKey: 'live:category:news',
  });
  expect(await titles(categories)).toEqual(['Late', 'Kids']);
  // A category that does not exist and a provider without a profile both end in a null snapshot,
  // hence the same error.
  await expect(editor.readPage(itemsOf('none'))).rejects.toThrow('Invalid library scope');
  await expect(editor.readPage({ ...categories, providerId: 'q' })).rejects.toThrow('Invalid library scope');
});

test('a move goes past hidden rows and is refused on an old page', async () => {
  const { customization, titles, move } = setUp();
  const news = itemsOf('news');
  const key = (index: number) => `p:live:${index}`;
  await customization.hideLibraryTarget({ type: 'item', section: 'live', itemId: '1' });
  const revision = customization.getLibraryRevision();
  // Channel 2 already stands directly before channel 3, so the order stays the same and the
  // revision taken above still holds for the next move.
  expect(await move(news, key(2), key(3))).toBe('unchanged');
  expect(await move(news, key(0), key(2))).toBe('applied');
  // The move before this one raised the revision, so the number noted earlier no longer fits.
  expect(await move(news, key(0), key(2), revision)).toBe('conflict');
  expect(await move(news, key(1199), key(0))).toBe('applied');
  expect(await titles(news, 0, 3)).toEqual(['News 1199', 'News 0', 'News 2']);
  const order =
    customization.libraryCustomizationRef.current.profiles.p?.live.itemOrderByCategory['live:category:news'];
  // From 0, 1, 2 the first move gives 1, 0, 2, and the second puts 1199 before 0: 1, 1199, 0, 2.
  // The hidden 1 keeps its place in the stored order while the page skips it.
  expect([order?.length, order?.slice(0, 4)]).toEqual([CHANNELS_IN_NEWS, ['1', '1199', '0', '2']]);

  // A hidden row can be neither moved nor used as the place to move to, and an item key is no row
  // among the categories.
  expect(await move(news, key(1), null)).toBe('invalid');
  expect(await move(news, key(0), key(1))).toBe('invalid');
  expect(await move(categories, key(0), null)).toBe('invalid');
  expect(await move(categories, 'p:live:category:kids', 'p:live:category:news')).toBe('applied');
  expect(await titles(categories)).toEqual(['Kids', 'News']);
});

test('one statement reads a category, in the order in which its tab shows it', async () => {
  const session = await beginProviderLibraryImport('p', { section: 'movie' });
  // 7 and 1,100 have no common factor, so the identifiers are all distinct but not in sequence.
  // Names repeat after 90 films and the provider order has only four values, so many films tie and
  // the whole sorting rule is compared, not just its first step.
  await session.insertMoviesBatch(
    Array.from({ length: 1_100 }, (_, index) => ({
      id: `${(index * 7) % 1_100}`,
      name: `Film ${index % 90}`,
      streamUrl: `http://h/${index}`,
      categoryId: 'all',
      providerOrder: index % 4,
    })),
  );
  await session.commit({ section: 'movie' });
  const listCategoryItems = vi.fn(catalogueReads.listCategoryItems);
  const { editor, customization, move } = setUp({ ...catalogueReads, listCategoryItems });
  const films = {
    kind: 'items',
    providerId: 'p',
    section: 'vod',
    categoryKey: 'p:vod:category:all',
  } as const;
  const shown = await catalogueReads.queryMovies('p', {
    categoryId: 'all',
    includeAdult: true,
    limit: 2_000,
  });
  const keys: string[] = [];
  // Follows nextOffset in steps of 100 until it is null, which must yield all 1,100 films.
  for (let offset: number | null = 0; offset !== null; ) {
    const page = await editor.readPage(films, offset, 100);
    keys.push(...page.rows.map(({ key }) => key));
    offset = page.nextOffset;
  }
  expect(keys).toEqual(shown.map(({ id }) => `p:movie:${id}`));
  expect(await move(films, keys[1_000]!, keys[0]!)).toBe('applied');
  const moved = await editor.readPage(films, 0, 2);
  expect(moved.rows.map(({ key }) => key)).toEqual([keys[1_000], keys[0]]);
  // The pages, the move and the page after it share one read, because the move only rearranges the
  // cached snapshot.
  expect(listCategoryItems).toHaveBeenCalledTimes(1);

  await customization.moveLibraryItem('vod', keys[1_099]!, 'vod:category:all', 'start');
  // Counted before the next page is read, so the second call comes from the customisation's own
  // move, which uses the same reads.
  expect(listCategoryItems).toHaveBeenCalledTimes(2);
  const page = await editor.readPage(films, 0, 3);
  expect(page.rows.map(({ key }) => key)).toEqual([keys[1_099], keys[1_000], keys[0]]);
});

test('a read fails when the library changes under it, and is not remembered', async () => {
  const { customization, editor, titles } = setUp();
  // The read starts at once and notes the revision before its first wait. Invalidating in the same
  // turn makes the comparison at its end fail.
  const reading = expect(editor.readPage(categories)).rejects.toThrow('Library changed; reload the page');
  customization.invalidateLibrary();
  await reading;
  // What the failed read left in the cache bears the old revision, so this read builds a new
  // snapshot.
  expect(await titles(categories)).toEqual(['News', 'Kids']);
});

test('favourites are set from what the library knows of the item', async () => {
  const { state, collections, customization, titles, star } = setUp();
  const kids = itemsOf('kids');
  expect(await star(kids, 'p:live:a%3Ab', true)).toBe('applied');
  expect(collections.favoritesRef.current).toEqual([
    {
      id: 'p:live:a%3Ab',
      libraryKey: 'p:live:a%3Ab',
      providerId: 'p',
      providerName: 'Home',
      providerItemId: 'a:b',
      type: 'live',
      name: 'Kids',
      icon: 'kids.png',
      categoryId: 'kids',
      isAdult: false,
      addedAt: expect.any(Number),
    },
  ]);
  expect(await star(kids, 'p:live:a%3Ab', true)).toBe('unchanged');
  expect(await titles({ kind: 'favorites' })).toEqual(['Kids']);

  // In order: a key with a lower-case escape, a string in place of a boolean, a scope without
  // items, the wrong category, a key that is not a favourite, a locked adult channel and an
  // unknown channel. A refusal leaves the revision alone, so all seven can be sent together.
  const refused = await Promise.all([
    star(kids, 'p:live:a%3ab', false),
    star(kids, 'p:live:a%3Ab', 'false'),
    star(categories, 'p:live:a%3Ab', false),
    star(itemsOf('news'), 'p:live:a%3Ab', false),
    star({ kind: 'favorites' }, 'p:live:0', true),
    star(itemsOf('late'), 'p:live:late', true),
    star(itemsOf('news'), 'p:live:none', true),
  ]);
  expect(new Set(refused)).toEqual(new Set(['invalid']));

  state.isAdultUnlocked = true;
  expect(await star(itemsOf('late'), 'p:live:late', true)).toBe('applied');
  await customization.hideLibraryTarget({ type: 'item', section: 'live', itemId: 'late' });
  // A hidden item is refused even for removal, since the favourite is looked up as the user sees
  // it.
  expect(await star({ kind: 'favorites' }, 'p:live:late', false)).toBe('invalid');
  expect(await star({ kind: 'favorites' }, 'p:live:a%3Ab', false)).toBe('applied');
});

test('a guard stops a change right before it is stored', async () => {
  const { customization, editor } = setUp();
  // Keeps the expected failure out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  let calls = 0;
  const moving = editor.moveBefore(
    {
      scope: categories,
      targetKey: 'p:live:category:kids',
      beforeKey: 'p:live:category:news',
      expectedRevision: 0,
    },
    () => {
      // Lets calls pass until the change already shows as a new revision.
      calls += 1;
      if (customization.getLibraryRevision() > 0) throw new Error('page closed');
    },
  );
  await expect(moving).rejects.toThrow('page closed');
  // Two calls come from moveBefore, at its start and after the snapshot, and the other two from
  // editSection. Afterwards the change that had shown is gone again and the storage is still
  // empty.
  expect(calls).toBe(4);
  expect(customization.libraryCustomizationRef.current.profiles).toEqual({});
  expect(await AsyncStorage.getItem(LIBRARY_CUSTOMIZATION_STORAGE_KEY)).toBeNull();
});
