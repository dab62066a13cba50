import { StrictMode, useRef, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { expect, test } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import type { KeyValueStore } from '../../native/keyValueStore';
import { installNativeModules } from '../../native/nativeModules';
import type { SqlEngine } from '../../native/sqlEngine';
import type { CollectionItem } from '../collectionTypes';
import type { FavoriteEditor } from '../editor/libraryEditorTypes';

const profile: ProviderProfile = { id: 'p', name: 'Home', type: 'm3u' };
const profiles = [profile];
const noChannels: string[] = [];
const everything = () => true;
const byOwnFlag = async (item: CollectionItem) => item.isAdult === true;

test('screens follow the favourites, their lock and the revision', async () => {
  const stored = new Map<string, string>();
  const keyValueStore: Partial<KeyValueStore> = {
    setMany: async (entries) => {
      for (const [key, text] of Object.entries(entries)) stored.set(key, text);
    },
  };
  installNativeModules({
    keyValueStore: keyValueStore as KeyValueStore,
    secureStore: { getItem: async () => null, setItem: async () => {}, deleteItem: async () => {} },
    sqlEngine: {} as SqlEngine,
  });
  const { createAsyncMutationQueue } = await import('../../core/timing/createAsyncMutationQueue');
  const { useIptvCustomizationController } = await import('../customization/useIptvCustomizationController');
  const { useIptvLibraryRevisionInvalidation } = await import(
    '../customization/useIptvLibraryRevisionInvalidation'
  );
  const { ALL_PROVIDERS_SCOPE } = await import('../scoping/libraryScope');
  const { useIptvCollectionsController } = await import('./useIptvCollectionsController');

  const runProviderMutation = createAsyncMutationQueue();
  let collections!: ReturnType<typeof useIptvCollectionsController>;
  let setLocked!: (isLocked: boolean) => void;

  // biome-ignore lint/correctness/noComponentHookFactories: the hooks load only once the device is installed.
  function StateRoot() {
    const [isLocked, setIsLocked] = useState(false);
    setLocked = setIsLocked;
    const currentProfileRef = useRef(profile);
    const favoriteEditorRef = useRef<FavoriteEditor>(null);
    const customization = useIptvCustomizationController({
      currentProfileRef,
      profilesRef: useRef(profiles),
      includeAdultRef: useRef(true),
      runProviderMutation,
      favoriteEditorRef,
    });
    collections = useIptvCollectionsController({
      currentProfileRef,
      shouldHideAdultLibraryItems: isLocked,
      isCollectionItemInVisibleScope: everything,
      resolveCollectionItemAdultFlag: byOwnFlag,
      onPersistenceError: () => {},
      runProviderMutation,
      customization,
    });
    favoriteEditorRef.current = collections.favoriteEditor;
    useIptvLibraryRevisionInvalidation({
      profiles,
      libraryScope: ALL_PROVIDERS_SCOPE,
      shouldHideAdultLibraryItems: isLocked,
      lockedChannels: noChannels,
      invalidateLibrary: customization.invalidateLibrary,
    });
    const names = collections.visibleFavorites.map(({ name }) => name).join(' ');
    return `${names} (${customization.libraryRevision})`;
  }

  const page = document.body.appendChild(document.createElement('div'));
  createRoot(page).render(
    <StrictMode>
      <StateRoot />
    </StrictMode>,
  );
  // Strict mode runs the announcing effect twice.
  await expect.poll(() => page.textContent).toBe(' (2)');
  await collections.addFavorite({ id: 'a', type: 'live', name: 'News', addedAt: 1 });
  await collections.addFavorite({ id: 'b', type: 'live', name: 'Late', addedAt: 2, isAdult: true });
  await expect.poll(() => page.textContent).toBe('Late News (4)');
  setLocked(true);
  await expect.poll(() => page.textContent).toBe('News (5)');
  expect(JSON.parse(stored.get('vl.v5.collections.favorites')!)).toHaveLength(2);
});
