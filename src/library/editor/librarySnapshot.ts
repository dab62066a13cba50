import type { FavoriteItem } from '../collectionTypes';
import { resolveAdultFlag } from '../customization/adultFlags';
import { buildLibraryCategoryKey, categoryKeyOfId } from '../customization/categoryKeys';
import type { LibraryCategoryKey, LibrarySectionCustomization } from '../customization/customizationTypes';
import { mergeStoredOrder } from '../customization/storedOrder';
import { getRawProviderItemId } from '../keys/itemIdentity';
import { buildLibraryKey } from '../keys/libraryKey';
import { kindOfSection } from '../keys/librarySection';
import { type LibraryReads, readCategoryItems, readSectionCategories } from '../libraryReads';
import type { LibraryCategory } from '../libraryTypes';
import type { LibraryEditorRow, LibraryEditorScope } from './libraryEditorTypes';

export type OrderedScope = Exclude<LibraryEditorScope, { kind: 'favorites' }>;

interface SnapshotRecord {
  /** The key under which the customisation orders the row. */
  storedKey: string;
  row: LibraryEditorRow;
  isVisible: boolean;
}

/** What a scope shows at one revision. */
export interface LibraryEditorSnapshot {
  /** The stored keys of all rows in the user's order, hidden and locked rows included. */
  order: string[];
  visible: SnapshotRecord[];
  /** Whose items these are; `null` for categories. */
  storedCategoryKey: LibraryCategoryKey | null;
}

export interface SnapshotContext {
  reads: LibraryReads;
  customization: LibrarySectionCustomization;
  favorites: readonly FavoriteItem[];
  isAdultUnlocked: boolean;
}

function createSnapshot(
  records: readonly SnapshotRecord[],
  storedOrder: readonly string[],
  storedCategoryKey: LibraryCategoryKey | null,
): LibraryEditorSnapshot {
  const recordsByKey = new Map(records.map((record) => [record.storedKey, record]));
  const order = mergeStoredOrder(storedOrder, [...recordsByKey.keys()]);
  const visible = order.map((key) => recordsByKey.get(key)!).filter(({ isVisible }) => isVisible);
  return { order, visible, storedCategoryKey };
}

function categoriesSnapshot(
  { providerId, section }: OrderedScope,
  categories: readonly LibraryCategory[],
  { customization, isAdultUnlocked }: SnapshotContext,
): LibraryEditorSnapshot {
  const hidden = new Set(customization.hiddenCategoryKeys);
  const records = categories.map(({ categoryId, name, count, ...category }) => {
    const storedKey = categoryKeyOfId(section, categoryId);
    const isAdult = resolveAdultFlag(category.isAdult, customization, storedKey);
    return {
      storedKey,
      row: { key: buildLibraryCategoryKey(providerId, section, categoryId), title: name, count, isAdult },
      isVisible: !hidden.has(storedKey) && (isAdultUnlocked || !isAdult),
    };
  });
  return createSnapshot(records, customization.categoryOrder, null);
}

async function itemsSnapshot(
  { providerId, section }: OrderedScope,
  category: LibraryCategory,
  { reads, customization, favorites, isAdultUnlocked }: SnapshotContext,
): Promise<LibraryEditorSnapshot> {
  const storedCategoryKey = categoryKeyOfId(section, category.categoryId);
  const isCategoryHidden = customization.hiddenCategoryKeys.includes(storedCategoryKey);
  const hidden = new Set(customization.hiddenItemIds);
  const favoriteKeys = new Set(favorites.map(({ libraryKey }) => libraryKey));
  const items = await readCategoryItems(reads, providerId, section, category.categoryId);
  const records = items.map((item) => {
    const storedKey = getRawProviderItemId(item);
    const key = buildLibraryKey(providerId, kindOfSection(section), storedKey);
    const providerFlag = item.isAdult || category.isAdult;
    const isAdult = resolveAdultFlag(providerFlag, customization, storedCategoryKey, storedKey);
    return {
      storedKey,
      row: { key, title: item.name, mediaType: section, isAdult, isFavorite: favoriteKeys.has(key) },
      isVisible: !isCategoryHidden && !hidden.has(storedKey) && (isAdultUnlocked || !isAdult),
    };
  });
  const storedOrder = customization.itemOrderByCategory[storedCategoryKey] ?? [];
  return createSnapshot(records, storedOrder, storedCategoryKey);
}

/** `null` when the provider has no such category. */
export async function buildLibrarySnapshot(
  scope: OrderedScope,
  context: SnapshotContext,
): Promise<LibraryEditorSnapshot | null> {
  const { providerId, section } = scope;
  const categories = await readSectionCategories(context.reads, providerId, section);
  if (scope.kind === 'categories') return categoriesSnapshot(scope, categories, context);
  const category = categories.find(
    ({ categoryId }) => buildLibraryCategoryKey(providerId, section, categoryId) === scope.categoryKey,
  );
  return category ? itemsSnapshot(scope, category, context) : null;
}
