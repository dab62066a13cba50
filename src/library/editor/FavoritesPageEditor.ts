/*
 * Pages, reorders, adds and removes favourites for the library editor, while the collections
 * controller holds the list and the customisation holds its order. A request carries the revision
 * of the page it was made on, and a move compares it again after its visibility checks because the
 * library may change during an await. Favourites that are hidden or locked stay out of pages and
 * cannot be moved, yet they keep their places in the stored order.
 */
import type { CollectionsController, CollectionsServices } from '../collections/CollectionsController';
import { normalizeFavorite } from '../collections/collectionFields';
import type { NewFavorite } from '../collections/favoriteOf';
import {
  addFavoriteToCollection,
  applyFavoriteOrder,
  removeFavoriteFromCollection,
} from '../collections/favorites';
import type { FavoriteItem } from '../collectionTypes';
import { getUserAdultFlag } from '../customization/adultFlags';
import { categoryKeyOfId } from '../customization/categoryKeys';
import { isSameOrder, moveKeyBefore } from '../customization/storedOrder';
import { createLibraryEditorPage } from './createLibraryEditorPage';
import type {
  EditorGuard,
  FavoriteEditor,
  LibraryEditorFavoriteRequest,
  LibraryEditorMoveRequest,
  LibraryEditorMutationResult,
  LibraryEditorPage,
  LibraryEditorRow,
} from './libraryEditorTypes';

export interface FavoritesEditorServices
  extends Pick<CollectionsServices, 'customization' | 'isAdultLocked' | 'resolveCollectionItemAdultFlag'> {
  collections: Pick<CollectionsController, 'favoritesRef' | 'isActive' | 'isFavorite' | 'changeFavorites'>;
  isCollectionItemInVisibleScope(item: FavoriteItem): boolean;
  isFavoriteHidden(item: FavoriteItem): Promise<boolean>;
}

const toRow = ({ libraryKey, name, type, isAdult }: FavoriteItem): LibraryEditorRow => ({
  key: libraryKey,
  title: name,
  mediaType: type,
  isAdult,
  isFavorite: true,
});

/** The favourites as the library editor shows and changes them. Changes run inside a provider mutation. */
export class FavoritesPageEditor implements FavoriteEditor {
  readonly #services: FavoritesEditorServices;

  constructor(services: FavoritesEditorServices) {
    this.#services = services;
  }

  getFavorites(): FavoriteItem[] {
    return this.#services.collections.favoritesRef.current;
  }

  async readPage(offset?: number, limit?: number): Promise<LibraryEditorPage> {
    const revision = this.#revision();
    const visible: FavoriteItem[] = [];
    // The checks are awaited one after another, which keeps the favourites in order but leaves
    // time for the library to change, hence the comparison below.
    for (const item of this.#ordered()) if (await this.#isVisible(item)) visible.push(item);
    if (revision !== this.#revision()) throw new Error('Library changed; reload the page');
    return createLibraryEditorPage(visible, toRow, revision, offset, limit);
  }

  async moveBeforeNow(
    { targetKey, beforeKey, expectedRevision }: LibraryEditorMoveRequest,
    guard?: EditorGuard,
  ): Promise<LibraryEditorMutationResult> {
    const { collections, customization } = this.#services;
    guard?.();
    if (!collections.isActive()) return this.#result('invalid');
    if (expectedRevision !== this.#revision()) return this.#result('conflict');

    // A null beforeKey names no row, so only the target has to be visible then.
    const isMovable = await this.#areVisible(
      beforeKey === null ? [targetKey] : [targetKey, beforeKey],
      guard,
    );
    // Tested anew because the visibility checks may have waited. A changed library counts as a
    // conflict even if the rows have also vanished.
    if (expectedRevision !== this.#revision()) return this.#result('conflict');
    if (!isMovable || !collections.isActive()) return this.#result('invalid');

    // The order covers all favourites, hidden ones too, so a move made on a filtered page does not
    // drop their places.
    const order = this.#ordered().map(({ libraryKey }) => libraryKey);
    const moved = moveKeyBefore(order, targetKey, beforeKey);
    // Without a stored order even a move that changes nothing is saved, so that an order exists
    // from then on.
    const isStored = customization.libraryCustomizationRef.current.favoriteOrder !== undefined;
    if (isStored && isSameOrder(order, moved)) return this.#result('unchanged');
    await collections.changeFavorites({
      // The list itself stays as it is; only the order is new.
      update: (favorites) => favorites,
      favoriteOrder: moved,
      message: 'Error saving favorite order',
      guard,
    });
    return this.#result('applied');
  }

  async setFavoriteNow(
    { scope, targetKey, favorite, expectedRevision }: LibraryEditorFavoriteRequest,
    item: NewFavorite,
    guard?: EditorGuard,
  ): Promise<LibraryEditorMutationResult> {
    const { collections } = this.#services;
    guard?.();
    // An item with another key would change one favourite while the request names another.
    if (!collections.isActive() || item.libraryKey !== targetKey) return this.#result('invalid');
    if (expectedRevision !== this.#revision()) return this.#result('conflict');
    const isFavorite = collections.isFavorite(targetKey);
    // The favourites page can only take favourites away. A key that is not a favourite is invalid
    // there even when favorite is false, where other scopes would answer "unchanged".
    if (scope.kind === 'favorites' && !isFavorite) return this.#result('invalid');
    if (isFavorite === favorite) return this.#result('unchanged');

    const added = normalizeFavorite(item);
    await collections.changeFavorites({
      update: (favorites) =>
        favorite
          ? addFavoriteToCollection(favorites, added)
          : removeFavoriteFromCollection(favorites, targetKey),
      message: 'Error saving favorite',
      guard,
    });
    return this.#result('applied');
  }

  #revision(): number {
    return this.#services.customization.getLibraryRevision();
  }

  #result(status: LibraryEditorMutationResult['status']): LibraryEditorMutationResult {
    return { status, revision: this.#revision() };
  }

  #ordered(): FavoriteItem[] {
    const { favoriteOrder } = this.#services.customization.libraryCustomizationRef.current;
    return applyFavoriteOrder(this.getFavorites(), favoriteOrder);
  }

  /**
   * A key that is not among the favourites counts as not visible. The guard runs after each check,
   * so it can throw before the answer is used.
   */
  async #areVisible(libraryKeys: readonly string[], guard?: EditorGuard): Promise<boolean> {
    for (const key of libraryKeys) {
      const item = this.getFavorites().find(({ libraryKey }) => libraryKey === key);
      const isVisible = item !== undefined && (await this.#isVisible(item));
      guard?.();
      if (!isVisible) return false;
    }
    return true;
  }

  /**
   * The hidden lists apply whether or not adult content is unlocked. While it is locked, the
   * user's own mark comes first: true hides the favourite, false shows it despite other adult
   * flags unless isFavoriteHidden objects. Without a mark, the stored flag and the resolver must
   * both say that it is not adult.
   */
  async #isVisible(item: FavoriteItem): Promise<boolean> {
    const services = this.#services;
    if (!services.isCollectionItemInVisibleScope(item)) return false;

    const { profiles } = services.customization.libraryCustomizationRef.current;
    const section = profiles[item.providerId]?.[item.type];
    const itemId = item.providerItemId;
    const categoryKey = item.categoryId ? categoryKeyOfId(item.type, item.categoryId) : '';
    if (section?.hiddenItemIds.includes(itemId) || section?.hiddenCategoryKeys.includes(categoryKey))
      return false;

    const isAdultByUser = section && getUserAdultFlag(section, categoryKey, itemId);
    if (services.isAdultLocked() && isAdultByUser) return false;
    if (await services.isFavoriteHidden(item)) return false;
    // Compared with false, since undefined means that the user has made no choice and the flags
    // below must be asked.
    if (!services.isAdultLocked() || isAdultByUser === false) return true;
    return !item.isAdult && !(await services.resolveCollectionItemAdultFlag(item));
  }
}
