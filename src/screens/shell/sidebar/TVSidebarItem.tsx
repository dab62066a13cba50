import type { Ref } from 'react';
import { isAppleTV } from '../../../core/device/runtimePlatform';
import { settingsPalette } from '../../../core/settings/settingsPalette';
import { focus, radii, spacing } from '../../../core/theme/designTokens';
import { useTheme } from '../../../core/theme/ThemeProvider';
import { glowStyle } from '../../../tv/tiles/glowStyle';
import { TVTouchableOpacity } from '../../../tv/tiles/TVTouchableOpacity';
import { textSize } from '../../../tv/tokens/textSize';
import {
  focusOutline,
  MaterialIcon,
  type MaterialIconName,
  StyleSheet,
  Text,
  type TvElement,
  View,
} from '../../../ui/ui';
import { sidebarTokens } from './sidebarTokens';

export interface TVSidebarItemProps {
  ref?: Ref<TvElement>;
  icon: MaterialIconName;
  label: string;
  isActive: boolean;
  isFocused?: boolean;
  /** False: only the icon, which stays where it is. */
  showLabel: boolean;
  hasTVPreferredFocus?: boolean;
  nextFocusDown?: number;
  nextFocusUp?: number;
  isTVFocusDisabled?: boolean;
  accessibilityRole?: 'tab' | 'button';
  accessibilityExpanded?: boolean;
  testID?: string;
  onPress(): void;
  onFocus?(): void;
  onBlur?(): void;
}

/** An entry of the sidebar and of its provider list. */
export function TVSidebarItem(props: TVSidebarItemProps) {
  const { icon, label, isActive, isFocused = false, showLabel, isTVFocusDisabled = false } = props;
  const { accent, accentSoft } = useTheme();
  const isLit = isFocused || isActive;
  const focusLook = {
    ...focusOutline(accent),
    borderColor: accent,
    backgroundColor: accentSoft,
    ...(isAppleTV && glowStyle(accent, focus.glow)),
  };
  return (
    <TVTouchableOpacity
      ref={props.ref}
      accessibilityLabel={label}
      accessibilityRole={props.accessibilityRole ?? 'tab'}
      accessibilityState={{ selected: isActive, expanded: props.accessibilityExpanded }}
      focusable={!isTVFocusDisabled}
      hasTVPreferredFocus={props.hasTVPreferredFocus}
      isTVSelectable={!isTVFocusDisabled}
      nextFocusDown={props.nextFocusDown}
      nextFocusUp={props.nextFocusUp}
      onBlur={() => props.onBlur?.()}
      onFocus={() => props.onFocus?.()}
      onPress={() => props.onPress()}
      style={[styles.row, isActive && styles.active, isFocused && focusLook]}
      testID={props.testID}
    >
      <View style={styles.icon}>
        <MaterialIcon
          color={isLit ? accent : settingsPalette.textMuted}
          name={icon}
          size={sidebarTokens.iconSize}
        />
      </View>
      {showLabel && (
        <Text numberOfLines={1} style={[styles.label, isLit && styles.litLabel]}>
          {label}
        </Text>
      )}
    </TVTouchableOpacity>
  );
}

const styles = StyleSheet.create({
  row: {
    height: sidebarTokens.rowHeight,
    flexDirection: 'row',
    alignItems: 'center',
    gap: spacing.md,
    paddingLeft: sidebarTokens.iconInset - spacing.sm - focus.ringWidth,
    paddingRight: spacing.sm,
    borderRadius: radii.md,
    borderWidth: focus.ringWidth,
    borderColor: 'transparent',
  },
  active: { backgroundColor: settingsPalette.surfaceSecondary },
  icon: { width: sidebarTokens.iconSize, alignItems: 'center' },
  label: {
    flex: 1,
    minWidth: 0,
    color: settingsPalette.textMuted,
    fontWeight: '600',
    ...textSize(sidebarTokens.labelSize),
  },
  litLabel: { color: settingsPalette.text },
});
