import { useEffect, useRef } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import type { HomeRouteParams } from '../../core/routeParams';
import { TV_FAST_SCROLL_PAGE_ROWS } from '../../tv/focus/fastScrollRules';
import type { ThemedTextInputElement } from '../../tv/frames/ThemedTextInput';
import { useTvPosterGridFocus } from '../../tv/lists/useTvPosterGridFocus';
import { type FixedListElement, isFocusNowhere, useNavigation, useRemoteEvents, useRoute } from '../../ui/ui';

interface SearchFocusOptions {
  itemKeys: readonly string[];
  isActive: boolean;
  isSidebarOpen: boolean;
  /** Nothing lies over the tab. */
  isFree: boolean;
  /** The hits are those of what people have typed. */
  isSettled: boolean;
  /** Left was pressed in the field. */
  onLeftOfField(): void;
}

/** The focus of the search: first in the field, then among the hits, and back to the one that people left from. */
export function useSearchFocus(options: SearchFocusOptions) {
  const { itemKeys, isActive, isFree, isSettled, onLeftOfField } = options;
  const fieldRef = useRef<ThemedTextInputElement>(null);
  const listRef = useRef<FixedListElement>(null);
  const enabled = isTV && isActive && !options.isSidebarOpen;
  const { grid, requestFocus, getTileProps, leaveGrid } = useTvPosterGridFocus({
    enabled,
    isReady: isFree,
    isLoaded: isSettled,
    itemKeys,
    listRef,
    numColumns: 1,
    pageRows: TV_FAST_SCROLL_PAGE_ROWS,
    diagnosticSurface: 'search-hits',
    screenId: 'search',
    hasPreview: false,
    focusStandIn() {
      if (isFocusNowhere()) fieldRef.current?.focus?.();
      return true;
    },
  });

  // Whoever comes to search wants to type.
  const wasActive = useRef(false);
  useEffect(() => {
    if (isActive && !wasActive.current) fieldRef.current?.focus?.();
    if (!isActive && wasActive.current) fieldRef.current?.blur?.();
    wasActive.current = isActive;
  }, [isActive]);
  useRemoteEvents(({ eventType, eventKeyAction }) => {
    const isLeftPress = eventType === 'left' && eventKeyAction === 0;
    if (isLeftPress && enabled && isFree && fieldRef.current?.isFocused()) onLeftOfField();
  });

  const navigation = useNavigation();
  const { returnContentKey }: HomeRouteParams = useRoute().params ?? {};
  useEffect(() => {
    if (!isActive || !returnContentKey) return;
    requestFocus(returnContentKey);
    navigation.setParams({ returnContentKey: undefined });
  }, [isActive, returnContentKey, requestFocus, navigation]);

  return {
    fieldRef,
    listRef,
    getTileProps,
    focusHits: grid.enter,
    leaveHits: leaveGrid,
    focusField() {
      leaveGrid();
      fieldRef.current?.focus?.();
      return true;
    },
    /** The first hit gets the focus once it is there. A finger needs none. */
    awaitHits: () => isTV && grid.want({ index: 0 }),
  };
}
