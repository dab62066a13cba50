/*
 * Draws the bar above the posters: a button with the name of the current category and two buttons
 * that lead to sorting, one for categories and one for titles. The actions come from the parent,
 * and the bar keeps no state. On a television everything sits in one row and the category button
 * cannot take the remote's focus; elsewhere the parts are stacked and it is opened by touch.
 */
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { TvFocusableSurface } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { tvMetroTheme } from '../../tv/tokens/tvMetroTheme';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, StyleSheet, Text, TouchableOpacity, type TvElement, View } from '../../ui/ui';

interface PosterHeaderProps {
  categoryTitle?: string;
  onOpenCategories(): void;
  /** Undefined: there is nothing to sort. */
  onSortCategories?(): void;
  /**
   * Undefined while the category has no title, which disables the second button but leaves it in
   * its place.
   */
  onSortTitles?(): void;
  onSortFocus(): void;
  /** The first button. */
  sortButtonRef: Ref<TvElement>;
}

/** Above the posters: their category, which touch opens, and the ways to the order screen. */
export function PosterHeader(props: PosterHeaderProps) {
  const { categoryTitle, onOpenCategories, onSortCategories, onSortTitles, onSortFocus } = props;
  const { t } = useTranslation();
  const { layout, typography } = useTvPlatformMetrics();
  // One minimum height for the category button and the sort buttons, which stand side by side on a
  // television.
  const minHeight = isTV ? layout.controlMinHeight - spacing.sm : 48;
  // Only the first call below passes a ref. PosterTab uses it to put the focus here when a
  // category has no posters to return to.
  const sortButton = (label: string, onPress?: () => void, ref?: Ref<TvElement>) => (
    <TvFocusableSurface
      ref={ref}
      accessibilityLabel={label}
      disabled={!onPress}
      lowCost
      motion="none"
      onFocus={onSortFocus}
      onPress={onPress}
      style={[styles.button, { minHeight, minWidth: layout.controlMinWidth }]}
      variant="button"
    >
      <Text
        numberOfLines={isTV ? 1 : 2}
        style={[styles.label, textSize(isTV ? typography.actionLabel : 14, 3)]}
      >
        {label}
      </Text>
    </TvFocusableSurface>
  );
  return (
    <View style={[styles.bar, { paddingHorizontal: layout.contentGutter }]}>
      <TvCatalogCategoryHeader
        label={categoryTitle ?? t('categories')}
        minHeight={minHeight}
        onPress={onOpenCategories}
      />
      <View style={styles.buttons}>
        {sortButton(t('librarySort.tvCategories'), onSortCategories, props.sortButtonRef)}
        {sortButton(t('librarySort.tvItems'), onSortTitles)}
      </View>
    </View>
  );
}

interface TvCatalogCategoryHeaderProps {
  label: string;
  minHeight: number;
  onPress(): void;
}

function TvCatalogCategoryHeader({ label, minHeight, onPress }: TvCatalogCategoryHeaderProps) {
  const { t } = useTranslation();
  const { typography } = useTvPlatformMetrics();
  // The spoken label stays the same whatever category is shown; the browser test finds the button
  // by it.
  return (
    <TouchableOpacity
      accessibilityLabel={t('categories')}
      accessibilityRole="button"
      // The remote opens the categories with left.
      focusable={!isTV}
      onPress={onPress}
      style={[styles.category, { minHeight }]}
    >
      <MaterialIcon color={colors.text} name="menu" size={isTV ? 20 : 24} />
      <Text numberOfLines={1} style={[styles.title, textSize(isTV ? typography.bodyLarge : 18, 4)]}>
        {label}
      </Text>
    </TouchableOpacity>
  );
}

/**
 * isTV is read once, when the module loads. Off the television, flexBasis 0 with flexGrow 1 splits
 * the button row evenly whatever the labels say: 300 left after the gap gives 150 each, provided
 * controlMinWidth is not larger.
 */
const styles = StyleSheet.create({
  bar: {
    // The rings of its buttons lie over what is below.
    zIndex: 1,
    flexDirection: isTV ? 'row' : 'column',
    gap: spacing.md,
    paddingTop: spacing.sm,
    paddingBottom: isTV ? 0 : spacing.sm,
  },
  category: {
    flexGrow: 1,
    flexShrink: 1,
    minWidth: 0,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.md,
    borderRadius: tvMetroTheme.tile.radius,
    backgroundColor: tvMetroTheme.colors.surfaceGlass,
  },
  title: { flex: 1, minWidth: 0, color: colors.text, fontWeight: '800' },
  buttons: { flexDirection: 'row', gap: spacing.md },
  button: { flexGrow: isTV ? 0 : 1, flexBasis: isTV ? 'auto' : 0 },
  label: { color: colors.text, fontWeight: '700', textAlign: 'center' },
});
