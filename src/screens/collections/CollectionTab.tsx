import {
  type ComponentType,
  type ReactNode,
  useCallback,
  useImperativeHandle,
  useMemo,
  useRef,
  useState,
} from 'react';
import { useTranslation } from 'react-i18next';
import { hasRoomForPreview } from '../../browse/hasRoomForPreview';
import { MiniPlayerDoorway } from '../../browse/MiniPlayerDoorway';
import type { HomeTabSurfaceProps } from '../../browse/tabSurface';
import { resolveTileGridLayout, type TileSize } from '../../browse/tileGridLayout';
import { isTV } from '../../core/device/runtimePlatform';
import type { CollectionItem } from '../../library/collectionTypes';
import { clock } from '../../native/clock';
import { useMiniPlayerFocusTarget } from '../../state/playback/miniPlayerFocusTarget';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import type { TvEmptySceneHandle, TvEmptySceneProps } from '../../tv/frames/TvEmptyScene';
import { TvEmptyScene } from '../../tv/kit';
import { TvCatalogGrid } from '../../tv/lists/TvCatalogGrid';
import type { TvListTileProps } from '../../tv/tiles/TvListTile';
import { tvMetroTheme } from '../../tv/tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { useNewest } from '../../tv/useNewest';
import {
  drawBeforePaint,
  type LayoutChangeEvent,
  StyleSheet,
  useIsFocused,
  useWindowFacts,
  View,
} from '../../ui/ui';
import { useCollectionFocus } from './useCollectionFocus';

export type CollectionTileProps<T> = TileSize &
  Pick<TvListTileProps, 'ref' | 'selected' | 'onPress' | 'onLongPress'> & { item: T };

/** What the parts around the grid know of it. */
export interface CollectionGridState<T> {
  /** The item that has the focus, or had it last. */
  described: T | undefined;
  /** Back to the item that had the focus last, wherever it stands now. */
  returnToItem(): void;
}

export interface CollectionTabProps<T extends CollectionItem> extends HomeTabSurfaceProps {
  tab: 'favorites' | 'recent';
  items: readonly T[];
  tileSize: TileSize;
  Tile: ComponentType<CollectionTileProps<T>>;
  emptyScene: Pick<TvEmptySceneProps, 'icon' | 'title' | 'message'>;
  /** The item whose menu is open. */
  menuItem: T | null;
  onPress(item: T): void;
  onLongPress(item: T): void;
  onCloseMenu(): void;
  renderHeader(state: CollectionGridState<T>): ReactNode;
  renderPreview(described: T | undefined): ReactNode;
}

const ignore = () => {};
const keyOf = ({ libraryKey }: CollectionItem) => libraryKey;

/** A grid of what people keep or have watched, with controls above it and more of the focused item beside it. */
export function CollectionTab<T extends CollectionItem>(props: CollectionTabProps<T>) {
  const { tab, items, Tile, tileSize, menuItem, isActive, onReturnToSidebar } = props;
  const { t } = useTranslation();
  const metrics = useTvPlatformMetrics();
  const isOnTop = useIsFocused();
  const isMiniPlayerShown = useMiniPlayerFocusTarget() !== null;
  const coveredBelow = useMiniPlayerReach();
  const hasPreview = hasRoomForPreview({ isTV, width: useWindowFacts().width }, metrics);
  const { place, onLayout } = usePlace();
  const { numColumns, rowPitch, tile } = useMemo(
    () =>
      resolveTileGridLayout({ width: place.width, isTV, maxColumns: hasPreview ? 6 : 8 }, tileSize, metrics),
    [place.width, hasPreview, tileSize, metrics],
  );

  const itemKeys = useMemo(() => items.map(keyOf), [items]);
  const emptyScene = useRef<TvEmptySceneHandle>(null);
  const focus = useCollectionFocus({
    tab,
    itemKeys,
    isActive,
    isFree: isOnTop && !menuItem,
    isMeasured: place.height > 0,
    numColumns,
    emptyScene,
    // A finger would miss the tile.
    hasRowOnTop: isTV && tab === 'recent',
    menuKey: menuItem?.libraryKey,
  });
  // The tiles say how long ago something was watched, and are only drawn again when they are told to.
  const minute = Math.floor(clock.now() / 60_000);
  const [shownMinute, setShownMinute] = useState(minute);
  if (tab === 'recent' && isActive && isOnTop && minute !== shownMinute) setShownMinute(minute);
  const [selectedKey, setSelectedKey] = useState<string | null>(null);
  const newest = useNewest({
    press(item: T, isLong: boolean) {
      setSelectedKey(item.libraryKey);
      if (isLong) props.onLongPress(item);
      else props.onPress(item);
    },
  });

  useImperativeHandle(props.ref, () => {
    const closeTransientUi = () => {
      if (menuItem) props.onCloseMenu();
      return menuItem !== null;
    };
    return {
      isDataReady: () => true,
      focusPrimaryContent: focus.grid.enter,
      restoreReturnTarget: focus.grid.enter,
      isModalOpen: () => menuItem !== null,
      closeTransientUi,
      handleBack: closeTransientUi,
    };
  });

  const { getTileProps } = focus;
  const renderTile = useCallback(
    ({ item }: { item: T; index: number }) => (
      <Tile
        {...tile}
        {...getTileProps(item.libraryKey)}
        item={item}
        onLongPress={() => newest.current.press(item, true)}
        onPress={() => newest.current.press(item, false)}
        selected={item.libraryKey === selectedKey}
      />
    ),
    [Tile, tile, getTileProps, selectedKey],
  );

  // While the menu of the last item closes, the grid stays where it was.
  if (items.length === 0 && !menuItem) {
    return (
      <TvEmptyScene
        ref={emptyScene}
        {...props.emptyScene}
        actionLabel={isTV ? t('back') : undefined}
        onAction={onReturnToSidebar}
      />
    );
  }
  const described = isTV ? items.find(({ libraryKey }) => libraryKey === focus.previewKey) : undefined;
  const { contentGutter, sectionGap } = metrics.layout;
  return (
    <View style={styles.screen}>
      <View style={styles.pane}>
        {props.renderHeader({ described, returnToItem: focus.returnToItem })}
        <View onLayout={onLayout} style={styles.pane}>
          {place.height > 0 && (
            <TvCatalogGrid
              categoryKey={null}
              columnGap={metrics.tile.gridGap}
              contentPadding={contentGutter}
              coveredBelow={coveredBelow}
              contentPaddingBottom={sectionGap}
              data={items}
              drawDistance={place.height}
              estimatedListSize={place}
              extraData={shownMinute}
              getEntry={focus.getEntry}
              hasMore={false}
              isMiniPlayerShown={isMiniPlayerShown}
              isOpenAbove
              itemSize={rowPitch}
              keyExtractor={keyOf}
              listRef={focus.listRef}
              loadMore={ignore}
              numColumns={numColumns}
              renderItem={renderTile}
            />
          )}
          {isTV && <MiniPlayerDoorway />}
        </View>
      </View>
      {hasPreview && props.renderPreview(described)}
    </View>
  );
}

/** The place for the grid, measured: the sidebar, the header and the preview take some of the window. */
function usePlace() {
  const [place, setPlace] = useState({ width: 0, height: 0 });
  const onLayout = ({ nativeEvent }: LayoutChangeEvent) => {
    const { width, height } = nativeEvent.layout;
    // A hidden tab of a phone has no size.
    if (width > 0 && height > 0 && (width !== place.width || height !== place.height))
      drawBeforePaint(() => setPlace({ width, height }));
  };
  return { place, onLayout };
}

const styles = StyleSheet.create({
  screen: { flex: 1, flexDirection: 'row', backgroundColor: tvMetroTheme.colors.background },
  pane: { flex: 1, minWidth: 0, minHeight: 0 },
});
