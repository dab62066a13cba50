import type { SqlValue } from '../../native/sqlEngine';
import type { LibraryCategory, LibraryKind } from '../libraryTypes';
import { normalizeProviderLibrarySearchText } from '../normalizeProviderLibrarySearchText';
import { type AnyLibraryItem, getProviderLibraryCategoryFromItem } from './itemRows';
import { nameOr, numberOrNull, orderOr, textOr } from './storedValues';

/** A category as loaders give it. */
export type CategoryToStage = Pick<LibraryCategory, 'categoryId' | 'name'> &
  Partial<Pick<LibraryCategory, 'isAdult' | 'sortOrder'>> & {
    /** Kept for the next load of a provider whose categories are read one by one. */
    readCount?: number | null;
  };

/** The categories that the items name, in order of first appearance. Which are adult is known once all items are here. */
export function deriveCategoriesForKind(
  providerId: string,
  kind: LibraryKind,
  items: readonly AnyLibraryItem[],
): Omit<LibraryCategory, 'isAdult'>[] {
  const categories = new Map<string, Omit<LibraryCategory, 'isAdult'>>();
  items.forEach((item, index) => {
    const { categoryId, name } = getProviderLibraryCategoryFromItem(item);
    const known = categories.get(categoryId);
    if (known) {
      known.count++;
    } else {
      const sortOrder = item.providerOrder ?? index;
      categories.set(categoryId, { providerId, kind, categoryId, name, sortOrder, count: 1 });
    }
  });
  return [...categories.values()];
}

/** The values of the categories' rows, one after another; each begins with `owner`. */
export function buildProviderCategoryInsertParams(
  owner: readonly string[],
  kind: LibraryKind,
  categories: readonly CategoryToStage[],
  firstPlace: number,
): SqlValue[] {
  return categories.flatMap(({ categoryId, name, isAdult, sortOrder, readCount }, index) => [
    ...owner,
    kind,
    textOr(categoryId, 'Uncategorized'),
    nameOr(name, 'Uncategorized'),
    isAdult === true,
    normalizeProviderLibrarySearchText(nameOr(name, categoryId)),
    firstPlace + orderOr(numberOrNull(sortOrder), index),
    readCount,
  ]);
}
