import { useEffect, useMemo, useRef, useState, useSyncExternalStore } from 'react';
import type { LibraryItems } from '../library/catalogue/itemRows';
import type { LibraryKind } from '../library/libraryTypes';
import type { Scoped } from '../library/scoping/scopeProviderLibraryItem';
import { useIPTVLibraryAccess, useIPTVProfiles } from '../state';
import { LibraryPages, type PageQuery, type ReadPage } from './LibraryPages';
import { buildProviderLibraryDataGroups, type ProviderLibraryDataGroup } from './libraryGroups';
import { useCategoryOfTitle } from './useCategoryOfTitle';

export const PROVIDER_LIBRARY_DATA_SOURCE_PAGE_SIZE = 100;

export interface ProviderLibraryDataSourceOptions {
  /** By its title. The first category that has anything to show, when there is none of that title. */
  selectedGroup?: string;
  includeAdult?: boolean;
  /** False: nothing is read, and no items are held. */
  active?: boolean;
  /** False: categories only. */
  loadItems?: boolean;
  /** For as long as the screen lives. At most 500. */
  pageSize?: number;
  search?: string;
}

const READS = { live: 'queryLiveChannels', movie: 'queryMovies', series: 'querySeries' } as const;
const NO_GROUPS: readonly ProviderLibraryDataGroup[] = [];

/** The categories of a library and the items of one of them, for whatever lists them. */
export function useProviderLibraryDataSource<K extends LibraryKind>(
  kind: K,
  options: ProviderLibraryDataSourceOptions,
) {
  type Item = Scoped<LibraryItems[K]>;
  const { selectedGroup, includeAdult = false, active = true, loadItems = active, search } = options;
  const access = useIPTVLibraryAccess();
  const { catalogRevision } = access;
  const { groups, isLoadingCategories, error: listingError } = useLibraryGroups(kind, active, includeAdult);
  const chosenGroup = useCategoryOfTitle(groups, selectedGroup);
  // Items are hidden and locked one by one, too, which no count tells.
  const [bare, setBare] = useState({ groups, keys: [] as string[] });
  const bareKeys = bare.groups === groups ? bare.keys : [];
  const firstGroup = groups.find(({ key, count }) => count > 0 && !bareKeys.includes(key)) ?? groups[0];
  const selectedGroupMeta = chosenGroup ?? firstGroup ?? null;

  const [pages] = useState(
    () => new LibraryPages<Item>(options.pageSize ?? PROVIDER_LIBRARY_DATA_SOURCE_PAGE_SIZE),
  );
  const loaded = useSyncExternalStore(pages.published.subscribe, pages.published.get);
  const read = access[READS[kind]] as unknown as ReadPage<Item>;
  const { categoryId, providerId } = selectedGroupMeta ?? {};
  const query = useMemo<PageQuery | null>(() => {
    if (!active || !loadItems || categoryId === undefined || providerId === undefined) return null;
    return { categoryId, providerId, includeAdult, ...(search && { search }) };
  }, [active, loadItems, categoryId, providerId, includeAdult, search]);

  const isBare = loaded.query === query && !loaded.isLoadingInitialPage && loaded.items.length === 0;
  if (query && isBare && !loaded.error && !chosenGroup && firstGroup && !bareKeys.includes(firstGroup.key))
    setBare({ groups, keys: [...bareKeys, firstGroup.key] });

  useEffect(() => {
    pages.open(query, read);
    return () => pages.close();
  }, [pages, query, read]);
  const shownRevision = useRef(catalogRevision);
  useEffect(() => {
    if (shownRevision.current === catalogRevision) return;
    shownRevision.current = catalogRevision;
    void pages.refresh();
  }, [pages, catalogRevision]);

  return {
    groups,
    selectedGroupMeta,
    /** What the category that was asked for is called by now; undefined when it is gone. */
    chosenTitle: chosenGroup?.title,
    selectedItems: loaded.items,
    /** The items are those of the selected category, not of the one before. */
    itemsMatchSelectedGroup: !loaded.isLoadingInitialPage && loaded.query === query,
    isLoadingCategories,
    isLoadingInitialPage: loaded.isLoadingInitialPage,
    isLoadingMore: loaded.isLoadingMore,
    hasMore: loaded.hasMore,
    error: loaded.error ?? listingError,
    reload: pages.reload,
    loadMore: pages.loadMore,
  };
}

/** The last list stays while nothing is read, but not when people have gone to other providers. */
function useLibraryGroups(kind: LibraryKind, active: boolean, includeAdult: boolean) {
  const { activeProviderId, catalogRevision, listCategories } = useIPTVLibraryAccess();
  const { libraryScope } = useIPTVProfiles();
  const scope = JSON.stringify(libraryScope);
  const [listing, setListing] = useState({
    scope,
    groups: NO_GROUPS,
    isLoadingCategories: active,
    error: null as Error | null,
  });
  if (listing.scope !== scope)
    setListing({ scope, groups: NO_GROUPS, isLoadingCategories: active, error: null });
  // biome-ignore lint/correctness/useExhaustiveDependencies: with each of these the categories are others
  useEffect(() => {
    if (!active) return;
    let isCurrent = true;
    const show = (groups: readonly ProviderLibraryDataGroup[], error: Error | null) => {
      if (isCurrent) setListing({ scope, groups, isLoadingCategories: false, error });
    };
    setListing((known) => ({ ...known, isLoadingCategories: true, error: null }));
    listCategories(kind).then(
      (categories) => show(buildProviderLibraryDataGroups(kind, categories), null),
      (error) => show(NO_GROUPS, error instanceof Error ? error : new Error(String(error))),
    );
    return () => {
      isCurrent = false;
    };
  }, [active, activeProviderId, catalogRevision, includeAdult, kind, scope, listCategories]);
  return listing;
}

export const useLiveChannelDataSource = (options: ProviderLibraryDataSourceOptions) =>
  useProviderLibraryDataSource('live', options);
