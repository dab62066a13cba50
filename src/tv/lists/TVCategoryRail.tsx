import { memo, type Ref, useCallback, useImperativeHandle, useMemo, useRef } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import {
  ScrollView,
  type ScrollViewElement,
  type StyleProp,
  type TvElement,
  View,
  type ViewStyle,
} from '../../ui/ui';
import { useNewest } from '../useNewest';
import { CategoryPane } from './CategoryPane';
import { MediaCategoryRow, type MediaCategoryRowProps } from './MediaCategoryRow';
import { getMediaCategoryItemLayoutLength, type MediaCategoryMetrics } from './mediaCategoryMetrics';
import { resolveScrollEventOffsetY } from './resolveScrollEventOffsetY';
import { type MediaCategoryPalette, useMediaCategoryLook } from './useMediaCategoryLook';
import { useTvCategoryRailFocus } from './useTvCategoryRailFocus';

/** The title is the key of the row. */
export interface TVCategoryRailItem {
  title: string;
  count: number;
  isAdult: boolean;
}

export interface TVCategoryRailElement {
  scrollToOffset(to: { offset: number; animated?: boolean }): void;
}

interface ItemHandlers<Item> {
  onPressItem(item: Item, index: number): void;
  onLongPressItem?(item: Item, index: number): void;
  onFocusItem?(item: Item, index: number): void;
  onBlurItem?(item: Item, index: number): void;
}

export interface TVCategoryRailProps<Item extends TVCategoryRailItem> extends ItemHandlers<Item> {
  ref?: Ref<TVCategoryRailElement>;
  title: string;
  items: readonly Item[];
  selectedKey?: string | null;
  /** Takes focus each time the rail becomes active. */
  initialFocusKey?: string | null;
  navigationActive?: boolean;
  onScrollOffsetChange?(offset: number): void;
  getAccessibilityLabel?(item: Item, index: number): string;
  isItemFocusDisabled?(item: Item, index: number): boolean;
  colors?: MediaCategoryPalette;
  metrics?: MediaCategoryMetrics;
  /** As wide as its parent, without a border. */
  compact?: boolean;
  showHeader?: boolean;
  width?: number;
  paneStyle?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
  /** Names the rail in focus diagnostics. */
  diagnosticSurface?: string;
}

/** The categories of a pane or drawer. All rows are mounted, so that focus can enter on any of them at once. */
export function TVCategoryRail<Item extends TVCategoryRailItem>(props: TVCategoryRailProps<Item>) {
  const { items, colors, onScrollOffsetChange, showHeader = true } = props;
  const { palette, metrics } = useMediaCategoryLook(props);
  const scroller = useRef<ScrollViewElement>(null);
  const scrollToOffset = useCallback((offset: number, animated = false) => {
    scroller.current?.scrollTo({ y: Math.max(0, offset), animated });
  }, []);
  useImperativeHandle(
    props.ref,
    () => ({ scrollToOffset: ({ offset, animated }) => scrollToOffset(offset, animated) }),
    [scrollToOffset],
  );
  const getRowRef = useTvCategoryRailFocus({
    titles: items.map((item) => item.title),
    navigationActive: props.navigationActive ?? true,
    initialFocusKey: props.initialFocusKey,
    rowPitch: getMediaCategoryItemLayoutLength(metrics),
    paddingTop: metrics.listPaddingTop,
    scrollToOffset,
    diagnosticSurface: props.diagnosticSurface ?? 'category-rail',
  });

  const newest = useNewest(props);
  const isHeldHeard = props.onLongPressItem !== undefined;
  const handlers = useMemo<ItemHandlers<Item>>(
    () => ({
      onPressItem: (item, index) => newest.current.onPressItem(item, index),
      onLongPressItem: isHeldHeard
        ? (item, index) => newest.current.onLongPressItem?.(item, index)
        : undefined,
      onFocusItem: (item, index) => newest.current.onFocusItem?.(item, index),
      onBlurItem: (item, index) => newest.current.onBlurItem?.(item, index),
    }),
    [isHeldHeard],
  );
  const padding = { paddingTop: metrics.listPaddingTop, paddingBottom: metrics.listPaddingBottom };
  const reportOffset = (event: Parameters<typeof resolveScrollEventOffsetY>[0]) => {
    const offset = resolveScrollEventOffsetY(event);
    if (offset !== null) onScrollOffsetChange?.(offset);
  };
  return (
    <CategoryPane
      title={showHeader ? props.title : undefined}
      palette={palette}
      metrics={metrics}
      compact={props.compact}
      width={props.width}
      style={props.paneStyle}
    >
      <ScrollView
        ref={scroller}
        showsVerticalScrollIndicator={!isTV}
        scrollEventThrottle={16}
        // The browser would follow another row than the one that has the focus.
        style={isTV && ({ overflowAnchor: 'none' } as object)}
        onScroll={onScrollOffsetChange && reportOffset}
        contentContainerStyle={[padding, props.contentContainerStyle]}
      >
        {items.map((item, index) => (
          <RailRow
            key={item.title}
            ref={getRowRef(item.title)}
            item={item}
            index={index}
            handlers={handlers as ItemHandlers<TVCategoryRailItem>}
            isSelected={item.title === props.selectedKey}
            colors={colors}
            metrics={metrics}
            accessibilityLabel={props.getAccessibilityLabel?.(item, index)}
            isTVFocusDisabled={props.isItemFocusDisabled?.(item, index)}
          />
        ))}
      </ScrollView>
    </CategoryPane>
  );
}

type Look = Pick<MediaCategoryRowProps, 'isSelected' | 'colors' | 'accessibilityLabel' | 'isTVFocusDisabled'>;

interface RailRowProps extends Look {
  ref: Ref<TvElement>;
  item: TVCategoryRailItem;
  index: number;
  handlers: ItemHandlers<TVCategoryRailItem>;
  metrics: MediaCategoryMetrics;
}

/** Drawn again only when its own category changes: providers have hundreds of them. */
const RailRow = memo(function RailRow({ ref, item, index, handlers, metrics, ...look }: RailRowProps) {
  const { onPressItem, onLongPressItem, onFocusItem, onBlurItem } = handlers;
  return (
    <View
      scrollSnapAlign={isTV ? 'center' : undefined}
      style={{ height: getMediaCategoryItemLayoutLength(metrics) }}
    >
      <MediaCategoryRow
        {...look}
        ref={ref}
        title={item.title}
        count={item.count}
        isAdult={item.isAdult}
        metrics={metrics}
        onPress={() => onPressItem(item, index)}
        onLongPress={onLongPressItem && (() => onLongPressItem(item, index))}
        onFocus={() => onFocusItem?.(item, index)}
        onBlur={() => onBlurItem?.(item, index)}
      />
    </View>
  );
});
