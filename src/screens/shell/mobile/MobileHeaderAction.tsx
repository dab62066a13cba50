import { settingsPalette } from '../../../core/settings/settingsPalette';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { TVTouchableOpacity } from '../../../tv/tiles/TVTouchableOpacity';
import { MaterialIcon, type MaterialIconName, StyleSheet } from '../../../ui/ui';

export interface MobileHeaderActionProps {
  icon: MaterialIconName;
  label: string;
  isActive: boolean;
  /** In the one row that the guide leaves in landscape. */
  compact?: boolean;
  accessibilityExpanded?: boolean;
  onPress(): void;
}

const HIT_SLOP = { top: 8, bottom: 8, left: 6, right: 6 };

/** A round button of the phone's top bar. */
export function MobileHeaderAction(props: MobileHeaderActionProps) {
  const { icon, label, isActive, compact = false, accessibilityExpanded, onPress } = props;
  const { accent, accentSoft } = useTheme();
  const size = compact ? 44 : 38;
  const box = { width: size, height: size, borderRadius: size / 2 };
  return (
    <TVTouchableOpacity
      accessibilityLabel={label}
      accessibilityRole="button"
      accessibilityState={{ selected: isActive, expanded: accessibilityExpanded }}
      hitSlop={HIT_SLOP}
      onPress={onPress}
      style={[styles.action, box, isActive && { backgroundColor: accentSoft, borderColor: accent }]}
    >
      <MaterialIcon color={isActive ? accent : settingsPalette.text} name={icon} size={23} />
    </TVTouchableOpacity>
  );
}

const styles = StyleSheet.create({
  action: { alignItems: 'center', justifyContent: 'center', borderWidth: 1, borderColor: 'transparent' },
});
