import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { spacing } from '../../core/theme/designTokens';
import { TvFocusableSurface } from '../../tv/kit';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { StyleSheet, Text, type TvElement, View } from '../../ui/ui';

interface SortAction {
  disabled: boolean;
  onPress(): void;
}

export interface LiveHeaderBarProps {
  /** The first button that can take the focus. */
  firstRef: Ref<TvElement>;
  selectedGroup?: string;
  categorySortAction: SortAction;
  itemSortAction: SortAction;
  onSortFocus(): void;
}

const HEIGHT = 52;

/** Above the channels of a television, and scrolling away with them. */
export function LiveHeaderBar(props: LiveHeaderBarProps) {
  const { categorySortAction, itemSortAction, onSortFocus } = props;
  const { t } = useTranslation();
  const { typography } = useTvPlatformMetrics();
  const button = (label: string, { disabled, onPress }: SortAction, ref?: Ref<TvElement>) => (
    <TvFocusableSurface
      ref={ref}
      accessibilityLabel={label}
      disabled={disabled}
      lowCost
      motion="none"
      onFocus={onSortFocus}
      onPress={onPress}
      style={styles.button}
      variant="button"
    >
      <Text numberOfLines={1} style={[styles.label, textSize(typography.actionLabel)]}>
        {label}
      </Text>
    </TvFocusableSurface>
  );
  return (
    <View style={styles.bar}>
      <Text numberOfLines={1} style={[styles.title, textSize(typography.section + 2)]}>
        {props.selectedGroup}
      </Text>
      {button(t('librarySort.tvCategories'), categorySortAction, props.firstRef)}
      {button(t('librarySort.tvItems'), itemSortAction)}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { height: HEIGHT, flexDirection: 'row', alignItems: 'center', gap: spacing.md },
  title: { flex: 1, minWidth: 0, color: settingsPalette.textSecondary, fontWeight: '800' },
  button: { minWidth: 120, minHeight: 40, height: 40 },
  label: { color: settingsPalette.text, fontWeight: '700' },
});
