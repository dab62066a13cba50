import { logger } from '../../core/logging/logger';
import { createPublishedValue } from '../../core/publishedValue';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { forgetProviderSyncAgreement } from '../../core/storage/forgetProviderSyncAgreement';
import { LIBRARY_CUSTOMIZATION_STORAGE_KEY } from '../../core/storage/storageKeys';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { eachInTurns } from '../../core/timing/eachInTurns';
import { getRawProviderItemId, getScopedProviderId } from '../keys/itemIdentity';
import { type LibraryReads, readCategoryItems, readSectionCategories } from '../libraryReads';
import type { LibrarySection } from '../libraryTypes';
import { ControllerPersistence } from '../persistence/ControllerPersistence';
import { runOptimisticMutation } from '../persistence/runOptimisticMutation';
import { categoryKeyOfId, getCategoryIdFromCategoryKey } from './categoryKeys';
import { createLibraryEditRevision } from './createLibraryEditRevision';
import type {
  LibraryCategoryKey,
  LibraryCustomizationState,
  LibraryCustomizationTarget,
  LibrarySectionCustomization,
} from './customizationTypes';
import {
  createEmptyLibraryProfileCustomization,
  EMPTY_LIBRARY_CUSTOMIZATION_STATE,
} from './emptyCustomization';
import { normalizeLibraryCustomizationState } from './normalizeLibraryCustomizationState';
import { mergeHugeStoredOrder, mergeStoredOrder, moveKeyInOrder, type OrderDirection } from './storedOrder';
import {
  clearLibraryHiddenTargets,
  updateAdultItemsOfCategory,
  updateLibraryAdultTarget,
  updateLibraryEpgChannelTarget,
  updateLibraryHiddenTarget,
} from './targetEdits';
import { textRecord } from './textRecord';

export interface PublishedCustomization {
  libraryCustomization: LibraryCustomizationState;
  /** Rises with every change of the library view. */
  libraryRevision: number;
  /** Rises with those that change what the catalogue shows. */
  catalogRevision: number;
}

/** One change of the record by its holder. It ends when any later change begins. */
export interface LibraryCustomizationMutationHandle {
  /** What is stored while the change is not. */
  readonly rollback: LibraryCustomizationState;
  isCurrent(): boolean;
  publish(state: LibraryCustomizationState): void;
  confirm(state: LibraryCustomizationState): void;
}

export interface CustomizationServices {
  getCurrentProfileId(): string | undefined;
  runProviderMutation: AsyncMutationQueue;
  reads: LibraryReads;
}

type SectionEdit = (section: LibrarySectionCustomization) => LibrarySectionCustomization;

/** Owns the user's layer over the catalogues: shows every change at once, then stores it. */
export class LibraryCustomizationController {
  readonly published = createPublishedValue<PublishedCustomization>({
    libraryCustomization: EMPTY_LIBRARY_CUSTOMIZATION_STATE,
    libraryRevision: 0,
    catalogRevision: 0,
  });
  /** The latest record, for readers that cannot wait for a screen to update. */
  readonly libraryCustomizationRef = { current: EMPTY_LIBRARY_CUSTOMIZATION_STATE };

  readonly #services: CustomizationServices;
  readonly persistence = new ControllerPersistence<LibraryCustomizationState>(AsyncStorage.setJson);
  readonly #revision = createLibraryEditRevision();
  /** The last record known to be stored. */
  #confirmed = EMPTY_LIBRARY_CUSTOMIZATION_STATE;
  #latestMutation: LibraryCustomizationMutationHandle | undefined;

  constructor(services: CustomizationServices) {
    this.#services = services;
  }

  readonly getLibraryRevision = (): number => this.#revision.get();

  readonly invalidateLibrary = (includeCatalog = true): number => {
    const revision = this.#revision.bump();
    const published = this.published.get();
    this.published.set({
      libraryCustomization: this.libraryCustomizationRef.current,
      libraryRevision: revision,
      catalogRevision: includeCatalog ? revision : published.catalogRevision,
    });
    return revision;
  };

  readonly isActive = (): boolean => this.persistence.isActive;

  /** Rises when others take over the stored record. */
  getGeneration(): number {
    return this.persistence.generation;
  }

  readonly beginLibraryCustomizationMutation = (): LibraryCustomizationMutationHandle => {
    const { generation } = this.persistence;
    const isCurrent = () =>
      this.#latestMutation === handle &&
      this.persistence.isActive &&
      generation === this.persistence.generation;
    const handle: LibraryCustomizationMutationHandle = {
      rollback: this.#confirmed,
      isCurrent,
      publish: (state) => {
        if (isCurrent()) this.#publish(state);
      },
      confirm: (state) => {
        if (isCurrent()) this.#confirmed = state;
      },
    };
    this.#latestMutation = handle;
    return handle;
  };

  /** Replaces one section of a provider. A guard that throws stops the change, also right before the write. */
  async editSection(
    providerId: string | undefined,
    section: LibrarySection,
    edit: SectionEdit,
    guard?: () => void,
  ): Promise<void> {
    guard?.();
    const profileId = providerId || this.#services.getCurrentProfileId();
    if (!profileId || !this.persistence.isActive) return;
    await runOptimisticMutation<LibraryCustomizationState, LibraryCustomizationMutationHandle>({
      readCurrent: () => this.libraryCustomizationRef.current,
      computeNext: (state) => {
        const profiles = textRecord(state.profiles);
        const profile = profiles[profileId] ?? createEmptyLibraryProfileCustomization();
        profiles[profileId] = { ...profile, [section]: edit(profile[section]) };
        return { ...state, profiles };
      },
      beginMutation: this.beginLibraryCustomizationMutation,
      publish: (state, mutation) => mutation.publish(state),
      persist: (state) => this.#persist(state, guard),
      isCurrent: (mutation) => mutation.isCurrent(),
      readRollback: (mutation) => mutation.rollback,
      onPersisted: (state, mutation) => mutation.confirm(state),
    });
  }

  readonly moveLibraryCategory = (
    section: LibrarySection,
    categoryKey: LibraryCategoryKey,
    direction: OrderDirection,
    profileId?: string,
  ): Promise<void> =>
    this.#editWithKeys(
      profileId,
      section,
      async (providerId) => {
        const categories = await readSectionCategories(this.#services.reads, providerId, section);
        return categories.map(({ categoryId }) => categoryKeyOfId(section, categoryId));
      },
      (customization, keys) => ({
        ...customization,
        categoryOrder: moveKeyInOrder(
          mergeStoredOrder(customization.categoryOrder, keys),
          categoryKey,
          direction,
        ),
      }),
    );

  readonly moveLibraryItem = (
    section: LibrarySection,
    itemId: string,
    categoryKey: LibraryCategoryKey,
    direction: OrderDirection,
    profileId?: string,
  ): Promise<void> =>
    this.#editWithKeys(
      profileId || getScopedProviderId({ id: itemId }),
      section,
      async (providerId) => {
        const categoryId = getCategoryIdFromCategoryKey(section, categoryKey);
        if (!categoryId) return [];
        const items = await readCategoryItems(this.#services.reads, providerId, section, categoryId);
        const ids: string[] = [];
        await eachInTurns(items, (item) => ids.push(getRawProviderItemId(item)));
        const { profiles } = this.libraryCustomizationRef.current;
        const stored = profiles[providerId]?.[section].itemOrderByCategory[categoryKey] ?? [];
        return mergeHugeStoredOrder(stored, ids);
      },
      (customization, order) => {
        const itemOrderByCategory = textRecord(customization.itemOrderByCategory);
        itemOrderByCategory[categoryKey] = moveKeyInOrder(
          order,
          getRawProviderItemId({ id: itemId }),
          direction,
        );
        return { ...customization, itemOrderByCategory };
      },
    );

  readonly hideLibraryTarget = (target: LibraryCustomizationTarget): Promise<void> =>
    this.#editTarget(target, (section, raw) => updateLibraryHiddenTarget(section, raw, true));

  readonly unhideLibraryTarget = (target: LibraryCustomizationTarget): Promise<void> =>
    this.#editTarget(target, (section, raw) => updateLibraryHiddenTarget(section, raw, false));

  readonly clearHiddenLibraryTargets = (section: LibrarySection, profileId?: string): Promise<void> =>
    this.#services.runProviderMutation(() => this.editSection(profileId, section, clearLibraryHiddenTargets));

  readonly protectLibraryTarget = (target: LibraryCustomizationTarget): Promise<void> =>
    this.#protect(target, true);

  readonly unprotectLibraryTarget = (target: LibraryCustomizationTarget): Promise<void> =>
    this.#protect(target, false);

  readonly setLibraryEpgChannelMatch = async (
    target: LibraryCustomizationTarget,
    epgChannelId: string,
  ): Promise<void> => {
    if (target.type !== 'item' || target.section !== 'live') return;
    await this.#editTarget(target, (section, raw) =>
      updateLibraryEpgChannelTarget(section, raw, epgChannelId),
    );
  };

  readonly clearLibraryEpgChannelMatch = (target: LibraryCustomizationTarget): Promise<void> =>
    this.setLibraryEpgChannelMatch(target, '');

  readonly loadLibraryCustomizationFromStorage = async ({
    libraryCustomizationJson,
  }: {
    libraryCustomizationJson: string | null;
  }): Promise<void> => {
    if (libraryCustomizationJson) {
      let stored: unknown;
      try {
        stored = JSON.parse(libraryCustomizationJson);
      } catch (error) {
        logger.error('Library customization data corrupted, cleaning up...', error);
        await forgetProviderSyncAgreement();
        await AsyncStorage.removeItem(LIBRARY_CUSTOMIZATION_STORAGE_KEY);
      }
      this.publishPersistedLibraryCustomization(stored);
    }
    this.persistence.markRead();
  };

  /** Takes over a record without writing it. */
  readonly setLibraryCustomization = (state: LibraryCustomizationState): void => {
    this.#latestMutation = undefined;
    this.#confirmed = state;
    this.#publish(state);
  };

  /** For `takeOver`: this record is stored now. */
  readonly publishPersistedLibraryCustomization = (stored: unknown): void => {
    this.setLibraryCustomization(normalizeLibraryCustomizationState(stored));
  };

  /** For a reset of all data, which takes over the stored record and removes it. */
  readonly clearLibraryCustomizationRuntime = (): void => {
    this.setLibraryCustomization(EMPTY_LIBRARY_CUSTOMIZATION_STATE);
    this.persistence.markRead();
  };

  mount(): void {
    this.persistence.mount();
  }

  unmount(): void {
    this.persistence.unmount();
  }

  #publish(state: LibraryCustomizationState): void {
    const isCatalogChange = state.profiles !== this.libraryCustomizationRef.current.profiles;
    this.libraryCustomizationRef.current = state;
    this.invalidateLibrary(isCatalogChange);
  }

  async #persist(state: LibraryCustomizationState, guard?: () => void): Promise<void> {
    try {
      await this.persistence.enqueue(LIBRARY_CUSTOMIZATION_STORAGE_KEY, state, guard);
    } catch (error) {
      logger.error('Failed to save library customization', error);
      throw error;
    }
  }

  #editTarget(
    target: LibraryCustomizationTarget,
    edit: (
      section: LibrarySectionCustomization,
      target: LibraryCustomizationTarget,
    ) => LibrarySectionCustomization,
  ): Promise<void> {
    const isItem = target.type === 'item';
    const providerId = target.providerId || (isItem ? getScopedProviderId({ id: target.itemId }) : undefined);
    const raw = isItem ? { ...target, itemId: getRawProviderItemId({ id: target.itemId }) } : target;
    return this.#services.runProviderMutation(() =>
      this.editSection(providerId, target.section, (section) => edit(section, raw)),
    );
  }

  async #protect(target: LibraryCustomizationTarget, isProtected: boolean): Promise<void> {
    await this.#editTarget(target, (section, raw) => updateLibraryAdultTarget(section, raw, isProtected));
    if (target.type === 'item') return;
    const { section, categoryKey } = target;
    await this.#services.runProviderMutation(async () => {
      const providerId = target.providerId || this.#services.getCurrentProfileId();
      const categoryId = getCategoryIdFromCategoryKey(section, categoryKey);
      const { profiles } = this.libraryCustomizationRef.current;
      if (!providerId || !categoryId || !profiles[providerId]?.[section].adultAllowedItemIds.length) return;
      const items = await readCategoryItems(this.#services.reads, providerId, section, categoryId);
      const itemIds: string[] = [];
      await eachInTurns(items, (item) => itemIds.push(getRawProviderItemId(item)));
      await this.editSection(providerId, section, (customization) =>
        updateAdultItemsOfCategory(customization, itemIds, isProtected),
      );
    });
  }

  /** An edit on top of what the library holds now; dropped when the library changes during the read. */
  #editWithKeys(
    providerId: string | undefined,
    section: LibrarySection,
    readKeys: (providerId: string) => Promise<string[]>,
    edit: (section: LibrarySectionCustomization, keys: string[]) => LibrarySectionCustomization,
  ): Promise<void> {
    return this.#services.runProviderMutation(async () => {
      const profileId = providerId || this.#services.getCurrentProfileId();
      if (!profileId) return;
      const generation = this.persistence.generation;
      const revision = this.#revision.get();
      const keys = await readKeys(profileId);
      if (generation !== this.persistence.generation || revision !== this.#revision.get()) return;
      await this.editSection(profileId, section, (customization) => edit(customization, keys));
    });
  }
}
