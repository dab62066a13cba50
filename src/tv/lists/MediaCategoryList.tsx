import type { Ref } from 'react';
import {
  FixedList,
  type FixedListElement,
  type FixedListProps,
  type StyleProp,
  type ViewStyle,
} from '../../ui/ui';
import type { TVListFastScrollOptions } from '../focus/TVListFastScroll';
import { useTVListFastScroll } from '../focus/useTVListFastScroll';
import { CategoryPane, type CategoryPaneTraps } from './CategoryPane';
import { getMediaCategoryItemLayoutLength, type MediaCategoryMetrics } from './mediaCategoryMetrics';
import { type MediaCategoryPalette, useMediaCategoryLook } from './useMediaCategoryLook';

export type MediaCategoryListProps<T> = Omit<FixedListProps<T>, 'ref' | 'itemLength' | 'horizontal'> &
  CategoryPaneTraps & {
    title: string;
    listRef?: Ref<FixedListElement>;
    colors?: MediaCategoryPalette;
    metrics?: MediaCategoryMetrics;
    /** Fills its place, as on a phone. */
    compact?: boolean;
    width?: number;
    paneStyle?: StyleProp<ViewStyle>;
    /** The target callback moves scroll and focus; without a current index there are no jumps. */
    fastScroll?: Partial<TVListFastScrollOptions>;
  };

/** Categories beside or over the content, of which only those near the view are drawn. */
export function MediaCategoryList<T>(props: MediaCategoryListProps<T>) {
  const {
    title,
    listRef,
    colors: _colors,
    metrics: _metrics,
    compact,
    width,
    paneStyle,
    fastScroll = {},
    ...rest
  } = props;
  const { trapFocusUp, trapFocusDown, trapFocusLeft, trapFocusRight, ...list } = rest;
  const { palette, metrics } = useMediaCategoryLook(props);
  useTVListFastScroll({
    getCurrentIndex: () => -1,
    onTargetIndex: () => {},
    ...fastScroll,
    enabled: fastScroll.enabled === true,
    itemCount: fastScroll.itemCount ?? list.itemCount ?? list.data?.length ?? 0,
  });
  const padding = { paddingTop: metrics.listPaddingTop, paddingBottom: metrics.listPaddingBottom };
  return (
    <CategoryPane
      {...{
        title,
        palette,
        metrics,
        compact,
        width,
        trapFocusUp,
        trapFocusDown,
        trapFocusLeft,
        trapFocusRight,
      }}
      style={paneStyle}
    >
      <FixedList
        {...list}
        ref={listRef}
        contentContainerStyle={[padding, list.contentContainerStyle]}
        itemLength={getMediaCategoryItemLayoutLength(metrics)}
        // Room for the ring of a row at the edge.
        style={[{ scrollPadding: metrics.listPaddingTop }, list.style]}
      />
    </CategoryPane>
  );
}
