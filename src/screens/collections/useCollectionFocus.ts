import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { HomeRouteParams, HomeTabId } from '../../core/routeParams';
import type { TvEmptySceneHandle } from '../../tv/frames/TvEmptyScene';
import type { TvFocusKey } from '../../tv/lists/tvFocusKeys';
import { useTvPosterGridFocus } from '../../tv/lists/useTvPosterGridFocus';
import { type FixedListElement, useNavigation, useRoute } from '../../ui/ui';

export interface CollectionFocusOptions {
  /** Also names the tab in the focus memory. */
  tab: HomeTabId;
  itemKeys: readonly TvFocusKey[];
  isActive: boolean;
  /** Nothing lies over the tab. */
  isFree: boolean;
  /** The grid knows its size. */
  isMeasured: boolean;
  numColumns: number;
  emptyScene: RefObject<TvEmptySceneHandle | null>;
  /** The row that has the focus is always the first in view. */
  hasRowOnTop: boolean;
  /** The item whose menu is open. */
  menuKey: TvFocusKey | undefined;
}

/** The remote among favourites or watched items: the way in, and back from wherever it led. */
export function useCollectionFocus(options: CollectionFocusOptions) {
  const { tab, itemKeys, isActive, isFree, isMeasured, emptyScene, menuKey, hasRowOnTop } = options;
  const navigation = useNavigation();
  const { returnContentKey, focusChannelId }: HomeRouteParams = useRoute().params ?? {};
  const listRef = useRef<FixedListElement>(null);
  const focus = useTvPosterGridFocus({
    ...options,
    enabled: isTV && isActive,
    isReady: isTV && isFree && (isMeasured || itemKeys.length === 0),
    listRef,
    diagnosticSurface: `${tab}-grid`,
    screenId: tab,
    hasPreview: isTV,
    focusStandIn() {
      emptyScene.current?.focusAction();
      return emptyScene.current !== null;
    },
    onItemFocus(_, index) {
      if (hasRowOnTop) listRef.current?.scrollToIndex({ index, animated: false });
    },
  });
  const { grid } = focus;

  useEffect(() => grid.want({}), [grid]);
  useEffect(() => {
    if (!isActive || !(returnContentKey || focusChannelId)) return;
    grid.want({ key: returnContentKey });
    // A finger leaves the grid scrolled, and what was watched just now has moved to its front.
    if (!isTV && tab === 'recent') listRef.current?.scrollToOffset({ offset: 0, animated: false });
    // Taken over for good: otherwise the next visit to the tab would end here again.
    navigation.setParams({ returnContentKey: undefined, focusChannelId: undefined });
  }, [grid, tab, isActive, returnContentKey, focusChannelId, navigation]);

  /** The order screen may have asked for the menu of another item. */
  const returnFromMenu = useEffectEvent((key: TvFocusKey) =>
    grid.want({ key, index: itemKeys.indexOf(key) }),
  );
  useEffect(() => {
    if (menuKey) returnFromMenu(menuKey);
  }, [menuKey]);

  return {
    ...focus,
    listRef,
    /** To the item that had the focus last, as soon as the list is drawn in its new order. */
    returnToItem: () => grid.want({ key: grid.getCurrentKey() ?? undefined }),
  };
}
