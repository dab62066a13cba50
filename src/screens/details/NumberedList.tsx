/*
 * Renders a header and a list of equally high numbered rows, for TV and touch alike. On TV a focus
 * controller works out which row should hold the focus; it scrolls the list to a target through
 * the list ref and finds elements through the refs that the rows register. Controller, refs and
 * list go by the key of an item, while presses are reported by index. Off TV the controller is
 * disabled, rows are plain cards and the header gains a back button.
 */
import { type ReactNode, useCallback, useEffect, useMemo, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { radii, spacing, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import { useTvVirtualizedFocusController } from '../../tv/focus/useTvVirtualizedFocusController';
import { FocusableCard, TvFocusableSurface } from '../../tv/kit';
import {
  FixedList,
  type FixedListElement,
  FOCUS_OUTLINE_REACH,
  MaterialIcon,
  type MaterialIconName,
  StyleSheet,
  Text,
  TVFocusGuideView,
  type TvElement,
  useIsFocused,
  useWindowFacts,
  View,
} from '../../ui/ui';

export interface NumberedItem {
  /**
   * Has to be unique in the list, as focus and list elements are both found by it.
   */
  key: string;
  number: number;
  name: string;
  /**
   * With a detail the name gets one line, without it two.
   */
  detail?: string;
  accessibilityLabel: string;
  accessibilityHint: string;
}

interface NumberedListProps {
  title: string;
  subtitle: string;
  items: readonly NumberedItem[];
  /**
   * Includes the gap between rows: a row fills 90% of it, so 90 leaves 81 for the row and 9 for
   * the gap.
   */
  rowHeight: number;
  /** At the end of each row. */
  iconName: MaterialIconName;
  empty: ReactNode;
  onSelect(index: number): void;
  /**
   * Called by the back button, which is drawn only off TV.
   */
  onBack(): void;
}

const PAGE = 6;

/** A screen of numbered rows: the seasons of a series, the episodes of a season. */
export function NumberedList(props: NumberedListProps) {
  const { title, subtitle, items, rowHeight, iconName, onSelect, onBack } = props;
  const { t } = useTranslation();
  const { insets } = useWindowFacts();
  const isRouteFocused = useIsFocused();
  const list = useRef<FixedListElement>(null);
  const itemKeys = useMemo(() => items.map(keyOf), [items]);
  const owner = useTvVirtualizedFocusController({
    enabled: isTV,
    isReady: isRouteFocused,
    itemKeys,
    pageStep: PAGE,
    // Past either end there is no key, so null is asked for. The callback reads owner, so it can
    // only run once the hook has returned and owner is assigned.
    isAdjacentMounted: (index) => owner.getItemElement(itemKeys[index] ?? null) !== undefined,
    onTargetKey: ({ targetIndex: index }) =>
      list.current?.scrollToIndex({ index, animated: false, viewPosition: 0.4 }),
  });
  // Asks for the first row once the screen is mounted. owner is the only dependency: a new one
  // would ask again and move the focus back to the top.
  useEffect(() => owner.want({ index: 0 }), [owner]);
  const coveredBelow = useMiniPlayerReach();
  const renderItem = useCallback(
    ({ item, index }: { item: NumberedItem; index: number }) => (
      <NumberedRow
        ref={owner.getItemRef(item.key)}
        iconName={iconName}
        item={item}
        onPress={() => onSelect(index)}
      />
    ),
    [owner, iconName, onSelect],
  );
  return (
    <TVFocusGuideView autoFocus style={styles.screen}>
      <View style={[styles.header, { paddingTop: Math.max(insets.top, isTV ? spacing.xxl : spacing.lg) }]}>
        {!isTV && (
          <FocusableCard accessibilityLabel={t('back')} onPress={onBack} style={styles.back}>
            <MaterialIcon color={colors.text} name="arrow-back" size={24} />
          </FocusableCard>
        )}
        <View style={styles.texts}>
          <Text numberOfLines={1} style={styles.title}>
            {title}
          </Text>
          <Text style={styles.detail}>{subtitle}</Text>
        </View>
      </View>
      <FixedList
        ref={list}
        contentContainerStyle={[styles.rows, { paddingBottom: spacing.xxl + coveredBelow }]}
        data={items}
        empty={props.empty}
        itemLength={rowHeight}
        keyExtractor={keyOf}
        renderItem={renderItem}
        style={[styles.list, { scrollPaddingBottom: FOCUS_OUTLINE_REACH + coveredBelow }]}
      />
    </TVFocusGuideView>
  );
}

/**
 * Outside the component, so its identity stays the same between renders. It is read only during a
 * render, when the module has finished loading, so it can stand below its users.
 */
const keyOf = ({ key }: NumberedItem) => key;

interface NumberedRowProps {
  /**
   * Gives the controller the row's element, and null when the row unmounts.
   */
  ref: (element: TvElement | null) => void;
  item: NumberedItem;
  iconName: MaterialIconName;
  onPress(): void;
}

function NumberedRow({ item, iconName, ...row }: NumberedRowProps) {
  const { accent } = useTheme();
  const { number, name, detail, accessibilityLabel, accessibilityHint } = item;
  // isTV is fixed, so the same component is chosen on each render; a changing type would make
  // React remount the row and lose its focus.
  const Surface = isTV ? TvRow : FocusableCard;
  return (
    <Surface
      {...row}
      accessibilityHint={accessibilityHint}
      accessibilityLabel={accessibilityLabel}
      accessibilityRole="button"
      style={styles.row}
    >
      <View style={[styles.badge, { backgroundColor: withAlpha(accent, 0.16) }]}>
        <Text style={[styles.number, { color: accent }]}>{number}</Text>
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={detail ? 1 : 2} style={styles.name}>
          {name}
        </Text>
        {detail && <Text style={styles.detail}>{detail}</Text>}
      </View>
      <MaterialIcon color={colors.textDim} name={iconName} size={24} />
    </Surface>
  );
}

const TvRow = (props: React.ComponentProps<typeof TvFocusableSurface>) => (
  <TvFocusableSurface {...props} motion="none" variant="row" />
);

/**
 * Shared by header and list, so their edges stay in line on wide windows.
 */
const WIDEST = 1280;
/**
 * The reach of the focus outline is left free above the first row and at the edges while
 * scrolling, or the outline could be cut off.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, alignItems: 'center' },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    width: '100%',
    maxWidth: WIDEST,
    gap: spacing.md,
    paddingHorizontal: isTV ? spacing.huge : spacing.lg,
    paddingBottom: spacing.md,
  },
  back: {
    width: targets.mobile.minSize,
    height: targets.mobile.minSize,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { ...typography.headline, color: colors.text },
  list: { flex: 1, width: '100%', maxWidth: WIDEST, scrollPadding: FOCUS_OUTLINE_REACH },
  rows: {
    paddingHorizontal: isTV ? spacing.huge : spacing.lg,
    paddingTop: FOCUS_OUTLINE_REACH,
  },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    height: '90%',
    gap: spacing.lg,
    paddingHorizontal: spacing.lg,
    borderRadius: radii.md,
    backgroundColor: colors.surface,
  },
  badge: { minWidth: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: radii.sm },
  number: { ...typography.subtitle, fontWeight: '800' },
  texts: { flex: 1, minWidth: 0 },
  name: { ...typography.subtitle, color: colors.text },
  detail: { ...typography.caption, color: colors.textDim },
});
