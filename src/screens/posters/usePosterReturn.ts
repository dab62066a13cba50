import { useEffect, useEffectEvent } from 'react';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import type { HomeRouteParams } from '../../core/routeParams';
import type { TvFocusKey } from '../../tv/lists/tvFocusKeys';
import { useNavigation, useRoute } from '../../ui/ui';

interface PosterReturn {
  tab: string;
  isActive: boolean;
  groups: readonly ProviderLibraryDataGroup[];
  onReturn(target: { categoryTitle?: string; key?: TvFocusKey }): void;
}

/** The player and the details name the category and the title that they were opened from. */
export function usePosterReturn({ tab, isActive, groups, ...options }: PosterReturn): void {
  const navigation = useNavigation();
  const { returnTab, returnGroupId, returnContentKey }: HomeRouteParams = useRoute().params ?? {};
  const tell = useEffectEvent(options.onReturn);
  const isMeant = isActive && (!returnTab || returnTab === tab) && Boolean(returnGroupId || returnContentKey);
  useEffect(() => {
    if (!isMeant || groups.length === 0) return;
    const group = groups.find(({ title }) => title === returnGroupId);
    tell({ categoryTitle: group?.title, key: returnContentKey });
    // Taken over for good: otherwise the next visit to the tab would end here again.
    navigation.setParams({ returnGroupId: undefined, returnContentKey: undefined });
  }, [isMeant, groups, returnGroupId, returnContentKey, navigation]);
}
