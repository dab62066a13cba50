/*
 * Draws one settings category as a tab, in one of two shapes picked by platform. Both shapes look
 * up the icon and label by category id and tell accessibility services whether the tab is selected
 * or disabled. On TV the focus state lives here and is handed to the surface, while the phone
 * shape reports its position to the caller after layout.
 */
import type { Ref } from 'react';
import { useTranslation } from 'react-i18next';
import type { PlaceTab } from '../../browse/TabRow';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { TvFocusableSurface } from '../../tv/kit';
import { useFocusFlag } from '../../tv/tiles/useFocusFlag';
import { textSize } from '../../tv/tokens/textSize';
import { useTvPlatformMetrics } from '../../tv/tokens/useTvPlatformMetrics';
import { MaterialIcon, StyleSheet, Text, TouchableOpacity, type TvElement } from '../../ui/ui';
import { SETTINGS_CATEGORIES, type SettingsCategoryId } from './settingsCategories';

interface CategoryEntryProps {
  /**
   * Goes on to the TV surface with the rest of the props; the phone entry does not read it.
   */
  ref?: Ref<TvElement>;
  category: SettingsCategoryId;
  selected: boolean;
  disabled: boolean;
  /**
   * Used on TV alone, where it reaches the surface through the spread.
   */
  nextFocusRight?: number;
  onPress(): void;
  /** Hears where it lies in the row of a phone. */
  onPlace?: PlaceTab;
}

/**
 * Two components rather than one with branches, so each calls just the hooks it needs.
 */
export function CategoryEntry(props: CategoryEntryProps) {
  return isTV ? <SettingsTVCategory {...props} /> : <PhoneCategory {...props} />;
}

/**
 * onPlace is taken out here so that the spread below does not hand it to the surface.
 */
function SettingsTVCategory({ category, selected, disabled, onPlace: _, ...props }: CategoryEntryProps) {
  const { t } = useTranslation();
  const { accent } = useTheme();
  const { layout, typography: sizes } = useTvPlatformMetrics();
  // The flag is passed to the surface by name and the rest is spread after the props, so it wins
  // over a prop of the same name.
  const { focused, ...focus } = useFocusFlag({});
  const { icon, labelKey } = SETTINGS_CATEGORIES[category];
  // The selected category stays bright when the focus has moved on, for example into the rows
  // beside it.
  const isBright = focused || selected;
  return (
    <TvFocusableSurface
      {...props}
      {...focus}
      accessibilityLabel={t(labelKey)}
      accessibilityRole="tab"
      accessibilityState={{ selected, disabled }}
      authoritativeFocus
      disabled={disabled}
      focused={focused}
      lowCost
      selected={selected}
      style={[styles.tv, { minHeight: layout.controlMinHeight, paddingHorizontal: layout.contentGutter }]}
      variant="row"
    >
      <MaterialIcon color={isBright ? accent : colors.textDim} name={icon} size={sizes.bodyLarge + 4} />
      <Text
        numberOfLines={2}
        style={[
          styles.label,
          textSize(sizes.bodyLarge, spacing.xs),
          { color: isBright ? colors.text : colors.textDim },
        ]}
      >
        {t(labelKey)}
      </Text>
    </TvFocusableSurface>
  );
}

/**
 * Layout gives x relative to the parent, so the place that onPlace hears is measured within the
 * row that holds the entries.
 */
function PhoneCategory({ category, selected, disabled, onPress, onPlace }: CategoryEntryProps) {
  const { t } = useTranslation();
  const { accent, accentSoft } = useTheme();
  const { icon, labelKey } = SETTINGS_CATEGORIES[category];
  return (
    <TouchableOpacity
      accessibilityRole="tab"
      accessibilityState={{ selected, disabled }}
      disabled={disabled}
      onLayout={({ nativeEvent: { layout } }) => onPlace?.(category, layout.x, layout.width)}
      onPress={onPress}
      style={[
        styles.phone,
        selected && { backgroundColor: accentSoft, borderBottomColor: accent },
        disabled && styles.disabled,
      ]}
    >
      <MaterialIcon color={selected ? accent : colors.textDim} name={icon} size={20} />
      <Text style={[typography.body, { color: selected ? colors.text : colors.textDim }]}>{t(labelKey)}</Text>
    </TouchableOpacity>
  );
}

/**
 * The phone entry has its bottom border at all times, transparent until selected. Selecting then
 * changes a colour and not the height, so the row does not jump.
 */
const styles = StyleSheet.create({
  tv: { flexDirection: 'row', alignItems: 'center', gap: spacing.sm },
  label: { flex: 1, minWidth: 0, fontWeight: '600' },
  disabled: { opacity: 0.46 },
  phone: {
    minHeight: targets.mobile.minSize,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.lg,
    borderBottomWidth: 2,
    borderBottomColor: 'transparent',
  },
});
