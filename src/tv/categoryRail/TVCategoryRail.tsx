/*
 * Draws a column of category rows under an optional header and connects it to the focus logic of
 * `useTvCategoryRailFocus`. One set of metrics, from the caller or worked out from the window
 * width, gives both the height of the rows and the numbers from which the hook computes scroll
 * offsets, so the two stay in step. The hook and the handle behind `ref` scroll through the same
 * function. A row that takes focus is reported to the hook first and then to the parent, while
 * presses and blurs go straight to the parent with the item and its index.
 */
import { type ComponentType, type Ref, useImperativeHandle, useMemo, useRef } from 'react';
import { isTV } from '../../core/runtimePlatform';
import { colors as theme } from '../../core/theme/colors';
import {
  ScrollView,
  type ScrollViewElement,
  type StyleProp,
  StyleSheet,
  Text,
  type TvElement,
  useWindowFacts,
  View,
  type ViewStyle,
} from '../../native/ui';
import { resolveScrollEventOffsetY } from '../grid/resolveScrollEventOffsetY';
import {
  getMediaCategoryItemLayoutLength,
  MEDIA_CATEGORY_LIST_ID,
  type MediaCategoryMetrics,
  resolveMediaCategoryMetrics,
} from '../mediaCategories/mediaCategoryMetrics';
import { useTvCategoryRailFocus } from './useTvCategoryRailFocus';

/** The title is the key of the row. */
export interface TVCategoryRailItem {
  title: string;
  count: number;
  isAdult: boolean;
}

export interface TVCategoryRailElement {
  /**
   * Offsets below 0 are raised to 0, and without `animated` the list jumps there at once.
   */
  scrollToOffset(to: { offset: number; animated?: boolean }): void;
}

/**
 * Each colour that is absent falls back to the theme.
 */
interface PaneColors {
  surface?: string;
  border?: string;
  text?: string;
}

/**
 * The row must attach `ref` to the element that can take focus and call `onFocus` when it does.
 * Without the first the hook finds nothing to focus, and without the second it doesn't learn which
 * index to fall back to.
 */
export interface TVCategoryRailRowProps<Colors> extends TVCategoryRailItem {
  ref: Ref<TvElement>;
  isSelected: boolean;
  colors?: Colors;
  metrics: MediaCategoryMetrics;
  accessibilityLabel?: string;
  isTVFocusDisabled?: boolean;
  onPress(): void;
  onLongPress?(): void;
  onFocus(): void;
  onBlur(): void;
}

export interface TVCategoryRailProps<Item extends TVCategoryRailItem, Colors extends PaneColors> {
  ref?: Ref<TVCategoryRailElement>;
  Row: ComponentType<TVCategoryRailRowProps<Colors>>;
  title: string;
  items: readonly Item[];
  /**
   * Compared with the titles by strict equality, so null or an unknown title selects no row.
   */
  selectedKey?: string | null;
  /** Takes focus each time the rail becomes active. */
  initialFocusKey?: string | null;
  navigationActive?: boolean;
  onPressItem(item: Item, index: number): void;
  /**
   * When left out, rows get no long-press handler at all, rather than one that does nothing.
   */
  onLongPressItem?(item: Item, index: number): void;
  onFocusItem?(item: Item, index: number): void;
  onBlurItem?(item: Item, index: number): void;
  /**
   * Without it no scroll handler is attached.
   */
  onScrollOffsetChange?(offset: number): void;
  getAccessibilityLabel?(item: Item, index: number): string;
  isItemFocusDisabled?(item: Item, index: number): boolean;
  colors?: Colors;
  /**
   * Replaces the metrics derived from the window width as a whole; the two are not merged.
   */
  metrics?: MediaCategoryMetrics;
  /** As wide as its parent, without a border. */
  compact?: boolean;
  showHeader?: boolean;
  /**
   * Has no effect in a compact rail, which takes the full width.
   */
  width?: number;
  paneStyle?: StyleProp<ViewStyle>;
  contentContainerStyle?: StyleProp<ViewStyle>;
  /** Names the rail in focus diagnostics. */
  diagnosticSurface?: string;
}

/** The categories of a pane or drawer. All rows are mounted, so that focus can enter on any of them at once. */
export function TVCategoryRail<Item extends TVCategoryRailItem, Colors extends PaneColors>(
  props: TVCategoryRailProps<Item, Colors>,
) {
  const { Row, items, colors, onScrollOffsetChange, onLongPressItem } = props;
  const { compact = false, showHeader = true, navigationActive = true } = props;
  const scroller = useRef<ScrollViewElement>(null);
  const { width } = useWindowFacts();
  // Computed even when the caller passes metrics, because hooks must run in the same order on
  // every render; the memo limits the work to changes of width.
  const ownMetrics = useMemo(() => resolveMediaCategoryMetrics({ width, isTV }), [width]);
  const metrics = props.metrics ?? ownMetrics;
  // This is the height of each row's wrapper and also the distance the hook multiplies by a row's
  // position. Were the wrapper drawn at another height, the error would grow with each row further
  // down.
  const rowPitch = getMediaCategoryItemLayoutLength(metrics);
  // Does nothing while the scroll view is not mounted.
  const scrollToOffset = (offset: number, animated = false) =>
    scroller.current?.scrollTo({ y: Math.max(0, offset), animated });
  // Without a dependency list the handle is made anew on each render, so it calls the
  // `scrollToOffset` of that render.
  useImperativeHandle(props.ref, () => ({
    scrollToOffset: ({ offset, animated }) => scrollToOffset(offset, animated),
  }));
  // The titles must keep the order in which the rows are drawn, since the index given to
  // `markRowFocused` is later used to look up a title in this list.
  const { getRowRef, markRowFocused } = useTvCategoryRailFocus({
    titles: items.map((item) => item.title),
    navigationActive,
    initialFocusKey: props.initialFocusKey,
    rowPitch,
    paddingTop: metrics.listPaddingTop,
    scrollToOffset,
    diagnosticSurface: props.diagnosticSurface ?? 'category-rail',
  });

  // Shared by the line under the header and the right edge of the pane.
  const borderColor = colors?.border ?? theme.borderSoft;
  // Stands between the base style and `paneStyle` in the style list, so the caller's style has the
  // last word.
  const pane = {
    backgroundColor: colors?.surface ?? theme.surfaceGlass,
    ...(compact
      ? styles.compact
      : { width: props.width, borderRightWidth: 1, borderRightColor: borderColor }),
  };
  return (
    <View testID={MEDIA_CATEGORY_LIST_ID} style={[styles.pane, pane, props.paneStyle]}>
      {showHeader && (
        <View
          style={[
            styles.header,
            {
              borderBottomColor: borderColor,
              paddingHorizontal: metrics.headerPaddingHorizontal,
              paddingVertical: metrics.headerPaddingVertical,
            },
          ]}
        >
          <Text
            numberOfLines={1}
            style={{
              color: colors?.text ?? theme.text,
              fontSize: metrics.headerFontSize,
              lineHeight: metrics.headerLineHeight,
              fontWeight: '800',
            }}
          >
            {props.title}
          </Text>
        </View>
      )}
      <ScrollView
        ref={scroller}
        showsVerticalScrollIndicator={!isTV}
        scrollEventThrottle={16}
        onScroll={
          onScrollOffsetChange &&
          ((event) => {
            // The check is against null and not for truthiness, because 0, the top of the list, is
            // an offset the parent must hear about.
            const offset = resolveScrollEventOffsetY(event);
            if (offset !== null) onScrollOffsetChange(offset);
          })
        }
        contentContainerStyle={[
          { paddingTop: metrics.listPaddingTop, paddingBottom: metrics.listPaddingBottom },
          props.contentContainerStyle,
        ]}
      >
        {items.map((item, index) => (
          <View key={item.title} scrollSnapAlign={isTV ? 'center' : undefined} style={{ height: rowPitch }}>
            <Row
              ref={getRowRef(item.title)}
              title={item.title}
              count={item.count}
              isAdult={item.isAdult}
              isSelected={item.title === props.selectedKey}
              colors={colors}
              metrics={metrics}
              accessibilityLabel={props.getAccessibilityLabel?.(item, index)}
              isTVFocusDisabled={props.isItemFocusDisabled?.(item, index)}
              onPress={() => props.onPressItem(item, index)}
              onLongPress={onLongPressItem && (() => onLongPressItem(item, index))}
              onFocus={() => {
                // Comes before the parent's handler, so the hook already knows the index if that
                // handler changes the items.
                markRowFocused(index);
                props.onFocusItem?.(item, index);
              }}
              onBlur={() => props.onBlurItem?.(item, index)}
            />
          </View>
        ))}
      </ScrollView>
    </View>
  );
}

/**
 * The visible overflow lets a focused row draw past the edge of the pane.
 */
const styles = StyleSheet.create({
  pane: { flexShrink: 0, overflow: 'visible' },
  compact: { width: '100%', flex: 1 },
  header: { minHeight: 42, justifyContent: 'center', borderBottomWidth: 1 },
});
