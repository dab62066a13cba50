import { useState } from 'react';
import type { ProviderLibraryDataGroup } from './libraryGroups';

/**
 * The category that people have chosen by its title. It may be called differently by now: "News · South" is "News" as
 * soon as that of another provider is hidden.
 */
export function useCategoryOfTitle(
  groups: readonly ProviderLibraryDataGroup[],
  title: string | undefined,
): ProviderLibraryDataGroup | undefined {
  const [known, setKnown] = useState<{ title: string; key: string }>();
  const knownKey = known?.title === title ? known?.key : undefined;
  const group = groups.find(({ key }) => key === knownKey) ?? groups.find((each) => each.title === title);
  if (group && title !== undefined && group.key !== knownKey) setKnown({ title, key: group.key });
  return group;
}
