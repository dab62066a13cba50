import { useCallback, useLayoutEffect, useMemo, useRef, useState } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { createPublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import { useIPTVEpgLibrary } from '../../state';
import { TV_FAST_SCROLL_PAGE_ROWS } from '../../tv/focus/fastScrollRules';
import { rememberTvFocusedChannel, rememberTvFocusedElement } from '../../tv/focus/rememberTvFocus';
import { resolveTvChannelFocusTarget, resolveTvEpgFocusTarget } from '../../tv/focus/resolveTvFocus';
import { getTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import { useTvVirtualizedFocusController } from '../../tv/focus/useTvVirtualizedFocusController';
import { safeScrollToIndex } from '../../tv/lists/safeScrollToIndex';
import { useNewest } from '../../tv/useNewest';
import { type FixedListElement, tagOf, useRemoteEvents } from '../../ui/ui';
import { resolveLiveCategoryFocusIntent } from './guide/resolveLiveCategoryFocusIntent';
import type { LiveChannel } from './LiveChannelList';
import { LiveFocus } from './LiveFocus';
import type { LiveViewButtons } from './LiveHeaderBar';
import { markRowsPassing } from './passingRows';
import type { LiveChannelController } from './useLiveChannelController';
import type { LiveViewMode } from './useLiveViewMode';

/** Where in the view a row comes to stand that the focus jumps to. */
const ROW_AT = 0.45;

interface LiveFocusOptions {
  controller: LiveChannelController;
  /** Those of the category that are on screen. */
  shownChannels: readonly LiveChannel[];
  isActive: boolean;
  isSidebarOpen: boolean;
  /** Another value for each press in the sidebar that led here. */
  tvSelectSuppressionKey: number;
  /** Nothing lies over the list that keeps the focus. */
  isFree: boolean;
  viewButtons: LiveViewButtons;
  /** In the guide left leads through the programmes first; it opens the categories itself. */
  viewMode: LiveViewMode;
  openCategories(): void;
}

/** The remote in the channel list: the way in, page keys, and left to the categories. */
export function useLiveFocus(options: LiveFocusOptions) {
  const { controller, shownChannels, isFree, viewButtons, viewMode } = options;
  const { selectedGroupMeta, itemsMatchSelectedGroup, isLoadingCategories, hasMore } = controller;
  const categoryTitle = selectedGroupMeta?.title;
  const listRef = useRef<FixedListElement>(null);
  const channelIds = useMemo(() => shownChannels.map(({ id }) => id), [shownChannels]);
  const [focusedChannelId] = useState(() => createPublishedValue<string | null>(null));
  const setFocusedChannelId = (id: string) => {
    focusedChannelId.set(id);
    const memory = getTvFocusMemory();
    rememberTvFocusedChannel(memory, categoryTitle, id);
    rememberTvFocusedElement(memory, 'live', `channel:${id}`);
  };
  const enabled = isTV && options.isActive && !options.isSidebarOpen;
  const owner = useTvVirtualizedFocusController({
    enabled,
    isReady: isFree,
    isLoaded: itemsMatchSelectedGroup && (selectedGroupMeta !== null || !isLoadingCategories),
    itemKeys: channelIds,
    section: selectedGroupMeta?.key,
    hasMore,
    loadMore: () => void controller.loadMore(),
    directionalHandlingPolicy: 'page-events-only',
    pageStep: TV_FAST_SCROLL_PAGE_ROWS,
    getEntryKey() {
      const known = { memory: getTvFocusMemory(), availableChannelIds: channelIds };
      const id = focusedChannelId.get();
      const { channelId } =
        viewMode === 'epg'
          ? resolveTvEpgFocusTarget({ ...known, explicitFocusTarget: id })
          : resolveTvChannelFocusTarget({ ...known, categoryId: categoryTitle, explicitChannelId: id });
      return channelId ?? undefined;
    },
    focusStandIn() {
      const button = viewButtons[viewMode].current;
      button?.requestTVFocus?.();
      return button !== null;
    },
    onTargetKey({ targetIndex: index }, move) {
      if (move?.repeated) markRowsPassing();
      safeScrollToIndex(listRef.current, { index, itemCount: channelIds.length, viewPosition: ROW_AT });
    },
    onItemFocus: setFocusedChannelId,
  });
  const [focus] = useState(() => new LiveFocus(focusedChannelId, owner));
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each press
  useLayoutEffect(() => focus.suppressSelect(), [focus, options.tvSelectSuppressionKey]);
  const shownMode = useRef(viewMode);
  useLayoutEffect(() => {
    // The pressed button went with its list, and stands above the other one now.
    if (shownMode.current !== viewMode) {
      owner.deactivate();
      viewButtons[viewMode].current?.requestTVFocus?.();
    }
    shownMode.current = viewMode;
  }, [owner, viewMode, viewButtons]);

  useRemoteEvents(({ eventType, eventKeyAction, focusedTag }) => {
    if (!enabled || !isFree || eventType !== 'left' || eventKeyAction !== 0) return;
    const isOnFirstButton = focusedTag !== undefined && focusedTag === tagOf(viewButtons.list.current);
    if (isOnFirstButton || (viewMode === 'list' && owner.isOwnerFocused())) options.openCategories();
  });

  const { epg } = useIPTVEpgLibrary();
  const newest = useNewest({ viewMode, channels: shownChannels, epg });
  return {
    focus,
    listRef,
    setFocusedChannelId,
    /** A list that is drawn anew begins at its start. */
    attachList: useCallback(
      (list: FixedListElement | null) => {
        listRef.current = list;
        if (list) owner.serve();
      },
      [owner],
    ),
    /** The channel with which a category begins that somebody has just chosen. */
    findEntry: () => resolveLiveCategoryFocusIntent({ ...newest.current, nowMs: clock.now() }),
  };
}
