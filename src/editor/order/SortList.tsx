/*
 * Shows the library's order as a virtualized list of rows that share one fixed height. From the
 * state it works out on each render where the held row stands and where it would land, and turns
 * the two indexes into plain flags for each row. Presses and long presses go through to the rows
 * untouched, and reaching the end is passed on to the caller, who owns the reading of further
 * pages. Until the first rows are there it shows a spinner, and the text for an empty list only
 * when nothing is loading and nothing has failed.
 */
import { type Ref, useCallback, useState } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { librarySortLayout } from '../../core/theme/layoutTokens';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import {
  ActivityIndicator,
  FixedList,
  type FixedListElement,
  FOCUS_OUTLINE_REACH,
  StyleSheet,
  Text,
} from '../../ui/ui';
import type { LibrarySortState } from './LibrarySortController';
import { SortRow, type SortRowProps } from './SortRow';

interface SortListProps extends Pick<SortRowProps, 'onPress' | 'onLongPress'> {
  ref: Ref<FixedListElement>;
  state: LibrarySortState;
  getRowRef(key: string): SortRowProps['ref'];
  onEndReached(): void;
}

const ROWS_AT_ONCE = 12;

/** The rows as far as they have been read, and where the held one would land. */
export function SortList({ ref, state, getRowRef, onEndReached, ...handlers }: SortListProps) {
  const { rows, heldKey, previewKey, loading, saving, jumping, error } = state;
  const { t } = useTranslation();
  const { typography: sizes } = useTvPlatformMetrics();
  const { onPress, onLongPress } = handlers;
  // Worked out once, when the list mounts, as it only serves the first scroll position. Later
  // focus wishes do not change it. A wished row that is not among the rows read gives a negative
  // index, which is raised to 0.
  const [firstIndex] = useState(() => Math.max(0, rows.indexOf(state.focusWish?.key ?? null)));
  const heldIndex = rows.indexOf(heldKey);
  // The held row lands before the previewed one. No preview key means after the last row read so
  // far, so the index is one past the end.
  const landingIndex = previewKey === null ? rows.length : rows.indexOf(previewKey);
  // The line is drawn on the far side of the neighbour. A row held at 2 that lands before 5 moves
  // down, and row 4 shows the line below it; one held at 5 that lands before 2 moves up, and row 2
  // shows it above.
  const landsBelow = landingIndex > heldIndex;
  // Before the row that follows is where the held row stands already: held at 4 with landing index
  // 5 nothing would move, so no line is drawn.
  const isLanding = heldIndex >= 0 && landingIndex !== heldIndex + 1;
  const isBusy = saving || jumping;

  const renderItem = useCallback(
    ({ index }: { index: number }) => {
      // The list asks by index, and an index without a row draws nothing.
      const row = rows.at(index);
      if (!row) return null;
      const landing = landsBelow ? landingIndex === index + 1 && 'below' : landingIndex === index && 'above';
      return (
        <SortRow
          ref={getRowRef(row.key)}
          isBusy={isBusy}
          isHeld={index === heldIndex}
          isMoving={heldIndex >= 0}
          landing={isLanding && landing}
          onLongPress={onLongPress}
          onPress={onPress}
          position={index + 1}
          rowKey={row.key}
          title={row.title}
          total={rows.total}
        />
      );
    },
    [rows, heldIndex, landingIndex, landsBelow, isLanding, isBusy, getRowRef, onPress, onLongPress],
  );
  return (
    <FixedList
      ref={ref}
      contentContainerStyle={styles.content}
      empty={
        !loading &&
        !error && (
          <Text style={[styles.empty, isTV && textSize(sizes.bodyLarge)]}>{t('librarySort.empty')}</Text>
        )
      }
      footer={loading && <ActivityIndicator color={colors.textDim} style={styles.spinner} />}
      getItem={(index) => rows.at(index)}
      initialNumToRender={ROWS_AT_ONCE}
      initialScrollIndex={firstIndex}
      itemCount={rows.length}
      itemLength={librarySortLayout.rowHeight}
      keyExtractor={(row, index) => row?.key ?? String(index)}
      maxToRenderPerBatch={ROWS_AT_ONCE}
      onEndReached={onEndReached}
      renderItem={renderItem}
      windowSize={5}
    />
  );
}

const styles = StyleSheet.create({
  content: { padding: FOCUS_OUTLINE_REACH },
  empty: { ...typography.body, padding: spacing.xl, color: colors.textDim, textAlign: 'center' },
  spinner: { padding: spacing.md },
});
