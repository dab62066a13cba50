/*
 * Drives CollectionsController together with the customisation that keeps the favourite order and
 * the editor that pages through favourites. The setUp function joins them through one mutation
 * queue and a mutable state object that answers for the adult lock and the library. Tests change
 * the lists through the controller, then compare what it holds, what it publishes and the JSON in
 * storage. Storage outlives the controllers, so a second setUp acts as a restart, and the three
 * keys are emptied before each test. Failing writes are made by replacing keyValueStore.setMany.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import {
  LIBRARY_CUSTOMIZATION_STORAGE_KEY as CUSTOMIZATION,
  FAVORITES_STORAGE_KEY as FAVORITES,
  RECENTLY_WATCHED_KEY as RECENT,
} from '../../core/storage/storageKeys';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { clock } from '../../native/clock';
import { keyValueStore } from '../../native/keyValueStore';
import type { CollectionItem } from '../collectionTypes';
import { LibraryCustomizationController } from '../customization/LibraryCustomizationController';
import { FavoritesPageEditor } from '../editor/FavoritesPageEditor';
import type { LibraryReads } from '../libraryReads';
import { takeOver } from '../persistence/takeOver';
import { IdentityMoves } from '../playlistChanges/IdentityMoves';
import { CollectionsController } from './CollectionsController';
import { visibleCollectionItems } from './visibleCollectionItems';

function setUp() {
  const state = {
    isAdultLocked: false,
    adultIds: new Set<string>(),
    judged: [] as string[],
    errors: [] as string[],
  };
  // Shared by both controllers and the editor, so their changes run in one order. Tests put a
  // reset or a migration into the same queue to make later changes wait behind it.
  const runProviderMutation = createAsyncMutationQueue();
  const getCurrentProfileId = () => 'p';
  const customization = new LibraryCustomizationController({
    getCurrentProfileId,
    runProviderMutation,
    reads: {} as LibraryReads,
  });
  const services = {
    getCurrentProfileId,
    runProviderMutation,
    customization,
    // Read through a function, so that a test can turn the lock on or off after the controllers
    // exist.
    isAdultLocked: () => state.isAdultLocked,
    async resolveCollectionItemAdultFlag({ providerItemId }: CollectionItem) {
      // Records whom the library was asked about. Items with isAdult set never get here from the
      // controller, which answers for them itself.
      state.judged.push(providerItemId);
      return state.adultIds.has(providerItemId);
    },
    getMovesOfPlaying: () => new IdentityMoves([]),
    isMarkedAdult: ({ isAdult }: CollectionItem) => isAdult === true,
    onPersistenceError: (message: string) => void state.errors.push(message),
  };
  const collections = new CollectionsController(services);
  // Until storage counts as read, a change to the lists returns without doing anything. With null
  // for both lists the collections have nothing to wait for, so they are active before setUp
  // returns.
  void customization.loadLibraryCustomizationFromStorage({ libraryCustomizationJson: null });
  void collections.loadCollectionsFromStorage({ favoritesJson: null, recentlyWatchedJson: null });
  const editor = new FavoritesPageEditor({
    ...services,
    collections,
    isCollectionItemInVisibleScope: () => true,
    isFavoriteHidden: async () => false,
  });
  return { state, customization, collections, editor, runProviderMutation };
}

/**
 * In profile p the default type gives the key p:live:a for id a, while vod, as watched uses, gives
 * p:movie:a.
 */
const favorite = (id: string, addedAt = 1, type: 'live' | 'vod' = 'live') => ({
  id,
  type,
  name: id,
  addedAt,
});
const watched = (id: string, lastWatchedAt = 1) => ({ id, type: 'vod', name: id, lastWatchedAt }) as const;
/**
 * Joined in list order, newest first: adding a and then b reads as ba.
 */
const idsOf = (items: { providerItemId: string }[]) =>
  items.map(({ providerItemId }) => providerItemId).join('');
const stored = async (key: string) => JSON.parse((await AsyncStorage.getItem(key)) ?? 'null');

beforeEach(async () => {
  // Must come first, or it would undo the console spy of the next line too. It also ends a setMany
  // that an earlier test left failing.
  vi.restoreAllMocks();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await AsyncStorage.removeMany([FAVORITES, RECENT, CUSTOMIZATION]);
});

test('favourites change at once and survive a restart', async () => {
  const { collections, customization } = setUp();
  await collections.addFavorite(favorite('a', 1));
  await collections.addFavorite(favorite('b', 2));
  expect(customization.getLibraryRevision()).toBe(2);
  await collections.addFavorite(favorite('b', 3));
  // Adding b again leaves the list as it is, so nothing is published and the revision stays at 2.
  // A needless step would turn open editor pages stale.
  expect(customization.getLibraryRevision()).toBe(2);
  // A change of one list is written under that list's own key, hence null for the watched items.
  expect([collections.isFavorite('p:live:a'), await stored(RECENT)]).toEqual([true, null]);

  const reopened = setUp().collections;
  const favoritesJson = await AsyncStorage.getItem(FAVORITES);
  await reopened.loadCollectionsFromStorage({ favoritesJson, recentlyWatchedJson: null });
  expect(reopened.published.get().favorites).toEqual(collections.favoritesRef.current);
});

test('an order made by the user follows the list, in the same batch', async () => {
  const { collections, customization } = setUp();
  await collections.addFavorite(favorite('a'));
  customization.publishPersistedLibraryCustomization({ favoriteOrder: ['p:live:a'] });
  const batches = vi.spyOn(keyValueStore, 'setMany');
  await collections.addFavorite(favorite('b'));
  // The order grows from a to a, b along with the list, so everything goes through the snapshot
  // key. One call with all three keys means that list and order cannot be stored apart.
  expect(batches.mock.calls.map(([entries]) => Object.keys(entries))).toEqual([
    [FAVORITES, RECENT, CUSTOMIZATION],
  ]);
  expect((await stored(CUSTOMIZATION)).favoriteOrder).toEqual(['p:live:a', 'p:live:b']);

  batches.mockRejectedValueOnce(new Error('full'));
  await expect(collections.removeFavorite('p:live:a')).rejects.toThrow('full');
  // Both return together: the list to ba and the order to a, b. The order appends new favourites,
  // while the list puts them in front.
  expect(idsOf(collections.favoritesRef.current)).toBe('ba');
  expect(customization.libraryCustomizationRef.current.favoriteOrder).toEqual(['p:live:a', 'p:live:b']);

  await collections.removeProviderFavoritesNow('p');
  expect((await stored(CUSTOMIZATION)).favoriteOrder).toEqual([]);
});

test('a failed write is taken back and reported', async () => {
  const { collections, state } = setUp();
  await collections.addRecentlyWatched(watched('a'));
  vi.spyOn(keyValueStore, 'setMany').mockRejectedValueOnce(new Error('full'));
  const failing = collections.clearRecentlyWatched();
  await expect(failing).rejects.toThrow('full');
  expect(idsOf(collections.published.get().recentlyWatched)).toBe('a');
  expect(state.errors).toEqual(['Error clearing recently watched']);
});

test('adult items are never recorded, and go when adult content is locked', async () => {
  const { collections, state } = setUp();
  for (const id of ['a', 'b', 'c']) await collections.addRecentlyWatched(watched(id));
  await collections.addFavorite({ ...favorite('b', 1, 'vod'), isAdult: true });
  await collections.addFavorite(favorite('c', 2, 'vod'));
  state.adultIds.add('a').add('c');
  // The library is asked even while adult content is unlocked. As a now counts as adult, its
  // earlier entry goes as well, and cba becomes cb.
  await collections.addRecentlyWatched(watched('a', 2));
  expect(idsOf(collections.recentlyWatchedRef.current)).toBe('cb');

  state.isAdultLocked = true;
  const scan = collections.refreshAdultFlags();
  const visible = () => {
    const { favorites, adultKeys } = collections.published.get();
    return idsOf(visibleCollectionItems(favorites, () => true, adultKeys));
  };
  // Before the scan has ended only what says so itself is known to be adult.
  expect(visible()).toBe('c');
  await scan;
  await vi.waitFor(async () => expect(await stored(RECENT)).toEqual([]));
  // The watched b has no mark, but shares its key with the marked favourite. One adult verdict is
  // enough for a key, so it is removed too. Favourites are hidden, not deleted.
  expect([visible(), idsOf(collections.favoritesRef.current)]).toEqual(['', 'cb']);

  state.isAdultLocked = false;
  void collections.refreshAdultFlags();
  // Checked without waiting: refreshAdultFlags publishes before its first await, and nothing
  // counts as adult while unlocked.
  expect(collections.published.get().adultKeys.size).toBe(0);
});

test('while something plays, the library is asked for nothing else again', async () => {
  const { collections, state } = setUp();
  for (const id of ['a', 'b', 'c']) await collections.addRecentlyWatched(watched(id));
  state.isAdultLocked = true;
  await collections.refreshAdultFlags();
  state.judged = [];
  for (const position of [5000, 10_000]) {
    // Saving a position replaces the entry of a and keeps the objects of b and c. Answers are
    // remembered by object, so only a has to be judged again.
    await collections.updatePlaybackPosition('p:movie:a', position);
    await clock.yieldToUi();
  }
  expect(new Set(state.judged)).toEqual(new Set(['a']));
  // An explicit refresh drops all remembered answers, since items may be classified differently by
  // now.
  await collections.refreshAdultFlags();
  expect(state.judged).toEqual(expect.arrayContaining(['b', 'c']));
});

test('a change that waited behind a reset does nothing', async () => {
  const { collections, runProviderMutation } = setUp();
  await collections.addFavorite(favorite('a'));
  const reset = runProviderMutation(() =>
    takeOver([collections], async () => collections.clearCollectionsRuntime()),
  );
  // Both additions note the number of clearings when they are called, before the reset has cleared
  // anything. When their turn comes the number has changed, and they give up.
  await Promise.all([
    reset,
    collections.addFavorite(favorite('b')),
    collections.addRecentlyWatched(watched('b')),
  ]);
  expect([collections.favoritesRef.current, collections.recentlyWatchedRef.current]).toEqual([[], []]);
  await collections.addFavorite(favorite('c'));
  expect(idsOf(await stored(FAVORITES))).toBe('c');
});

test('a favourite asked for while others write the lists is added to what they wrote', async () => {
  const { collections, runProviderMutation } = setUp();
  await collections.addFavorite(favorite('a'));
  const [written] = collections.favoritesRef.current;
  const migration = runProviderMutation(() =>
    takeOver([collections], async () => {
      // Somebody else who takes them over meanwhile does not give them back too early.
      await takeOver([collections], async () => {});
      expect(collections.isActive()).toBe(false);
      collections.publishPersistedCollections([written!], []);
    }),
  );
  // Taking over without a clearing leaves the waiting addition valid. It runs on the list the
  // migration published, so a stays and b goes in front.
  await Promise.all([migration, collections.addFavorite(favorite('b', 2))]);
  expect(idsOf(await stored(FAVORITES))).toBe('ba');
});

test('nothing watched goes for being adult before the user’s own marks are read', async () => {
  const { collections, customization, state } = setUp();
  await collections.addRecentlyWatched(watched('a'));
  state.isAdultLocked = true;
  state.adultIds.add('a');
  // While the customisation is taken over it is not active, so the scan may find a adult but must
  // not delete it.
  await takeOver([customization], collections.refreshAdultFlags);
  expect(idsOf(collections.recentlyWatchedRef.current)).toBe('a');
  await collections.refreshAdultFlags();
  expect(collections.recentlyWatchedRef.current).toEqual([]);
});

test('an adult entry that cannot be removed is tried again with the next lock, not for ever', async () => {
  const { collections, state } = setUp();
  await collections.addRecentlyWatched(watched('a'));
  const full = vi.spyOn(keyValueStore, 'setMany').mockRejectedValue(new Error('full'));
  state.isAdultLocked = true;
  state.adultIds.add('a');
  await collections.refreshAdultFlags();
  // Each rollback publishes the lists and so starts another scan. These turns give a repeated
  // removal time to show up as a second error.
  for (let turn = 0; turn < 20; turn++) await clock.yieldToUi();
  expect(state.errors).toEqual(['Error pruning adult recently watched items']);
  expect([...collections.published.get().adultKeys]).toEqual(['p:movie:a']);
  full.mockRestore();
  // A refresh forgets which keys were tried, so the removal gets another chance now that writes
  // succeed.
  await collections.refreshAdultFlags();
  expect(await stored(RECENT)).toEqual([]);
});

test('an unreadable list is removed, the other one is read', async () => {
  const { collections } = setUp();
  await collections.addFavorite(favorite('a'));
  await collections.addRecentlyWatched({ ...watched('a'), directSource: 'http://h/secret' });
  // The type vod contradicts the key, which says live, and that makes the list unreadable.
  const misfit = { ...(await stored(FAVORITES))[0], type: 'vod' };
  const reopened = setUp().collections;
  await reopened.loadCollectionsFromStorage({
    favoritesJson: JSON.stringify([misfit]),
    recentlyWatchedJson: await AsyncStorage.getItem(RECENT),
  });
  expect([reopened.favoritesRef.current, await stored(FAVORITES)]).toEqual([[], null]);
  expect(reopened.recentlyWatchedRef.current).toEqual(collections.recentlyWatchedRef.current);
});

test('the editor pages through favourites and moves them', async () => {
  const { collections, customization, editor, state } = setUp();
  for (const [index, id] of ['a', 'b', 'c', 'd'].entries())
    await collections.addFavorite(favorite(id, index));
  customization.publishPersistedLibraryCustomization({ profiles: { p: { live: { hiddenItemIds: ['c'] } } } });
  const titles = async (offset?: number, limit?: number) => {
    const { rows, total, nextOffset } = await editor.readPage(offset, limit);
    return [rows.map(({ title }) => title).join(''), total, nextOffset];
  };
  // With c hidden, d, b and a remain. A negative offset counts as 0 and a limit of 0 as 1, so the
  // third call gives d and continues at 1. An offset past the end gives no rows but still the
  // total.
  expect([await titles(), await titles(1, 1), await titles(-3, 0), await titles(9)]).toEqual([
    ['dba', 3, null],
    ['b', 3, 2],
    ['d', 3, 1],
    ['', 3, null],
  ]);

  const scope = { kind: 'favorites' } as const;
  // The default revision is read anew at each call, so a move is up to date unless a test passes
  // an older one.
  const move = (
    targetKey: string,
    beforeKey: string | null,
    expectedRevision = customization.getLibraryRevision(),
  ) => editor.moveBeforeNow({ scope, targetKey, beforeKey, expectedRevision });
  const revision = customization.getLibraryRevision();
  // Moving d before itself shifts nothing, yet it is applied: no order was stored until now, and
  // this stores d, c, b, a.
  expect(await move('p:live:d', 'p:live:d')).toEqual({ status: 'applied', revision: revision + 1 });
  expect((await move('p:live:a', 'p:live:d', revision)).status).toBe('conflict');
  expect((await move('p:live:a', 'p:live:d')).status).toBe('applied');
  expect((await move('p:live:a', 'p:live:d')).status).toBe('unchanged');
  // The hidden c is no row of the editor, so nothing can be placed before it.
  expect((await move('p:live:a', 'p:live:c')).status).toBe('invalid');
  // Although hidden, c keeps its place between d and b, and would return there when shown again.
  expect((await stored(CUSTOMIZATION)).favoriteOrder.join(' ')).toBe('p:live:a p:live:d p:live:c p:live:b');

  state.isAdultLocked = true;
  state.adultIds.add('d');
  expect(await titles()).toEqual(['ab', 2, null]);
  // The expectation is attached before the removal starts, so the read is under way when the list
  // changes and its rejection is already handled.
  const reading = expect(editor.readPage()).rejects.toThrow('Library changed; reload the page');
  await collections.removeFavorite('p:live:b');
  await reading;
});
