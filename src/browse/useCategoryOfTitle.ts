import { useState } from 'react';
import type { ProviderLibraryDataGroup } from './libraryGroups';

interface Known {
  title: string;
  providerId: string;
  categoryId: string;
}

/**
 * The category that people have chosen by its title. It may be called differently by now: "News · South" is "News" as
 * soon as that of another provider is hidden.
 */
export function useCategoryOfTitle(
  groups: readonly ProviderLibraryDataGroup[],
  title: string | undefined,
): ProviderLibraryDataGroup | undefined {
  const [known, setKnown] = useState<Known>();
  const isKnown = ({ providerId, categoryId }: ProviderLibraryDataGroup) =>
    known?.title === title && known?.providerId === providerId && known.categoryId === categoryId;
  const group = groups.find(isKnown) ?? groups.find((each) => each.title === title);
  if (group && title !== undefined && !isKnown(group)) {
    const { providerId, categoryId } = group;
    setKnown({ title, providerId, categoryId });
  }
  return group;
}
