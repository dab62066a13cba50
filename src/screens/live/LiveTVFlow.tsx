/*
 * Puts together the live tab from one channel controller, one focus object and the local state for
 * the drawer, the PIN overlay and the phone's category list. Picking a category, whether in the
 * drawer or in the phone's list, goes through the same function, which moves the focus, the
 * selection and what is on screen. Rows get their actions through a context, while the parent
 * drives the tab through the imperative handle: back, focus, the category picker and readiness.
 * The drawer counts as closed while its title is null, and the PIN overlay while its channel id
 * is.
 */
import { createRef, useImperativeHandle, useState } from 'react';
import { CategoryDrawer } from '../../browse/CategoryDrawer';
import { useRowMenu } from '../../browse/menu/useRowMenu';
import type { LiveTabSurfaceProps } from '../../browse/tabSurface';
import { isTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { usesSinglePaneChannelLayout } from '../../library/channelList/channelListDecisions';
import { rememberTvFocusedCategory } from '../../tv/focus/rememberTvFocus';
import { getTvFocusMemory } from '../../tv/focus/TvFocusMemory';
import { StyleSheet, useIsFocused, useWindowFacts, View } from '../../ui/ui';
import { useGuideChannels } from './guide/useGuideChannels';
import { LiveRowHostContext } from './LiveChannelRow';
import { LiveHeaderBar, type LiveViewButtons } from './LiveHeaderBar';
import { LiveMenu } from './LiveMenu';
import { LivePane } from './LivePane';
import { PhoneBackBar, PhoneCategories } from './PhoneCategories';
import { UnlockOverlay } from './UnlockOverlay';
import { useLiveChannelController } from './useLiveChannelController';
import { useLiveFocus } from './useLiveFocus';
import { useLivePlayerReturn } from './useLivePlayerReturn';
import { useLiveRowHost } from './useLiveRowHost';
import { useLiveViewMode } from './useLiveViewMode';

/** The live tab: the channels of one category, and the way to the others. */
export function LiveTVFlow(props: LiveTabSurfaceProps) {
  const { isActive, isSidebarOpen = false, returnTab } = props;
  const { width, height } = useWindowFacts();
  const isOnTop = useIsFocused();
  const controller = useLiveChannelController(props);
  const { groups, selectedItems, selectedGroupMeta, isLoadingCategories } = controller;
  const categoryTitle = selectedGroupMeta?.title;

  /** On TV: the category that the open drawer begins with. */
  const [drawerTitle, setDrawerTitle] = useState<string | null>(null);
  // Set by a row that asks for the PIN; the overlay is mounted for exactly as long as this holds
  // an id.
  const [lockedId, setLockedId] = useState<string | null>(null);
  // Matters in the single pane alone, where it decides between categories and channels. With two
  // panes both are shown whatever it says.
  const [showsCategories, setShowsCategories] = useState(true);
  const { viewMode, switchViewMode } = useLiveViewMode(props.forcedViewMode);
  const guideChannels = useGuideChannels(selectedItems, viewMode);
  // A television has a drawer for them. Without categories only the place of the channels can say why.
  const hasCategoryList = !isTV && groups.length > 0;
  // False on a television, and also without groups, since both leave no category list to switch
  // to.
  const isSinglePane = hasCategoryList && usesSinglePaneChannelLayout({ isTV, width, viewMode });
  // A phone on its side has no line to spare above the guide.
  const hasBackBar = isSinglePane && !(viewMode === 'epg' && width > height);
  const closeDrawer = () => setDrawerTitle(null);
  // Without a title it begins with the selected category. A title that is not among the groups
  // falls back to that one too, and with neither the drawer stays closed.
  const openDrawer = (title = categoryTitle) => {
    const start = groups.find((group) => group.title === title) ?? selectedGroupMeta;
    if (start) setDrawerTitle(start.title);
  };

  // Made once and kept over all renders: the header bar attaches its buttons to these refs, and
  // the focus logic reads the same ones.
  const [viewButtons] = useState<LiveViewButtons>(() => ({ list: createRef(), epg: createRef() }));
  const { focus, listRef, attachList, setFocusedChannelId, findEntry } = useLiveFocus({
    controller,
    shownChannels: guideChannels.shownChannels,
    isActive,
    isSidebarOpen,
    tvSelectSuppressionKey: props.tvSelectSuppressionKey,
    isFree: isOnTop && drawerTitle === null,
    viewButtons,
    viewMode,
    openCategories: openDrawer,
  });
  // The row menu calls this both to find an item and to come back to it, so both end at the
  // channel with that id, with its index as a second hint.
  const comeBackTo = (channelId: string, index: number) => focus.returnToChannel(channelId, index);
  const menu = useRowMenu({
    tab: 'channels',
    section: 'live',
    groups,
    items: selectedItems,
    isActive,
    isLoadingCategories,
    isLoaded: controller.itemsMatchSelectedGroup,
    keyOf: ({ id }) => id,
    openDrawer,
    closeDrawer,
    findItem: comeBackTo,
    comeBackTo,
  });
  // The focus logic knows categories by key, the controller by title. An absent or unknown title
  // gives undefined.
  const sectionOf = (title?: string) => groups.find((group) => group.title === title)?.key;
  useLivePlayerReturn({
    isActive,
    groups,
    // The drawer has to go first, as the list does not count as free for the focus while a drawer
    // title is set.
    onReturn() {
      closeDrawer();
      focus.awaitReturn();
    },
    // On a phone the channels must be in view before one of them can be returned to. A channel
    // that cannot be shown is dropped from the answer, which then names the category alone.
    onTarget(target) {
      setShowsCategories(false);
      const { categoryTitle: title, channelId } = target;
      if (title) controller.setSelectedGroup(title);
      const key = channelId && guideChannels.canShow(channelId) ? channelId : undefined;
      focus.list.answer({ section: sectionOf(title), key });
    },
  });

  // Shared by the phone's list and the drawer; closing the drawer and leaving the categories are
  // each without effect where the other is in use.
  const selectCategory = (title: string) => {
    rememberTvFocusedCategory(getTvFocusMemory(), title);
    focus.enterCategory({ section: sectionOf(title), find: findEntry, index: 0 });
    // Picking the category that is already shown changes no title, so the list is sent back to its
    // top by hand.
    if (title === categoryTitle) listRef.current?.scrollToOffset({ offset: 0, animated: false });
    controller.setSelectedGroup(title);
    closeDrawer();
    setShowsCategories(false);
  };
  const host = useLiveRowHost({
    channels: selectedItems,
    place: { categoryTitle, returnTab },
    focus,
    setFocusedChannelId,
    askForPin: setLockedId,
    openCategories: openDrawer,
    openLiveChannelActions: (channel) => menu.orderItems(channel),
  });

  // There is no dependency list, so the handle is rebuilt with each render and its functions see
  // the present menu, drawer and selection.
  useImperativeHandle(props.ref, () => {
    const isPaneOverCategories = isSinglePane && !showsCategories;
    // Closes one layer per call, the uppermost first, and says whether there was one. With the
    // menu open over the drawer, the first call closes the menu and the second the drawer. In a
    // single pane the channels count as the last layer, above the categories; after that, false
    // leaves the back press to the caller.
    const closeTransientUi = () => {
      if (menu.target) menu.close();
      else if (drawerTitle !== null) closeDrawer();
      else if (lockedId !== null) setLockedId(null);
      else if (isPaneOverCategories) setShowsCategories(true);
      else return false;
      return true;
    };
    return {
      // After a change of category the old items can still be there for a while; they do not count
      // as ready.
      isDataReady: () => !isLoadingCategories && controller.itemsMatchSelectedGroup,
      focusPrimaryContent: focus.enter,
      restoreReturnTarget: focus.enter,
      openCategoryPicker() {
        if (isTV) openDrawer();
        else setShowsCategories(true);
        // On a television there is nothing to pick from without groups, and the caller is told so.
        return !isTV || groups.length > 0;
      },
      // The drawer is left out here and has its own question below.
      isModalOpen: () => menu.target !== null || lockedId !== null,
      isCategoryDrawerOpen: () => drawerTitle !== null,
      closeTransientUi,
      handleBack: closeTransientUi,
    };
  });

  // Ordering the channels starts from one of them, so the header uses the first; an empty category
  // disables the action.
  const [firstChannel] = selectedItems;
  const header = isTV && (
    <LiveHeaderBar
      categorySortAction={{
        disabled: !categoryTitle,
        onPress: () => categoryTitle && menu.orderCategories(categoryTitle),
      }}
      itemSortAction={{
        disabled: !firstChannel,
        onPress: () => firstChannel && menu.orderItems(firstChannel),
      }}
      onViewModeChange={switchViewMode}
      selectedGroup={categoryTitle}
      viewButtons={viewButtons}
      viewMode={viewMode}
    />
  );
  // In a single pane either the categories or the channels are mounted, not both at once. The
  // drawer stays mounted on a television and is opened and closed through its initial title.
  return (
    <LiveRowHostContext value={host}>
      <View style={styles.screen}>
        {hasCategoryList && (showsCategories || !isSinglePane) && (
          <PhoneCategories
            groups={groups}
            isAlone={isSinglePane}
            onLongPress={menu.orderCategories}
            onSelect={selectCategory}
            selectedTitle={categoryTitle}
          />
        )}
        {!(isSinglePane && showsCategories) && (
          <View style={styles.pane}>
            {hasBackBar && <PhoneBackBar onPress={() => setShowsCategories(true)} title={categoryTitle} />}
            <LivePane
              controller={controller}
              focus={focus}
              guideChannels={guideChannels}
              header={header}
              listRef={attachList}
              viewMode={viewMode}
            />
          </View>
        )}
        {isTV && (
          <CategoryDrawer
            diagnosticSurface="live-categories"
            groups={groups}
            initialTitle={drawerTitle}
            onClose={closeDrawer}
            onClosedFocusReturn={focus.enter}
            onLongPress={menu.orderCategories}
            onSelect={selectCategory}
            selectedTitle={categoryTitle}
          />
        )}
        {menu.target && (
          <LiveMenu channels={selectedItems} groups={groups} onClose={menu.close} target={menu.target} />
        )}
        {lockedId !== null && <UnlockOverlay channelId={lockedId} onClose={() => setLockedId(null)} />}
      </View>
    </LiveRowHostContext>
  );
}

/**
 * Without the minimum width of 0, long content could keep the pane from shrinking beside the
 * category list.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, flexDirection: 'row', backgroundColor: settingsPalette.background },
  pane: { flex: 1, minWidth: 0 },
});
