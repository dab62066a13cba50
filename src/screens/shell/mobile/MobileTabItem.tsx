import { settingsPalette } from '../../../core/settings/settingsPalette';
import { radii, spacing, typography } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { TVTouchableOpacity } from '../../../tv/tiles/TVTouchableOpacity';
import { useFocusFlag } from '../../../tv/tiles/useFocusFlag';
import { StyleSheet, Text } from '../../../ui/ui';
import type { HomeTabItem } from '../homeTabs';

export interface MobileTabItemProps {
  tab: HomeTabItem;
  isActive: boolean;
  compact?: boolean;
  onPress(): void;
  onLayout(x: number, width: number): void;
}

const HIT_SLOP = { top: 8, bottom: 8, left: 4, right: 4 };

/** One chip of the phone's tab row. */
export function MobileTabItem({ tab, isActive, compact = false, onPress, onLayout }: MobileTabItemProps) {
  const { accent, accentSoft } = useTheme();
  const { focused, ...focus } = useFocusFlag({});
  return (
    <TVTouchableOpacity
      {...focus}
      accessibilityRole="tab"
      accessibilityState={{ selected: isActive }}
      hitSlop={HIT_SLOP}
      onLayout={({ nativeEvent: { layout } }) => onLayout(layout.x, layout.width)}
      onPress={onPress}
      style={[
        styles.chip,
        { minHeight: compact ? 44 : 39 },
        focused && { backgroundColor: accentSoft },
        isActive && { backgroundColor: settingsPalette.primaryLight, borderColor: accent },
      ]}
      testID={`home-nav-${tab.id}`}
    >
      <Text numberOfLines={1} style={[styles.label, isActive && { color: accent, fontWeight: '900' }]}>
        {tab.label}
      </Text>
    </TVTouchableOpacity>
  );
}

const styles = StyleSheet.create({
  chip: {
    minWidth: 78,
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: spacing.md,
    borderRadius: radii.pill,
    borderWidth: 1,
    borderColor: 'transparent',
  },
  label: { ...typography.body, color: settingsPalette.textSecondary, fontWeight: '600' },
});
