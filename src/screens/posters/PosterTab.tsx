/*
 * Runs a whole tab of films or series: it picks a category, shows its loaded entries as a grid and
 * opens the drawer, the row menu and the details screen. usePosterCategory supplies the data and
 * usePosterFocus looks after the focus, while PosterTab itself holds the drawer title and the
 * selected key. A change of category is made first, and then focus.grid is asked for a place in
 * it. Through its ref the tab lets its parent focus the content, open the drawer and send the back
 * key.
 */
import { useImperativeHandle, useMemo, useRef, useState } from 'react';
import { CategoryDrawer } from '../../browse/CategoryDrawer';
import { hasRoomForPreview } from '../../browse/hasRoomForPreview';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import { RowMenu } from '../../browse/menu/RowMenu';
import { useRowMenu } from '../../browse/menu/useRowMenu';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { isTV } from '../../core/device/runtimePlatform';
import type { MediaInfoRouteParams } from '../../core/routeParams';
import { titleDetails } from '../../library/playback/titleDetails';
import type { TvEmptySceneHandle } from '../../tv/frames/TvEmptyScene';
import type { TvFocusKey } from '../../tv/lists/tvFocusKeys';
import { tvMetroTheme } from '../../tv/tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  drawBeforePaint,
  type LayoutChangeEvent,
  StyleSheet,
  useIsFocused,
  useNavigation,
  useWindowFacts,
  View,
} from '../../ui/ui';
import { NoPosters } from './NoPosters';
import { PosterGrid } from './PosterGrid';
import { PosterHeader } from './PosterHeader';
import { PosterPreview } from './PosterPreview';
import { type PosterEntry, posterKeyOf } from './posterEntries';
import { resolvePosterGridLayout } from './posterGridLayout';
import { POSTER_KINDS, type PosterKind } from './posterKinds';
import { usePosterCategory } from './usePosterCategory';
import { usePosterFocus } from './usePosterFocus';
import { usePosterReturn } from './usePosterReturn';
import { useSeasonCounts } from './useSeasonCounts';

export const MovieListTVSurface = (props: HomeTabSurfaceProps) => <PosterTab {...props} kind="movie" />;
export const SeriesListTVSurface = (props: HomeTabSurfaceProps) => <PosterTab {...props} kind="series" />;

/** The posters of one category of films or series, and the way to the others. */
function PosterTab({ kind, ...props }: HomeTabSurfaceProps & { kind: PosterKind }) {
  const { isActive, onTvContentFocusClaim } = props;
  const { tab, section } = POSTER_KINDS[kind];
  const isOnTop = useIsFocused();
  const navigation = useNavigation();
  const category = usePosterCategory(kind, isActive);
  const { groups, entries, isLoaded, isLoadingCategories, hasMore, loadMore } = category;
  const categoryTitle = category.selectedGroupMeta?.title;

  /** The category that the open drawer begins with. */
  const [drawerTitle, setDrawerTitle] = useState<string | null>(null);
  const [selectedKey, setSelectedKey] = useState<TvFocusKey | null>(null);
  const { size, onLayout, hasPreview, layout } = usePosterGridSize();

  // Falls back to the first category when the title is unknown, and returns false when there are
  // none at all. The header calls it through a wrapper, since a press event handed over as the
  // first argument would be taken for the title.
  const openDrawer = (title = categoryTitle) => {
    const start = groups.find((group) => group.title === title) ?? groups[0];
    if (!start) return false;
    setDrawerTitle(start.title);
    return true;
  };
  const closeDrawer = () => setDrawerTitle(null);
  const menu = useRowMenu({
    tab,
    section,
    groups,
    items: category.titles,
    isActive,
    isLoadingCategories,
    isLoaded,
    keyOf: posterKeyOf,
    openDrawer,
    closeDrawer,
    // focus is declared further down, so useRowMenu must not call these functions during the
    // render, only later.
    findItem: (key) => focus.grid.want({ key }),
    // The index goes along for a title that is gone by then: once Drama 2 is hidden, Drama 3 is in
    // its place.
    comeBackTo: (key, index) => focus.grid.want({ key, index }),
    onOpen: (key) => entries.some((entry) => entry.key === key) && focus.grid.want({ key }),
  });
  const focus = usePosterFocus({
    tab,
    categoryTitle,
    entries,
    isLoaded,
    hasMore,
    loadMore,
    isActive,
    isSidebarOpen: props.isSidebarOpen === true,
    isFree: isOnTop && drawerTitle === null && !menu.target,
    numColumns: layout.numColumns,
    hasPreview,
    // Off the television the selection changes by opening a title, not by focus.
    onTarget: (key) => isTV && setSelectedKey(key),
    openCategories: openDrawer,
  });
  usePosterReturn({
    tab,
    isActive,
    groups,
    onReturn({ categoryTitle: title, key }) {
      // Without a title the current category stays, and only the key is asked for.
      if (title) category.select(title);
      focus.grid.want({ section: title, key });
    },
  });

  // Selected key, preview and scroll offset belong to the category being left, so they are reset
  // before index 0 of the new one is asked for. Until a poster takes the focus, the preview then
  // falls back to the first entry.
  const selectCategory = (title: string) => {
    category.select(title);
    setSelectedKey(null);
    focus.setPreviewImmediately(null);
    focus.listRef.current?.scrollToOffset({ offset: 0, animated: false });
    focus.grid.want({ section: title, index: 0 });
    onTvContentFocusClaim?.();
    closeDrawer();
  };
  // An empty category has no poster to focus, so the focus goes to the first sort button, which
  // the header shows as long as a category is selected.
  const returnFromDrawer = () => {
    if (entries.length > 0) focus.grid.enter();
    else focus.sortButton.current?.requestTVFocus?.();
  };
  const openDetails = ({ key, title }: PosterEntry) => {
    setSelectedKey(key);
    focus.markItemFocused(key);
    const details: MediaInfoRouteParams = {
      ...titleDetails(title),
      returnGroupId: categoryTitle,
      returnContentKey: key,
      returnTab: tab,
    };
    navigation.navigate('MediaInfo', details);
  };

  // The preview key comes first, then the selected key, then the first entry. A key that is no
  // longer among the entries counts as none, so a hidden title does not stay in the preview; an
  // empty category gives undefined.
  const previewed = useMemo(() => {
    const entryOf = (key: TvFocusKey | null) => key && entries.find((entry) => entry.key === key);
    return entryOf(focus.previewKey) || entryOf(selectedKey) || entries[0];
  }, [entries, focus.previewKey, selectedKey]);
  const seasonCountOf = useSeasonCounts(previewed, isActive);

  const emptyScene = useRef<TvEmptySceneHandle>(null);
  // There is no dependency list, so the handle is made anew after each render and its functions
  // see the current menu and drawer.
  useImperativeHandle(props.ref, () => {
    const focusContent = () => {
      // The ref of the empty scene is null while posters are shown, and the call then does
      // nothing.
      emptyScene.current?.focusAction();
      return focus.grid.enter();
    };
    // Closes one layer for each call, the menu before the drawer. False tells the caller that
    // nothing was open, so back can mean something else.
    const closeTransientUi = () => {
      if (menu.target) menu.close();
      else if (drawerTitle !== null) closeDrawer();
      else return false;
      return true;
    };
    return {
      // No categories at all also counts as ready, since there is nothing whose titles could load.
      isDataReady: () => !isLoadingCategories && (isLoaded || groups.length === 0),
      focusPrimaryContent: focusContent,
      restoreReturnTarget: focusContent,
      openCategoryPicker: openDrawer,
      isModalOpen: () => menu.target !== null,
      isCategoryDrawerOpen: () => drawerTitle !== null,
      closeTransientUi,
      handleBack: closeTransientUi,
    };
  });

  // Undefined for an empty category: the grid gives way to NoPosters and the button for sorting
  // titles is disabled.
  const [first] = entries;
  return (
    <View style={styles.screen}>
      {categoryTitle !== undefined && (
        <PosterHeader
          categoryTitle={categoryTitle}
          onOpenCategories={() => openDrawer()}
          onSortCategories={() => menu.orderCategories(categoryTitle)}
          onSortFocus={() => onTvContentFocusClaim?.()}
          onSortTitles={first && (() => menu.orderItems(first.title, first.key))}
          sortButtonRef={focus.sortButton}
        />
      )}
      <View style={styles.panes}>
        <View onLayout={onLayout} style={styles.pane}>
          {first && category.selectedGroupMeta ? (
            <PosterGrid
              categoryKey={category.selectedGroupMeta.key}
              entries={entries}
              getEntry={focus.getEntry}
              getTileProps={focus.getTileProps}
              hasMore={hasMore}
              kind={kind}
              layout={layout}
              listRef={focus.listRef}
              loadMore={loadMore}
              onLongPress={({ key, title }) => menu.orderItems(title, key)}
              onPress={openDetails}
              seasonCountOf={seasonCountOf}
              selectedKey={selectedKey}
              size={size}
            />
          ) : (
            <NoPosters
              ref={emptyScene}
              isReading={isLoadingCategories || !isLoaded}
              kind={kind}
              onBack={groups.length === 0 ? props.onReturnToSidebar : undefined}
            />
          )}
          {isTV && <MiniPlayerDoorway />}
        </View>
        {hasPreview && categoryTitle !== undefined && (
          <PosterPreview
            categoryTitle={categoryTitle}
            kind={kind}
            seasonCount={previewed ? seasonCountOf(previewed) : 0}
            title={previewed?.title}
          />
        )}
      </View>
      <CategoryDrawer
        diagnosticSurface={`${tab}-categories`}
        groups={groups}
        initialTitle={drawerTitle}
        onClose={closeDrawer}
        onClosedFocusReturn={returnFromDrawer}
        onLongPress={menu.orderCategories}
        onSelect={selectCategory}
        selectedTitle={categoryTitle}
      />
      {menu.target && <RowMenu groups={groups} onClose={menu.close} section={section} target={menu.target} />}
    </View>
  );
}

/** The place for the posters, measured: the sidebar and the preview take some of the window. */
function usePosterGridSize() {
  const window = useWindowFacts();
  const metrics = useTvPlatformMetrics();
  // The window serves as the size until the first layout event.
  const [size, setSize] = useState({ width: window.width, height: window.height });
  // Judged by the window, not by the measured place: the preview itself narrows that place, and
  // could otherwise switch itself on and off.
  const hasPreview = hasRoomForPreview({ isTV, width: window.width }, metrics);
  const { width, height } = size;
  // Memoised, because PosterGrid rebuilds its tiles when layout.tile is another object.
  const layout = useMemo(
    () => resolvePosterGridLayout({ width, height, isTV, hasPreview }, metrics),
    [width, height, hasPreview, metrics],
  );
  const onLayout = ({ nativeEvent }: LayoutChangeEvent) => {
    const place = { width: nativeEvent.layout.width, height: nativeEvent.layout.height };
    // A hidden tab of a phone has no size.
    if (place.width > 0 && place.height > 0 && (place.width !== width || place.height !== height))
      drawBeforePaint(() => setSize(place));
  };
  return { size, onLayout, hasPreview, layout };
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: tvMetroTheme.colors.background },
  panes: { flex: 1, minHeight: 0, flexDirection: 'row' },
  pane: { flex: 1, minWidth: 0 },
});
