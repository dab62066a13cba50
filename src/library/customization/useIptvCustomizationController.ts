/*
 * Builds the customisation controller and the library editor once for each mounted caller and
 * hands React one flat object with the members of both. The caller's refs are read through getters
 * at the moment of use, so the controllers see later profiles or an unlocked state without being
 * rebuilt. Published state arrives through the external store, and an effect ties mount and
 * unmount to the component.
 */
import { useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import type { ProviderProfile } from '../../core/providerProfile';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import * as catalogueReads from '../catalogue/catalogueReads';
import { LibraryEditor } from '../editor/LibraryEditor';
import type { FavoriteEditor } from '../editor/libraryEditorTypes';
import { LibraryCustomizationController } from './LibraryCustomizationController';

interface Ref<T> {
  readonly current: T;
}

/** The references and the queue must stay the same for the life of the caller. */
export interface CustomizationControllerOptions {
  currentProfileRef: Ref<ProviderProfile | null | undefined>;
  profilesRef: Ref<readonly ProviderProfile[]>;
  /** True while adult content is unlocked. */
  includeAdultRef: Ref<boolean>;
  runProviderMutation: AsyncMutationQueue;
  favoriteEditorRef: Ref<FavoriteEditor | null | undefined>;
}

function createControllers({
  currentProfileRef,
  profilesRef,
  includeAdultRef,
  runProviderMutation,
  favoriteEditorRef,
}: CustomizationControllerOptions) {
  const customization = new LibraryCustomizationController({
    getCurrentProfileId: () => currentProfileRef.current?.id,
    runProviderMutation,
    reads: catalogueReads,
  });
  const editor = new LibraryEditor({
    getProfiles: () => profilesRef.current,
    isAdultUnlocked: () => includeAdultRef.current,
    getFavoriteEditor: () => favoriteEditorRef.current ?? undefined,
    runProviderMutation,
    reads: catalogueReads,
    customization,
  });
  return { customization, editor };
}

export function useIptvCustomizationController(options: CustomizationControllerOptions) {
  // The initialiser serves the first render only, so options passed later are ignored; hence the
  // demand for stable references.
  const [{ customization, editor }] = useState(() => createControllers(options));
  const published = useSyncExternalStore(customization.published.subscribe, customization.published.get);

  useEffect(() => {
    customization.mount();
    return () => customization.unmount();
  }, [customization]);

  // Spreading copies own fields, not prototype methods; the editor's public functions are arrow
  // fields, so they are copied and keep their "this". On equal names the published state wins.
  return useMemo(() => ({ ...customization, ...editor, ...published }), [customization, editor, published]);
}
