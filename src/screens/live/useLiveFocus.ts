import { useEffect, useInsertionEffect, useMemo, useRef, useState } from 'react';
import { clock } from '../../native/clock';
import { useIPTVEpgLibrary } from '../../state';
import { TV_FAST_SCROLL_PAGE_ROWS } from '../../tv/fastScroll/fastScrollRules';
import { useTVListFastScroll } from '../../tv/fastScroll/useTVListFastScroll';
import { useTVFocusableRefMap } from '../../tv/focusReturn/useTVFocusableRefMap';
import { safeScrollToIndex } from '../../tv/grid/safeScrollToIndex';
import { type FixedListElement, isFocusNowhere, tagOf, useRemoteEvents } from '../../ui/ui';
import { resolveLiveCategoryFocusIntent } from './guide/resolveLiveCategoryFocusIntent';
import type { LiveChannel } from './LiveChannelList';
import { LiveFocus } from './LiveFocus';
import type { LiveViewButtons } from './LiveHeaderBar';
import { markRowsPassing } from './passingRows';
import type { LiveChannelController } from './useLiveChannelController';
import type { LiveViewMode } from './useLiveViewMode';

/** Where in the view a row comes to stand that the focus jumps to. */
const ROW_AT = 0.45;
const MOVES = new Set(['up', 'down', 'left', 'right']);

interface LiveFocusOptions {
  controller: LiveChannelController;
  /** Those of the category that are on screen. */
  shownChannels: readonly LiveChannel[];
  isFree: boolean;
  isSidebarOpen: boolean;
  viewButtons: LiveViewButtons;
  /** In the guide left leads through the programmes first; it opens the categories itself. */
  viewMode: LiveViewMode;
  openCategories(): void;
}

/** The remote in the channel list: page keys jump, left leads to the categories. */
export function useLiveFocus({
  controller,
  shownChannels,
  isFree,
  isSidebarOpen,
  viewButtons,
  viewMode,
  ...options
}: LiveFocusOptions) {
  const { selectedGroupMeta, itemsMatchSelectedGroup, isLoadingMore, hasMore } = controller;
  const list = useRef<FixedListElement>(null);
  const { refs, getRefCallback } = useTVFocusableRefMap();
  const channelIds = useMemo(() => shownChannels.map(({ id }) => id), [shownChannels]);
  const { epg } = useIPTVEpgLibrary();
  const [focus] = useState(() => new LiveFocus());
  const itemCount = channelIds.length;
  const isLoaded = itemsMatchSelectedGroup && selectedGroupMeta !== null;
  useInsertionEffect(() => {
    focus.view = {
      isGuide: viewMode === 'epg',
      categoryTitle: selectedGroupMeta?.title,
      channelIds,
      isLoaded,
      isLoadingMore,
      hasMore,
      isFree,
      loadMore: () => void controller.loadMore(),
      scrollToIndex: (index) =>
        void safeScrollToIndex(list.current, { index, itemCount, viewPosition: ROW_AT }),
      getRow: (id) => refs.get(id),
      findEntry: () =>
        resolveLiveCategoryFocusIntent({ viewMode, channels: shownChannels, epg, nowMs: clock.now() }),
      focusHeader: () => viewButtons[viewMode].current?.requestTVFocus?.(),
    };
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of these may be what the focus waits for
  useEffect(() => focus.serve(), [focus, channelIds, isLoaded, isLoadingMore, isFree]);
  useEffect(() => () => focus.withdraw(), [focus]);
  useEffect(() => {
    if (isSidebarOpen) focus.withdraw();
  }, [focus, isSidebarOpen]);
  const shownMode = useRef(viewMode);
  useEffect(() => {
    // The pressed button went with its list, and stands above the other one now.
    if (shownMode.current !== viewMode) viewButtons[viewMode].current?.requestTVFocus?.();
    shownMode.current = viewMode;
  }, [viewMode, viewButtons]);

  useRemoteEvents(({ eventType, eventKeyAction, focusedTag }) => {
    if (!isFree || eventKeyAction === 1 || !MOVES.has(eventType)) return;
    // A key moves nothing before the list is there, and the wish for it stands.
    if (isLoaded || !isFocusNowhere()) focus.withdraw();
    const isOnFirstButton = focusedTag !== undefined && focusedTag === tagOf(viewButtons.list.current);
    const isAtEdge = isOnFirstButton || (viewMode === 'list' && focus.hasFocus);
    if (eventType === 'left' && eventKeyAction === 0 && isAtEdge) options.openCategories();
  });
  useTVListFastScroll({
    enabled: isFree,
    itemCount,
    getCurrentIndex: () => focus.currentIndex,
    directionalHandlingPolicy: 'page-events-only',
    pageStep: TV_FAST_SCROLL_PAGE_ROWS,
    onTargetIndex(index, { repeated }) {
      if (repeated) markRowsPassing();
      focus.focusIndex(index);
    },
  });
  return { focus, list, getRefCallback };
}
