import { useEffect, useMemo, useState } from 'react';
import { useEmptiedCategory } from '../../browse/useEmptiedCategory';
import { useProviderLibraryDataSource } from '../../browse/useProviderLibraryDataSource';
import { useIPTVParental } from '../../state';
import { listPosterEntries, type PosterTitle } from './posterEntries';
import type { PosterKind } from './posterKinds';

const NO_TITLES: readonly PosterTitle[] = [];

/** The category that a tab of posters shows, at first the first one with titles, and its tiles. */
export function usePosterCategory(kind: PosterKind, isActive: boolean) {
  const { isAdultUnlocked } = useIPTVParental();
  const [selectedGroup, select] = useState<string>();
  const { selectedItems, itemsMatchSelectedGroup, ...source } = useProviderLibraryDataSource(kind, {
    selectedGroup,
    includeAdult: isAdultUnlocked,
    active: isActive,
  });
  const titles = itemsMatchSelectedGroup ? selectedItems : NO_TITLES;
  // After a switch of provider, or when a category is hidden, another one takes its place for good.
  const shownGroup = titles.length > 0 ? source.selectedGroupMeta?.title : source.chosenTitle;
  useEffect(() => {
    if (shownGroup !== undefined) select(shownGroup);
  }, [shownGroup]);
  useEmptiedCategory(source.selectedGroupMeta, titles.length > 0, () => select(undefined));
  const entries = useMemo(() => listPosterEntries(titles), [titles]);
  const isLoaded = itemsMatchSelectedGroup && !source.isLoadingInitialPage;
  return { ...source, select, titles, entries, isLoaded };
}
