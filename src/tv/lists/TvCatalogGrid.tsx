import { memo, type ReactNode, type Ref } from 'react';
import {
  FixedList,
  type FixedListElement,
  type StyleProp,
  StyleSheet,
  TVFocusGuideView,
  type TvElement,
  type ViewStyle,
} from '../../ui/ui';

export interface TvCatalogGridProps<T> {
  /** Null for all; another category is a new list that begins at its start. */
  categoryKey: string | null;
  data: readonly T[];
  keyExtractor(item: T, index: number): string;
  /** Keep the function when only the preview changes: another one draws every tile again. */
  renderItem(info: { item: T; index: number }): ReactNode;
  numColumns: number;
  columnGap: number;
  /** The pitch of the rows: a tile and the gap below it. */
  itemSize: number;
  drawDistance: number;
  estimatedListSize: { width: number; height: number };
  contentPadding: number;
  contentPaddingBottom: number;
  extraData?: unknown;
  hasMore: boolean;
  loadMore(): void;
  listRef: Ref<FixedListElement>;
  /** The tile that the focus enters at; without it the one that had it last, while it is the same element. */
  getEntry?(): TvElement | undefined;
  listStyle?: StyleProp<ViewStyle>;
  /** While the mini player shows, focus may leave towards it. */
  isMiniPlayerShown: boolean;
  /** How much of the grid's lower end lies under something: no tile has to stay there. */
  coveredBelow?: number;
  /** There are controls above the grid. */
  isOpenAbove?: boolean;
}

const END_THRESHOLD = 0.7;

/**
 * Rows get mounted in the turn of the key press that needs them. Drawing more than a view ahead loads no picture in
 * time that would else be late, and makes each press slower.
 */
function CatalogGrid<T>(props: TvCatalogGridProps<T>) {
  const { categoryKey, numColumns, itemSize, estimatedListSize, isMiniPlayerShown, isOpenAbove } = props;
  const { getEntry, contentPadding, coveredBelow = 0 } = props;
  return (
    <TVFocusGuideView
      autoFocus
      destinations={getEntry && (() => [getEntry()])}
      trapFocusLeft
      trapFocusUp={!isMiniPlayerShown && !isOpenAbove}
      trapFocusDown={!isMiniPlayerShown}
      trapFocusRight={!isMiniPlayerShown}
      style={styles.fill}
    >
      <FixedList
        key={`${categoryKey ?? 'all'}:${numColumns}`}
        ref={props.listRef}
        data={props.data}
        keyExtractor={props.keyExtractor}
        renderItem={props.renderItem}
        extraData={props.extraData}
        numColumns={numColumns}
        columnGap={numColumns > 1 ? props.columnGap : 0}
        itemLength={itemSize}
        initialNumToRender={Math.ceil(estimatedListSize.height / itemSize) * numColumns}
        drawDistance={Math.min(props.drawDistance, estimatedListSize.height)}
        onEndReached={props.hasMore ? props.loadMore : undefined}
        onEndReachedThreshold={END_THRESHOLD}
        // Tiles at the edge keep the room that the first row has, or their ring would be cut.
        style={[
          { scrollPadding: contentPadding, scrollPaddingBottom: contentPadding + coveredBelow },
          props.listStyle,
        ]}
        contentContainerStyle={{
          padding: contentPadding,
          paddingBottom: props.contentPaddingBottom + coveredBelow,
        }}
      />
    </TVFocusGuideView>
  );
}

/** A wall of posters of one size: drawn near the view only, and never measured. */
export const TvCatalogGrid = memo(CatalogGrid) as typeof CatalogGrid;

const styles = StyleSheet.create({ fill: { flex: 1 } });
