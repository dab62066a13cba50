import { useEffect, useMemo, useState } from 'react';
import { useProviderLibraryDataSource } from '../../browse/useProviderLibraryDataSource';
import { useIPTVParental } from '../../state';
import { listPosterEntries } from './posterEntries';
import type { PosterKind } from './posterKinds';

/** The category that a tab of posters shows, at first the first one, and its tiles. */
export function usePosterCategory(kind: PosterKind, isActive: boolean) {
  const { isAdultUnlocked } = useIPTVParental();
  const [selectedGroup, select] = useState<string>();
  const { selectedItems, itemsMatchSelectedGroup, ...source } = useProviderLibraryDataSource(kind, {
    selectedGroup,
    includeAdult: isAdultUnlocked,
    active: isActive,
  });
  // After a switch of provider, or when a category is hidden, the first one takes its place for good.
  const shownGroup = source.selectedGroupMeta?.title;
  useEffect(() => {
    if (shownGroup !== undefined) select(shownGroup);
  }, [shownGroup]);
  const entries = useMemo(
    () => (itemsMatchSelectedGroup ? listPosterEntries(selectedItems) : []),
    [itemsMatchSelectedGroup, selectedItems],
  );
  return { ...source, select, entries, isLoaded: itemsMatchSelectedGroup && !source.isLoadingInitialPage };
}
