import type { ProviderProfile } from '../../core/providerProfile';
import { listCategories } from '../../library/catalogue/catalogueReads';
import { resolveAdultFlag } from '../../library/customization/adultFlags';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import type { LibrarySectionCustomization } from '../../library/customization/customizationTypes';
import { mergeStoredOrder } from '../../library/customization/storedOrder';
import { sectionOfKind } from '../../library/keys/librarySection';
import type { LibraryCategory, LibraryKind } from '../../library/libraryTypes';

export type NamedLibraryCategory = LibraryCategory & { providerName: string };

function customizeCategories(
  kind: LibraryKind,
  categories: readonly LibraryCategory[],
  customization: LibrarySectionCustomization,
  includeAdult: boolean,
): LibraryCategory[] {
  const section = sectionOfKind(kind);
  const byKey = new Map(
    categories.map((category) => {
      const { categoryId, name } = category;
      return [getLibraryCategoryKey(section, { categoryId, group: name }), category];
    }),
  );
  const hidden = new Set(customization.hiddenCategoryKeys);
  return mergeStoredOrder(customization.categoryOrder, [...byKey.keys()])
    .filter((key) => {
      const isAdult = resolveAdultFlag(byKey.get(key)!.isAdult, customization, key);
      return !hidden.has(key) && (includeAdult || !isAdult);
    })
    .map((key) => byKey.get(key)!);
}

/** The profile's categories as the user arranged them; their own adult flags stay as the provider gave them. */
export async function listNamedCategories(
  profile: ProviderProfile,
  kind: LibraryKind,
  customization: LibrarySectionCustomization | undefined,
  includeAdult: boolean,
): Promise<NamedLibraryCategory[]> {
  const categories = await listCategories(profile.id, kind);
  const shown = customization
    ? customizeCategories(kind, categories, customization, includeAdult)
    : categories.filter(({ isAdult }) => includeAdult || !isAdult);
  return shown.map((category) => ({ ...category, providerId: profile.id, providerName: profile.name }));
}
