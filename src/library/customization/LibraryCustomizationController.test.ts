import { beforeEach, expect, test, vi } from 'vitest';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { LIBRARY_CUSTOMIZATION_STORAGE_KEY as KEY } from '../../core/storage/storageKeys';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { keyValueStore } from '../../native/keyValueStore';
import type { LibraryReads } from '../libraryReads';
import type { LibraryCategory } from '../libraryTypes';
import { takeOver } from '../persistence/takeOver';
import { LibraryCustomizationController } from './LibraryCustomizationController';

const categories = ['1', '2', '3'].map((categoryId) => ({ categoryId }) as LibraryCategory);
let onRead = () => {};

function createController(): LibraryCustomizationController {
  const controller = new LibraryCustomizationController({
    getCurrentProfileId: () => 'p',
    runProviderMutation: createAsyncMutationQueue(),
    reads: {
      listCategories: async () => {
        onRead();
        return categories;
      },
      listCategoryItems: async (_provider, kind) =>
        (kind === 'movie' ? ['a', 'b'] : []).map((id) => ({ id, name: '', isAdult: 0 })),
    } as Partial<LibraryReads> as LibraryReads,
  });
  void controller.loadLibraryCustomizationFromStorage({ libraryCustomizationJson: null });
  return controller;
}

const stored = async () => JSON.parse((await AsyncStorage.getItem(KEY)) ?? 'null');
const channel = (itemId: string) => ({ type: 'item', section: 'live', itemId }) as const;

beforeEach(async () => {
  onRead = () => {};
  vi.restoreAllMocks();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await AsyncStorage.removeItem(KEY);
});

test('an edit shows at once, is stored and raises both revisions', async () => {
  const controller = createController();
  const edit = controller.hideLibraryTarget(channel('q:live:a%3A1'));
  await controller.protectLibraryTarget({ type: 'category', section: 'vod', categoryKey: 'vod:category:1' });
  await edit;
  const { libraryCustomization, libraryRevision, catalogRevision } = controller.published.get();
  expect(libraryCustomization.profiles.q?.live.hiddenItemIds).toEqual(['a:1']);
  expect(libraryCustomization.profiles.p?.vod.adultProtectedCategoryKeys).toEqual(['vod:category:1']);
  expect([libraryRevision, catalogRevision]).toEqual([2, 2]);
  expect(await stored()).toEqual(libraryCustomization);

  const reopened = createController();
  await reopened.loadLibraryCustomizationFromStorage({
    libraryCustomizationJson: await AsyncStorage.getItem(KEY),
  });
  expect(reopened.libraryCustomizationRef.current).toEqual(libraryCustomization);
});

test('a failed write returns to what is stored, before the next edit', async () => {
  const controller = createController();
  await controller.hideLibraryTarget(channel('a'));
  vi.spyOn(keyValueStore, 'setItem').mockRejectedValueOnce(new Error('full'));
  const failing = controller.hideLibraryTarget(channel('b'));
  const next = controller.hideLibraryTarget(channel('c'));
  await expect(failing).rejects.toThrow('full');
  await next;
  expect((await stored()).profiles.p.live.hiddenItemIds).toEqual(['a', 'c']);
  expect(controller.libraryCustomizationRef.current).toEqual(await stored());
});

test('a move stores the whole order and is dropped when the library changes meanwhile', async () => {
  const controller = createController();
  await controller.moveLibraryCategory('vod', 'vod:category:3', 'up');
  await controller.moveLibraryItem('vod', 'p:movie:b', 'vod:category:1', 'start');
  const { vod } = controller.libraryCustomizationRef.current.profiles.p!;
  expect(vod.categoryOrder).toEqual(['vod:category:1', 'vod:category:3', 'vod:category:2']);
  expect(vod.itemOrderByCategory).toEqual({ 'vod:category:1': ['b', 'a'] });

  onRead = () => controller.invalidateLibrary();
  await controller.moveLibraryCategory('vod', 'vod:category:3', 'up');
  expect(controller.libraryCustomizationRef.current.profiles.p?.vod).toBe(vod);
});

test('while others own the stored record, edits do nothing', async () => {
  const controller = createController();
  const pending = controller.hideLibraryTarget(channel('a'));
  await Promise.resolve();
  await takeOver([controller], async () => {
    await pending;
    expect((await stored()).profiles.p.live.hiddenItemIds).toEqual(['a']);
    await controller.hideLibraryTarget(channel('b'));
    controller.publishPersistedLibraryCustomization({ favoriteOrder: [] });
  });
  await controller.hideLibraryTarget(channel('c'));
  expect(await stored()).toMatchObject({
    favoriteOrder: [],
    profiles: { p: { live: { hiddenItemIds: ['c'] } } },
  });
});

test('a change of the favourite order leaves the catalogue alone, and ends with the next change', () => {
  const controller = createController();
  const mutation = controller.beginLibraryCustomizationMutation();
  mutation.publish({ ...controller.libraryCustomizationRef.current, favoriteOrder: ['p:live:a'] });
  expect(controller.published.get()).toMatchObject({ libraryRevision: 1, catalogRevision: 0 });
  controller.setLibraryCustomization(mutation.rollback);
  mutation.publish({ ...mutation.rollback, favoriteOrder: [] });
  expect([mutation.isCurrent(), controller.libraryCustomizationRef.current]).toEqual([
    false,
    mutation.rollback,
  ]);
});

test('an unreadable record is removed', async () => {
  await AsyncStorage.setItem(KEY, '{');
  const controller = createController();
  await controller.loadLibraryCustomizationFromStorage({ libraryCustomizationJson: '{' });
  expect(await AsyncStorage.getItem(KEY)).toBeNull();
  expect(controller.libraryCustomizationRef.current.profiles).toEqual({});
});
