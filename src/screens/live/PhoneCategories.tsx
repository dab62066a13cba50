/*
 * Shows the categories of the live tab where there is no drawer, and the bar that leads back to
 * them from the channels. Both only report presses; the parent decides what is shown. As the list
 * is unmounted while the channels fill a single pane, its scroll offset is kept outside the
 * component, written on each scroll and read once on mounting.
 */
import { useEffect, useRef } from 'react';
import { useTranslation } from 'react-i18next';
import type { ProviderLibraryDataGroup } from '../../browse/libraryGroups';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { spacing, targets, typography } from '../../core/theme/designTokens';
import { clock } from '../../native/clock';
import { useMiniPlayerReach } from '../../state/playback/useMiniPlayerReach';
import { TVCategoryRail, type TVCategoryRailElement } from '../../tv/lists/TVCategoryRail';
import { MaterialIcon, StyleSheet, Text, TouchableOpacity } from '../../ui/ui';
import { getRememberedListScrollOffset, rememberListScrollOffset } from './listScrollMemory';

interface PhoneCategoriesProps {
  groups: readonly ProviderLibraryDataGroup[];
  selectedTitle?: string;
  /** It fills the screen; otherwise it stands beside the channels. */
  isAlone: boolean;
  /**
   * Categories are reported by title, not by key, here and on a long press.
   */
  onSelect(title: string): void;
  onLongPress(title: string): void;
}

/**
 * One key for both layouts, so the place in the list carries over when it changes between filling
 * the screen and standing beside the channels.
 */
const SCROLL_KEY = 'live categories';
/**
 * Used only beside the channels; alone, the list gets no fixed width.
 */
const WIDTH = 280;

export function PhoneCategories(props: PhoneCategoriesProps) {
  const { groups, isAlone, onSelect, onLongPress } = props;
  const { t } = useTranslation();
  const rail = useRef<TVCategoryRailElement>(null);
  // Becomes padding below the last category, so that it can be scrolled clear of the mini player.
  const coveredBelow = useMiniPlayerReach();
  // Runs once per mounting. The scroll waits for the next frame, to give the rail time to lay out
  // its rows, and an offset of 0 needs none, since the list starts there.
  useEffect(() => {
    const offset = getRememberedListScrollOffset(SCROLL_KEY);
    if (offset > 0) return clock.nextFrame(() => rail.current?.scrollToOffset({ offset }));
  }, []);
  return (
    <TVCategoryRail
      ref={rail}
      compact={isAlone}
      contentContainerStyle={coveredBelow > 0 && { paddingBottom: coveredBelow }}
      getAccessibilityLabel={({ title }) => t('a11y.selectCategory', { title })}
      items={groups}
      onLongPressItem={({ title }) => onLongPress(title)}
      onPressItem={({ title }) => onSelect(title)}
      onScrollOffsetChange={(offset) => rememberListScrollOffset(SCROLL_KEY, offset)}
      selectedKey={props.selectedTitle}
      title={t('categories')}
      width={isAlone ? undefined : WIDTH}
    />
  );
}

/** Above the channels of a phone: the way back to the categories. */
export function PhoneBackBar({ title, onPress }: { title?: string; onPress(): void }) {
  const { t } = useTranslation();
  // The spoken label names the way back, not the category, whose title may be missing.
  return (
    <TouchableOpacity
      accessibilityLabel={t('a11y.goBackToCategories')}
      accessibilityRole="button"
      onPress={onPress}
      style={styles.bar}
    >
      <MaterialIcon color={settingsPalette.text} name="arrow-back" size={22} />
      <Text numberOfLines={2} style={styles.title}>
        {title}
      </Text>
    </TouchableOpacity>
  );
}

/**
 * The bar has a minimum height, not a fixed one, so it can grow when a long title takes its second
 * line.
 */
const styles = StyleSheet.create({
  bar: {
    minHeight: targets.mobile.minSize,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.xs,
    borderBottomWidth: 1,
    borderBottomColor: settingsPalette.divider,
  },
  title: { ...typography.subtitle, flex: 1, minWidth: 0, color: settingsPalette.text },
});
