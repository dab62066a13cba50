import type { ReactNode } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import {
  type StyleProp,
  StyleSheet,
  Text,
  TVFocusGuideView,
  useHardwareBack,
  View,
  type ViewStyle,
} from '../../ui/ui';
import { useClosedFocusReturn } from '../focus/useClosedFocusReturn';
import { TVTouchableOpacity } from '../tiles/TVTouchableOpacity';

export interface TVCategoryDrawerProps {
  visible: boolean;
  title: string;
  onClose(): void;
  /** One frame after it has closed: the caller puts the focus back. */
  onClosedFocusReturn?(): void;
  /** On TV. */
  width?: number;
  panelStyle?: StyleProp<ViewStyle>;
  children?: ReactNode;
}

const TRAPS = { trapFocusUp: true, trapFocusDown: true, trapFocusLeft: true, trapFocusRight: true };

/** A panel over the left edge of the screen that keeps the remote's focus until it closes. */
export function TVCategoryDrawer(props: TVCategoryDrawerProps) {
  const { visible, title, onClose, onClosedFocusReturn, width, panelStyle, children } = props;
  useClosedFocusReturn(visible, onClosedFocusReturn);
  useHardwareBack(() => {
    onClose();
    return true;
  }, visible);
  if (!visible) return null;
  return (
    <View style={styles.layer}>
      <TVTouchableOpacity
        accessible={false}
        activeOpacity={1}
        aria-hidden
        focusable={false}
        onPress={onClose}
        style={StyleSheet.absoluteFill}
      />
      <TVFocusGuideView {...(isTV && TRAPS)} style={[styles.panel, isTV && { width }, panelStyle]}>
        <View style={styles.header}>
          <Text numberOfLines={1} style={styles.title}>
            {title}
          </Text>
        </View>
        <View style={styles.body}>{children}</View>
      </TVFocusGuideView>
    </View>
  );
}

const styles = StyleSheet.create({
  layer: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: 60,
    flexDirection: 'row',
    backgroundColor: colors.scrim80,
  },
  panel: {
    height: '100%',
    maxWidth: '92%',
    overflow: 'hidden',
    borderRightWidth: 1,
    borderRightColor: colors.borderSoft,
    backgroundColor: colors.surface,
  },
  header: {
    minHeight: spacing.huge,
    justifyContent: 'center',
    paddingHorizontal: spacing.xl,
    borderBottomWidth: 1,
    borderBottomColor: colors.borderSoft,
  },
  title: {
    color: colors.text,
    fontSize: typography.title.fontSize,
    fontWeight: typography.headline.fontWeight,
  },
  body: { flex: 1 },
});
