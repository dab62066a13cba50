/*
 * Turns a section's categories, or one category's items, into ordered lists of stored keys, with
 * functions that make a row only when asked. The section's categories are read first in either
 * case, because an item scope has to match one of them before its items are read. Both kinds then
 * describe themselves as a source, and `createSnapshot` settles order, visibility and the way back
 * from a row to its key alike for both. Stored keys are what the customisation orders and hides
 * by; row keys are built with the provider and section as well.
 */
import { eachInTurns } from '../../core/timing/eachInTurns';
import type { FavoriteItem } from '../collectionTypes';
import { resolveAdultFlag } from '../customization/adultFlags';
import { buildLibraryCategoryKey, categoryKeyOfId } from '../customization/categoryKeys';
import type { LibraryCategoryKey, LibrarySectionCustomization } from '../customization/customizationTypes';
import { getRawProviderItemId } from '../keys/itemIdentity';
import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import { kindOfSection } from '../keys/librarySection';
import { type LibraryReads, readCategoryItems, readSectionCategories } from '../libraryReads';
import type { LibraryCategory } from '../libraryTypes';
import type { LibraryEditorRow, LibraryEditorScope } from './libraryEditorTypes';

export type OrderedScope = Exclude<LibraryEditorScope, { kind: 'favorites' }>;

/** What a scope shows at one revision. A category can hold 300,000 items: rows are made for the pages that are read. */
export interface LibraryEditorSnapshot {
  /** The keys under which the customisation orders the rows, in the user's order, hidden and locked rows included. */
  order: readonly string[];
  /** Those of the rows that show. */
  visible: readonly string[];
  rowOf(storedKey: string): LibraryEditorRow;
  /** Of a row that shows. */
  storedKeyOf(rowKey: string): string | undefined;
  /** Whose items these are; `null` for categories. */
  storedCategoryKey: LibraryCategoryKey | null;
}

export interface SnapshotContext {
  reads: LibraryReads;
  /**
   * Has to belong to the scope's provider and section: stored category keys are built without the
   * provider, so another provider's order and hidden keys could match by accident.
   */
  customization: LibrarySectionCustomization;
  favorites: readonly FavoriteItem[];
  isAdultUnlocked: boolean;
}

interface SnapshotSource<Entry> {
  /** By stored key, in the provider's order. */
  entries: ReadonlyMap<string, Entry>;
  storedOrder: readonly string[];
  storedCategoryKey: LibraryCategoryKey | null;
  isVisible(entry: Entry, storedKey: string): boolean;
  toRow(entry: Entry, storedKey: string): LibraryEditorRow;
  /** The stored key that a row key is made of, if it is one. */
  readRowKey(rowKey: string): string | undefined;
}

/** The user's order of what still exists, followed by everything new. */
async function createSnapshot<Entry>(source: SnapshotSource<Entry>): Promise<LibraryEditorSnapshot> {
  const { entries, storedOrder, storedCategoryKey, isVisible, toRow, readRowKey } = source;
  const order: string[] = [];
  const visible: string[] = [];
  // Stops a key of the user's order from being placed again by the second pass, or by a duplicate
  // in that order.
  const placed = new Set<string>();
  const place = (key: string) => {
    const entry = entries.get(key);
    // A stored key whose entry is gone from the provider is passed over.
    if (entry === undefined || placed.has(key)) return;
    // Without a stored order only the map's own keys are placed, and those are unique, so the set
    // can stay empty.
    if (storedOrder.length > 0) placed.add(key);
    order.push(key);
    if (isVisible(entry, key)) visible.push(key);
  };
  // The stored order has to be through before the provider's keys follow. With a stored order of
  // c, x, a and entries a, b, c, the first pass places c and a, the second adds b: c, a, b.
  await eachInTurns(storedOrder, place);
  await eachInTurns(entries.keys(), place);

  // Takes only keys that have an entry, such as those in `order`; the lookup is not checked.
  const rowOf = (key: string) => toRow(entries.get(key)!, key);
  return {
    order,
    visible,
    rowOf,
    storedKeyOf(rowKey) {
      const key = readRowKey(rowKey);
      const entry = key === undefined ? undefined : entries.get(key);
      // The row is made again and its key compared, because `readRowKey` may read an id out of a
      // key that belongs to another provider or section. Such a key, like that of a row that does
      // not show, gives `undefined`.
      return entry && isVisible(entry, key!) && rowOf(key!).key === rowKey ? key : undefined;
    },
    storedCategoryKey,
  };
}

function categoriesSnapshot(
  { providerId, section }: OrderedScope,
  categories: readonly LibraryCategory[],
  { customization, isAdultUnlocked }: SnapshotContext,
): Promise<LibraryEditorSnapshot> {
  const hidden = new Set(customization.hiddenCategoryKeys);
  // Row keys are split by the length of this prefix, so the category id has to come last in them.
  const keyPrefix = buildLibraryCategoryKey(providerId, section, '');
  const isAdult = (category: LibraryCategory, key: string) =>
    resolveAdultFlag(category.isAdult, customization, key);
  // If two categories share a stored key, the map keeps the place of the first and the data of the
  // last.
  return createSnapshot({
    entries: new Map(categories.map((category) => [categoryKeyOfId(section, category.categoryId), category])),
    storedOrder: customization.categoryOrder,
    storedCategoryKey: null,
    // Affects `visible` alone; hidden and locked categories keep their place in `order`.
    isVisible: (category, key) => !hidden.has(key) && (isAdultUnlocked || !isAdult(category, key)),
    toRow: (category, key) => ({
      key: buildLibraryCategoryKey(providerId, section, category.categoryId),
      title: category.name,
      count: category.count,
      isAdult: isAdult(category, key),
    }),
    readRowKey: (rowKey) =>
      rowKey.startsWith(keyPrefix) ? categoryKeyOfId(section, rowKey.slice(keyPrefix.length)) : undefined,
  });
}

async function itemsSnapshot(
  { providerId, section }: OrderedScope,
  category: LibraryCategory,
  { reads, customization, favorites, isAdultUnlocked }: SnapshotContext,
): Promise<LibraryEditorSnapshot> {
  const storedCategoryKey = categoryKeyOfId(section, category.categoryId);
  // A hidden category leaves `visible` empty, while `order` still holds its items.
  const isCategoryHidden = customization.hiddenCategoryKeys.includes(storedCategoryKey);
  const hidden = new Set(customization.hiddenItemIds);
  const favoriteKeys = new Set(favorites.map(({ libraryKey }) => libraryKey));
  const isAdult = createItemAdultFlag(customization, storedCategoryKey, category.isAdult);

  const items = await readCategoryItems(reads, providerId, section, category.categoryId);
  const entries = new Map<string, (typeof items)[number]>();
  // The map has to be complete before `createSnapshot` walks it, hence the `await`. Items with the
  // same raw id become one entry, the later one replacing the earlier.
  await eachInTurns(items, (item) => {
    entries.set(getRawProviderItemId(item), item);
  });
  return createSnapshot({
    entries,
    storedOrder: customization.itemOrderByCategory[storedCategoryKey] ?? [],
    storedCategoryKey,
    isVisible: (item, id) =>
      !isCategoryHidden && !hidden.has(id) && (isAdultUnlocked || !isAdult(id, item.isAdult === 1)),
    toRow(item, id) {
      const key = buildLibraryKey(providerId, kindOfSection(section), id);
      return {
        key,
        title: item.name,
        mediaType: section,
        isAdult: isAdult(id, item.isAdult === 1),
        isFavorite: favoriteKeys.has(key),
      };
    },
    // Gives the item id alone; whether provider and kind fit is settled when `storedKeyOf`
    // compares the whole row key.
    readRowKey: (rowKey) => parseLibraryKey(rowKey)?.itemId,
  });
}

/** As `resolveAdultFlag`, for many items of one category. */
function createItemAdultFlag(
  customization: LibrarySectionCustomization,
  categoryKey: LibraryCategoryKey,
  isCategoryAdult: boolean,
): (itemId: string, isItemAdult: boolean) => boolean {
  // Items listed here have a decision of their own and are resolved one by one. For the others the
  // answer depends only on the item's own flag, so both possible answers are worked out once.
  const decided = new Set([...customization.adultProtectedItemIds, ...customization.adultAllowedItemIds]);
  const ofAdultItem = resolveAdultFlag(true, customization, categoryKey);
  // An item without a flag of its own goes by its category's.
  const ofOtherItem = resolveAdultFlag(isCategoryAdult, customization, categoryKey);
  return (itemId, isItemAdult) => {
    if (decided.has(itemId)) return resolveAdultFlag(isItemAdult, customization, categoryKey, itemId);
    return isItemAdult ? ofAdultItem : ofOtherItem;
  };
}

/** `null` when the provider has no such category. */
export async function buildLibrarySnapshot(
  scope: OrderedScope,
  context: SnapshotContext,
): Promise<LibraryEditorSnapshot | null> {
  const { providerId, section } = scope;
  const categories = await readSectionCategories(context.reads, providerId, section);
  if (scope.kind === 'categories') return categoriesSnapshot(scope, categories, context);
  // A key is built for each category and compared, so a scope key from another provider or section
  // finds nothing and ends in `null`.
  const category = categories.find(
    ({ categoryId }) => buildLibraryCategoryKey(providerId, section, categoryId) === scope.categoryKey,
  );
  return category ? itemsSnapshot(scope, category, context) : null;
}
