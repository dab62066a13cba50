import { getLibraryCategoryKey } from '../library/customization/categoryKeys';
import type { LibraryCategoryKey } from '../library/customization/customizationTypes';
import { sectionOfKind } from '../library/keys/librarySection';
import type { LibraryKind } from '../library/libraryTypes';
import type { NamedLibraryCategory } from '../state/libraryAccess/listNamedCategories';

/** One category as tabs and drawers show it. They know it by its title. */
export interface ProviderLibraryDataGroup {
  /** Unlike that of any other group, also with several providers. */
  title: string;
  /** Stays the same when the title does not. */
  key: string;
  count: number;
  isAdult: boolean;
  categoryId: string;
  categoryKey: LibraryCategoryKey;
  providerId: string;
  providerName: string;
}

export function buildProviderLibraryDataGroups(
  kind: LibraryKind,
  categories: readonly NamedLibraryCategory[],
): ProviderLibraryDataGroup[] {
  const known = new Set<string>();
  const distinct = categories.filter((category) => {
    const key = keyOf(category);
    return !known.has(key) && known.add(key);
  });
  const timesNamed = new Map<string, number>();
  for (const { name } of distinct) timesNamed.set(name, (timesNamed.get(name) ?? 0) + 1);

  const titles = new Set<string>();
  return distinct.map((category) => {
    const { name, categoryId, providerId, providerName } = category;
    const owner = timesNamed.get(name)! > 1 && (providerName || providerId);
    const title = unlikeAll(owner ? `${name} · ${owner}` : name, titles);
    titles.add(title);
    return {
      title,
      key: keyOf(category),
      count: category.count,
      isAdult: category.isAdult,
      categoryId,
      categoryKey: getLibraryCategoryKey(sectionOfKind(kind), { categoryId, group: name }),
      providerId,
      providerName,
    };
  });
}

const keyOf = ({ providerId, categoryId, name }: NamedLibraryCategory) =>
  `${providerId}:${categoryId || name}`;

function unlikeAll(title: string, taken: ReadonlySet<string>): string {
  let unique = title;
  for (let number = 2; taken.has(unique); number++) unique = `${title} ${number}`;
  return unique;
}
