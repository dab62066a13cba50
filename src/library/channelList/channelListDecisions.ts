// Rules of a channel list for focus, select and back, apart from how it is drawn. The live tab asks for two of them: which
// channel its preview is of, and whether there is room for one pane alone.

/** Closing the unlock dialog comes first, then the way back to the categories; "bubble" leaves it to others. */
export function resolveChannelListBackAction({
  unlockMode,
  isCompactLayout,
  showCategories,
}: {
  unlockMode: string | null | undefined;
  isCompactLayout: boolean;
  showCategories: boolean;
}): 'closeUnlockDialog' | 'showCategories' | 'bubble' {
  if (unlockMode) return 'closeUnlockDialog';
  return isCompactLayout && !showCategories ? 'showCategories' : 'bubble';
}

export function resolveChannelListFocusedChannelId({
  channelIds,
  preferredFocusChannelId,
  currentStreamId,
  currentFocusedChannelId,
}: {
  channelIds: readonly string[];
  preferredFocusChannelId?: string | null;
  currentStreamId?: string | null;
  currentFocusedChannelId?: string | null;
}): string | null {
  const wanted = [preferredFocusChannelId, currentStreamId, currentFocusedChannelId];
  return wanted.find((id) => id && channelIds.includes(id)) ?? channelIds[0] ?? null;
}

export function usesSinglePaneChannelLayout({
  isTV,
  width,
  viewMode,
}: {
  isTV: boolean;
  width: number;
  viewMode: string;
}): boolean {
  return !isTV && (width < 600 || viewMode === 'epg');
}

/** Pictures that load while a list scrolls cost these devices frames. */
export function shouldDeferPrefetch({
  platformOS,
  isTV,
}: {
  platformOS?: string;
  isTV?: boolean;
} = {}): boolean {
  return platformOS === 'android' || (isTV === true && (platformOS === 'ios' || platformOS === 'tvos'));
}

export function shouldEnableEpgSelectFallback({
  isActive,
  hasActionMenu,
  hasCategoryDrawer,
  unlockMode,
}: {
  isActive: boolean;
  hasActionMenu: boolean;
  hasCategoryDrawer: boolean;
  unlockMode: string | null | undefined;
}): boolean {
  return isActive && !hasActionMenu && !hasCategoryDrawer && !unlockMode;
}

// The key press that chose a category or left the player arrives once more in the list that appears under it.

export function shouldSuppressEpgSelectFallbackAfterGroupSelect({
  isTV,
  viewMode,
}: {
  isTV: boolean;
  viewMode: string;
}): boolean {
  return isTV && viewMode === 'epg';
}

interface PlayerReturn {
  hasReturnGroupId: boolean;
  hasFocusChannelId: boolean;
}

export function shouldSuppressTVSelectAfterPlayerReturn({
  isTV,
  hasReturnGroupId,
  hasFocusChannelId,
}: PlayerReturn & { isTV: boolean }): boolean {
  return isTV && (hasReturnGroupId || hasFocusChannelId);
}

export function shouldSuppressTVSelectAfterCategorySelect({ isTV }: { isTV: boolean }): boolean {
  return isTV;
}

export function shouldShowChannelPaneOnPlayerReturn({
  isCompactLayout,
  hasReturnGroupId,
  hasFocusChannelId,
}: PlayerReturn & { isCompactLayout: boolean }): boolean {
  return isCompactLayout && (hasReturnGroupId || hasFocusChannelId);
}

export function shouldChannelHavePreferredFocus({
  preferredFocusChannelId,
  channelId,
  shouldFocusFirstItem,
  isFirstItem,
}: {
  preferredFocusChannelId?: string | null;
  channelId: string;
  shouldFocusFirstItem: boolean;
  isFirstItem: boolean;
}): boolean {
  return preferredFocusChannelId
    ? preferredFocusChannelId === channelId
    : shouldFocusFirstItem && isFirstItem;
}

/** Up from the first row belongs to the header while that takes over. */
export function shouldFastScrollHandleChannelListMove({
  headerHandoverEnabled,
  direction,
  currentIndex,
  targetIndex,
}: {
  headerHandoverEnabled: boolean;
  direction: 'up' | 'down';
  currentIndex: number;
  targetIndex: number;
}): boolean {
  return !(headerHandoverEnabled && direction === 'up' && currentIndex === 0 && targetIndex === 0);
}

export function shouldCategoryHavePreferredFocus({
  hasPreferredChannelFocus,
  restoreFocusOnSelectedCategory,
  isSelected,
  hasFocusedCategory,
  isFirstItem,
}: {
  hasPreferredChannelFocus: boolean;
  restoreFocusOnSelectedCategory: boolean;
  isSelected: boolean;
  hasFocusedCategory: boolean;
  isFirstItem: boolean;
}): boolean {
  if (hasPreferredChannelFocus) return false;
  if (restoreFocusOnSelectedCategory) return isSelected;
  return !hasFocusedCategory && isFirstItem;
}

export function shouldSuspendCategoryFocusForPlayerReturn({
  isTV,
  hasPreferredChannelFocus,
}: {
  isTV: boolean;
  hasPreferredChannelFocus: boolean;
}): boolean {
  return isTV && hasPreferredChannelFocus;
}
