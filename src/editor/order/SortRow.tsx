/*
 * Draws one row with its position, its title, a mark while it is held and a line where the held
 * row would land. It keeps no state of its own: the list hands it finished flags, and it answers
 * with its key on a press or a long press. Being memoized, it is drawn again only when a prop, the
 * theme, the language or the metrics change, which matters in a long list where a single move
 * touches few rows.
 */
import { memo } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { librarySortLayout } from '../../core/theme/layoutTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { FOCUS_OUTLINE_REACH, StyleSheet, Text, type TvElement, View } from '../../ui/ui';

export interface SortRowProps {
  /**
   * A callback reference: it is given the element when the row mounts and null when it goes.
   */
  ref(element: TvElement | null): void;
  /**
   * React keeps a prop called key for itself and does not hand it to the component, so the key
   * comes a second time under this name.
   */
  rowKey: string;
  title: string;
  /**
   * Counts from 1, while the list counts its indexes from 0.
   */
  position: number;
  total: number;
  isHeld: boolean;
  /** Any row is held: a press drops it. */
  isMoving: boolean;
  /** The held row would land on this side of it. */
  landing: 'above' | 'below' | false;
  isBusy: boolean;
  /**
   * Takes the key, so that one and the same function can serve all rows. A new function for each
   * row on each render would defeat the memo.
   */
  onPress(key: string): void;
  onLongPress(key: string): void;
}

/** One row of the order. It keeps the focus while a move is saved: the remote would be lost without it. */
export const SortRow = memo(function SortRow(props: SortRowProps) {
  const { ref, rowKey, title, position, total, isHeld, isMoving, landing, isBusy } = props;
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { typography: sizes } = useTvPlatformMetrics();
  // On a television the sizes follow the metrics of the platform, elsewhere the fixed design
  // tokens.
  const titleSize = isTV ? textSize(sizes.bodyLarge, 4) : typography.subtitle;
  const smallSize = isTV ? textSize(sizes.body, 4) : typography.caption;
  // While busy the surface is not disabled, only announced as such, and the two handlers swallow
  // the presses themselves.
  return (
    <View scrollSnapAlign="center" style={styles.place}>
      {landing && <View style={[styles.landing, styles[landing]]} />}
      <TvFocusableSurface
        ref={ref}
        accessibilityHint={t(isMoving ? 'librarySort.tvDrop' : 'librarySort.tvPick')}
        accessibilityLabel={t('librarySort.position', { title, position, total })}
        accessibilityState={{ disabled: isBusy }}
        lowCost
        onLongPress={() => !isBusy && props.onLongPress(rowKey)}
        onPress={() => !isBusy && props.onPress(rowKey)}
        selected={isHeld}
        style={styles.row}
        variant="row"
      >
        <Text numberOfLines={1} style={[styles.position, smallSize]}>
          {position}
        </Text>
        <View style={[styles.texts, isTV && styles.inLine]}>
          <Text numberOfLines={1} style={[styles.title, titleSize]}>
            {title}
          </Text>
          {isHeld && (
            <Text numberOfLines={1} style={[styles.held, smallSize, { color: accent }]}>
              {t('librarySort.tvPicked')}
            </Text>
          )}
        </View>
      </TvFocusableSurface>
    </View>
  );
});

/**
 * Also sets how far the line stands off: 3 high and moved out by 4, it leaves a gap of 1 to the
 * edge of the row.
 */
const LANDING_HEIGHT = 3;

/**
 * The height of the place must be the item length that the list is given, as the list works out
 * its scroll positions from that without measuring. The landing line is positioned absolutely for
 * the same reason: it appears without changing the height.
 */
const styles = StyleSheet.create({
  place: {
    height: librarySortLayout.rowHeight,
    paddingVertical: FOCUS_OUTLINE_REACH,
    justifyContent: 'center',
  },
  row: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  position: { minWidth: 36, color: colors.textMuted, textAlign: 'right', fontVariant: ['tabular-nums'] },
  texts: { flex: 1, minWidth: 0 },
  inLine: { flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  title: { flexGrow: 1, flexShrink: 1, minWidth: 0, color: colors.text, fontWeight: '600' },
  held: { flexShrink: 0, fontWeight: '700' },
  // Between two rows, clear of the outline of the one that has the focus.
  landing: {
    position: 'absolute',
    left: 0,
    right: 0,
    height: LANDING_HEIGHT,
    borderRadius: LANDING_HEIGHT,
    backgroundColor: colors.text,
  },
  above: { top: -LANDING_HEIGHT - 1 },
  below: { bottom: -LANDING_HEIGHT - 1 },
});
