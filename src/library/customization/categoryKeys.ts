import type { LibrarySection } from '../libraryTypes';
import type { LibraryCategoryKey, ScopedLibraryCategoryKey } from './customizationTypes';

export function getLibraryCategoryKey(
  section: LibrarySection,
  item: { categoryId?: string; group?: string },
): LibraryCategoryKey {
  const categoryId = item.categoryId?.trim();
  return categoryId ? categoryKeyOfId(section, categoryId) : `${section}:group:${item.group || 'Unknown'}`;
}

/** The key of a listed category, whose id is taken as it is. */
export function categoryKeyOfId(section: LibrarySection, categoryId: string): LibraryCategoryKey {
  return `${section}:category:${categoryId}`;
}

export function buildLibraryCategoryKey(
  providerId: string,
  section: LibrarySection,
  categoryId: string,
): ScopedLibraryCategoryKey {
  return `${encodeURIComponent(providerId)}:${categoryKeyOfId(section, categoryId)}`;
}

/** What follows the form of the key; providers without category ids file items under the group's name. */
export function getCategoryIdFromCategoryKey(
  section: LibrarySection,
  categoryKey: LibraryCategoryKey,
): string | undefined {
  const prefix = [`${section}:category:`, `${section}:group:`].find((form) => categoryKey.startsWith(form));
  return (prefix && categoryKey.slice(prefix.length)) || undefined;
}
