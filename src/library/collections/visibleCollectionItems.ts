import type { CollectionItem } from '../collectionTypes';
import type { LibraryKey } from '../libraryTypes';

/**
 * The entries to show. `adultKeys` holds those found to be adult while adult content is locked, `null` while it
 * is not. Finding them takes time, so an entry that says so itself is hidden at once.
 */
export function visibleCollectionItems<T extends CollectionItem>(
  items: readonly T[],
  isInScope: (item: T) => boolean,
  adultKeys: ReadonlySet<LibraryKey> | null,
): T[] {
  return items.filter(
    (item) => isInScope(item) && !(adultKeys && (item.isAdult || adultKeys.has(item.libraryKey))),
  );
}
