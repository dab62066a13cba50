/*
 * Gives the editors pages of categories, items and favourites, and carries out moves and favourite
 * changes inside the shared mutation queue. Categories and items come from one cached snapshot,
 * which is tied to its scope, the adult state and the library revision, and is rearranged after a
 * move instead of being read again. Favourites go to the favourite editor, which is looked up at
 * each call. Since a read may wait, the revision is compared before and after it, and a guard may
 * throw to stop a change.
 */
import type { ProviderProfile } from '../../core/providerProfile';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { favoriteOf, type NewFavorite } from '../collections/favoriteOf';
import { resolveAdultFlag } from '../customization/adultFlags';
import { buildLibraryCategoryKey, categoryKeyOfId } from '../customization/categoryKeys';
import type { LibrarySectionCustomization } from '../customization/customizationTypes';
import { createEmptyLibrarySectionCustomization } from '../customization/emptyCustomization';
import type { LibraryCustomizationController } from '../customization/LibraryCustomizationController';
import { isSameOrder, moveKeyBefore } from '../customization/storedOrder';
import { textRecord } from '../customization/textRecord';
import { getRawProviderItemId } from '../keys/itemIdentity';
import { buildLibraryKey, type LibraryKeyParts, parseLibraryKey } from '../keys/libraryKey';
import { isLibrarySection, sectionOfKind } from '../keys/librarySection';
import { type LibraryReads, readLibraryItem, readSectionCategories } from '../libraryReads';
import type { LibrarySection } from '../libraryTypes';
import { createLibraryEditorPage } from './createLibraryEditorPage';
import type {
  EditorGuard,
  FavoriteEditor,
  LibraryEditorFavoriteRequest,
  LibraryEditorMoveRequest,
  LibraryEditorMutationResult,
  LibraryEditorPage,
  LibraryEditorScope,
} from './libraryEditorTypes';
import { buildLibrarySnapshot, type LibraryEditorSnapshot, type OrderedScope } from './librarySnapshot';

export interface LibraryEditorServices {
  getProfiles(): readonly Pick<ProviderProfile, 'id' | 'name'>[];
  isAdultUnlocked(): boolean;
  /** Exists once the owner of the favourites does. */
  getFavoriteEditor(): FavoriteEditor | undefined;
  runProviderMutation: AsyncMutationQueue;
  reads: LibraryReads;
  customization: Pick<
    LibraryCustomizationController,
    'libraryCustomizationRef' | 'getLibraryRevision' | 'isActive' | 'getGeneration' | 'editSection'
  >;
}

/**
 * Holds the promise rather than its result, so that calls arriving while a snapshot is being built
 * share that one build. The entry is usable only while both key and revision fit.
 */
interface CachedSnapshot {
  key: string;
  revision: number;
  snapshot: Promise<LibraryEditorSnapshot | null>;
}

/** The parts of a key that is written exactly as this app writes it and names an item of a list. */
function parseCanonicalKey(key: unknown): LibraryKeyParts | null {
  const parts = typeof key === 'string' ? parseLibraryKey(key) : null;
  if (!parts || parts.kind === 'season' || parts.kind === 'episode') return null;
  // Building the key again from its parts exposes other spellings. A key such as p:live:a%3ab,
  // whose canonical form is p:live:a%3Ab, is refused, so one item cannot be stored under two keys.
  return buildLibraryKey(parts.providerId, parts.kind, parts.itemId) === key ? parts : null;
}

/**
 * Pages, moves and favourites for the editors on the TV and in the browser. A change names the revision of the
 * page that it was made on; when the library has changed since, it is a conflict.
 */
export class LibraryEditor {
  readonly #services: LibraryEditorServices;
  #cached: CachedSnapshot | undefined;

  constructor(services: LibraryEditorServices) {
    this.#services = services;
  }

  /**
   * Copies id and name alone, so other fields of a profile object do not reach the caller.
   */
  readonly listProviders = async (): Promise<{ id: string; name: string }[]> =>
    this.#services.getProfiles().map(({ id, name }) => ({ id, name }));

  /**
   * Not queued, so changes can run meanwhile. The page is given out only if the revision is the
   * same before and after the read; otherwise its rows could belong to one state and its revision
   * to another.
   */
  readonly readPage = async (
    scope: LibraryEditorScope,
    offset?: number,
    pageSize?: number,
  ): Promise<LibraryEditorPage> => {
    if (scope.kind === 'favorites') {
      const favoriteEditor = this.#services.getFavoriteEditor();
      if (!favoriteEditor) throw new Error('Favorite ordering is not available');
      return favoriteEditor.readPage(offset, pageSize);
    }
    const revision = this.#revision();
    const snapshot = await this.#readSnapshot(scope);
    if (revision !== this.#revision()) throw new Error('Library changed; reload the page');
    if (!snapshot) throw new Error('Invalid library scope');
    return createLibraryEditorPage(snapshot.visible, snapshot.rowOf, revision, offset, pageSize);
  };

  /**
   * Checks run in two rounds, before and after the snapshot is awaited, since the customisation,
   * the profiles or the library can change in between. A changed revision is reported as a
   * conflict even where the request would also be invalid.
   */
  readonly moveBefore = (
    request: LibraryEditorMoveRequest,
    guard?: EditorGuard,
  ): Promise<LibraryEditorMutationResult> =>
    this.#services.runProviderMutation(async () => {
      const { scope, expectedRevision } = request;
      guard?.();
      if (expectedRevision !== this.#revision()) return this.#result('conflict');
      if (!this.#services.customization.isActive()) return this.#result('invalid');
      if (scope.kind === 'favorites') {
        const favoriteEditor = this.#services.getFavoriteEditor();
        return favoriteEditor ? favoriteEditor.moveBeforeNow(request, guard) : this.#result('invalid');
      }
      // Taken before the wait: the adult state is part of the key, and the key must describe the
      // snapshot that is requested now.
      const key = this.#snapshotKey(scope);
      const snapshot = await this.#readSnapshot(scope);
      guard?.();
      if (expectedRevision !== this.#revision()) return this.#result('conflict');
      const isPossible = this.#services.customization.isActive() && this.#findProfile(scope.providerId);
      if (!snapshot || !isPossible) return this.#result('invalid');
      return this.#move(request, scope, { key, snapshot }, guard);
    });

  readonly setFavorite = (
    request: LibraryEditorFavoriteRequest,
    guard?: EditorGuard,
  ): Promise<LibraryEditorMutationResult> =>
    this.#services.runProviderMutation(async () => {
      guard?.();
      if (request.expectedRevision !== this.#revision()) return this.#result('conflict');
      const { customization } = this.#services;
      const favoriteEditor = this.#services.getFavoriteEditor();
      const parts = parseCanonicalKey(request.targetKey);
      const isValid = customization.isActive() && typeof request.favorite === 'boolean';
      // What can be judged without the catalogue is settled here, so only a request that passes
      // costs any reads.
      if (!isValid || !favoriteEditor || !parts || !this.#covers(request, parts, favoriteEditor)) {
        return this.#result('invalid');
      }
      // Noted before the reads and compared after them, so that an item read under one generation
      // of the customisation is not applied under another.
      const generation = customization.getGeneration();
      const favorite = await this.#readFavorite(request, parts, guard);
      if (request.expectedRevision !== this.#revision()) return this.#result('conflict');
      const isStillValid = customization.isActive() && generation === customization.getGeneration();
      if (!favorite || !isStillValid) return this.#result('invalid');
      return favoriteEditor.setFavoriteNow(request, favorite, guard);
    });

  #revision(): number {
    return this.#services.customization.getLibraryRevision();
  }

  #result(status: LibraryEditorMutationResult['status']): LibraryEditorMutationResult {
    return { status, revision: this.#revision() };
  }

  #findProfile(providerId: string): Pick<ProviderProfile, 'id' | 'name'> | undefined {
    return this.#services.getProfiles().find(({ id }) => id === providerId);
  }

  #sectionCustomization(providerId: string, section: LibrarySection): LibrarySectionCustomization {
    const { profiles } = this.#services.customization.libraryCustomizationRef.current;
    return profiles[providerId]?.[section] ?? createEmptyLibrarySectionCustomization();
  }

  /** One snapshot serves all pages of a scope until the library changes. */
  async #readSnapshot(scope: OrderedScope): Promise<LibraryEditorSnapshot | null> {
    const { providerId, section } = scope;
    // Kind and section are tested at run time as well, because the types alone do not stop a
    // malformed scope. A null from here leaves the cache as it is.
    const isKnownKind = scope.kind === 'categories' || scope.kind === 'items';
    if (!isKnownKind || !isLibrarySection(section) || !this.#findProfile(providerId)) return null;

    const revision = this.#revision();
    const key = this.#snapshotKey(scope);
    if (this.#cached?.key === key && this.#cached.revision === revision) return this.#cached.snapshot;

    const snapshot = buildLibrarySnapshot(scope, {
      reads: this.#services.reads,
      customization: this.#sectionCustomization(providerId, section),
      favorites: this.#services.getFavoriteEditor()?.getFavorites() ?? [],
      isAdultUnlocked: this.#services.isAdultUnlocked(),
    });
    const entry = { key, revision, snapshot };
    this.#cached = entry;
    try {
      return await snapshot;
    } catch (error) {
      // Without this, later calls at the same revision would get the same failure again. Only this
      // call's own entry is dropped, since another scope or revision may have taken its place by
      // now.
      if (this.#cached === entry) this.#cached = undefined;
      throw error;
    }
  }

  /**
   * JSON keeps the parts apart whatever characters they contain. The adult state belongs in the
   * key because unlocking can change the rows without changing the revision.
   */
  #snapshotKey(scope: OrderedScope): string {
    const { kind, providerId, section } = scope;
    const categoryKey = kind === 'items' ? scope.categoryKey : null;
    return JSON.stringify([kind, providerId, section, categoryKey, this.#services.isAdultUnlocked()]);
  }

  /**
   * Translates the keys of the page to stored keys, works out the complete new order and stores it
   * as a whole. Hidden rows stay in that order: with 0, 1, 2 stored and 1 hidden, moving 0 before
   * 2 gives 1, 0, 2.
   */
  async #move(
    { targetKey, beforeKey }: LibraryEditorMoveRequest,
    { providerId, section }: OrderedScope,
    { key, snapshot }: { key: string; snapshot: LibraryEditorSnapshot },
    guard?: EditorGuard,
  ): Promise<LibraryEditorMutationResult> {
    const { order, visible, storedKeyOf, storedCategoryKey } = snapshot;
    const target = storedKeyOf(targetKey);
    const before = beforeKey === null ? null : storedKeyOf(beforeKey);
    // Null is a proper value for before and passes; undefined means that the snapshot has no
    // usable row for the key.
    if (target === undefined || before === undefined) return this.#result('invalid');

    const moved = moveKeyBefore(order, target, before);
    if (isSameOrder(order, moved)) return this.#result('unchanged');
    const revision = this.#revision();
    const stored = this.#services.customization.editSection(
      providerId,
      section,
      (customization) => {
        // A null category key marks a snapshot of categories; otherwise the new order belongs to
        // the items of that one category.
        if (storedCategoryKey === null) return { ...customization, categoryOrder: moved };
        // A copy, so the current customisation is not changed in place and the other categories
        // keep their orders.
        const itemOrderByCategory = textRecord(customization.itemOrderByCategory);
        itemOrderByCategory[storedCategoryKey] = moved;
        return { ...customization, itemOrderByCategory };
      },
      guard,
    );
    // The change shows already. Only places have changed: a huge category need not be read again.
    if (this.#revision() !== revision) {
      // Both lists must be moved alike, or the next page would show the old places. The entry also
      // needs the new revision, without which the next read would pass it over and build the
      // snapshot again.
      const now = { ...snapshot, order: moved, visible: moveKeyBefore(visible, target, before) };
      this.#cached = { key, revision: this.#revision(), snapshot: Promise.resolve(now) };
    }
    // Success is reported only after the edit has finished; if it rejects, as it does when the
    // guard throws, this call rejects too.
    await stored;
    return this.#result('applied');
  }

  /** Whether the item of the key can stand in the scope of the request. */
  #covers(
    { scope, targetKey }: LibraryEditorFavoriteRequest,
    { providerId, kind }: LibraryKeyParts,
    favoriteEditor: FavoriteEditor,
  ): boolean {
    if (!this.#findProfile(providerId)) return false;
    if (scope.kind === 'favorites') {
      return favoriteEditor.getFavorites().some(({ libraryKey }) => libraryKey === targetKey);
    }
    // Only provider and section can be compared here. The key does not contain the category, so
    // that is checked in #readFavorite once the item is known.
    return scope.kind === 'items' && scope.providerId === providerId && scope.section === sectionOfKind(kind);
  }

  /** The favourite as the library knows the item now; nothing when the user cannot see it. */
  async #readFavorite(
    { scope, targetKey }: LibraryEditorFavoriteRequest,
    { providerId, kind, itemId }: LibraryKeyParts,
    guard?: EditorGuard,
  ): Promise<NewFavorite | null> {
    const { reads } = this.#services;
    const section = sectionOfKind(kind);
    const item = await readLibraryItem(reads, providerId, section, itemId);
    guard?.();
    // The item found must carry exactly the identifier from the key; otherwise the favourite would
    // be saved under the key of a different item.
    if (!item || getRawProviderItemId(item) !== itemId) return null;
    const categories = await readSectionCategories(reads, providerId, section);
    guard?.();

    const profile = this.#findProfile(providerId);
    // An item without a category looks for the one with an empty identifier. If the section lists
    // no matching category, there is no favourite to set.
    const category = categories.find(({ categoryId }) => categoryId === (item.categoryId ?? ''));
    if (!profile || !category) return null;
    const { categoryId } = category;
    // The favourites page spans all categories, so there is none to compare.
    const isInScope =
      scope.kind !== 'items' ||
      buildLibraryCategoryKey(providerId, section, categoryId) === scope.categoryKey;

    const customization = this.#sectionCustomization(providerId, section);
    const categoryKey = categoryKeyOfId(section, categoryId);
    // A mark on the item or on its category is enough to start from; the user's own choices are
    // then taken into account. An item marked only through its category is thus locked as well.
    const isAdult = resolveAdultFlag(item.isAdult || category.isAdult, customization, categoryKey, itemId);
    const isHidden =
      customization.hiddenCategoryKeys.includes(categoryKey) ||
      customization.hiddenItemIds.includes(itemId) ||
      (isAdult && !this.#services.isAdultUnlocked());
    // This holds for taking a favourite away too: one that is hidden cannot be changed until it is
    // visible again.
    if (!isInScope || isHidden) return null;
    // Spread after the item's own fields, so that the library key replaces the item's id. The
    // adult flag handed on is the resolved one, not the item's own.
    const identity = { id: targetKey, libraryKey: targetKey, providerId, providerItemId: itemId };
    return favoriteOf({ ...item, ...identity, providerName: profile.name, categoryId, isAdult }, section);
  }
}
