import { cloneElement, isValidElement, type ReactNode } from 'react';
import { isAppleTV, isTV } from '../../core/device/runtimePlatform';
import { settingsPalette } from '../../core/settings/settingsPalette';
import { withAlpha } from '../../core/theme/colorContrast';
import { readableForeground } from '../../core/theme/colors';
import { focus, radii, spacing, targets, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import {
  type PressEvent,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  type ViewStyle,
} from '../../ui/ui';
import { textSize } from '../tokens/textSize';
import { useTvPlatformMetrics } from '../tokens/useTvPlatformMetrics';
import { TVPressable, type TVPressableProps } from './TVPressable';
import { useFocusLook } from './useFocusLook';

export type FocusableButtonProps = Omit<TVPressableProps, 'style' | 'children' | 'onPress'> & {
  label: string;
  /** A label that needs more than these shrinks. */
  lines?: number;
  variant?: 'primary' | 'ghost' | 'destructive';
  /** Icons in the colour of the label. */
  leading?: ReactNode;
  trailing?: ReactNode;
  style?: StyleProp<ViewStyle>;
  textStyle?: StyleProp<TextStyle>;
  children?: ReactNode;
  fullWidth?: boolean;
  onSelect?(event: PressEvent): void;
  onPress?(event: PressEvent): void;
};

/** The button of forms, dialogs and panels. A disabled one keeps its focus, so that the remote is not lost on it. */
export function FocusableButton({
  label,
  lines = 1,
  variant = 'primary',
  leading,
  trailing,
  style,
  textStyle,
  children,
  fullWidth = false,
  onSelect,
  onPress,
  ...props
}: FocusableButtonProps) {
  const { focused, focusStyle, focusable } = useFocusLook({ ...props, onSelect, onPress });
  const { container, color } = useVariant(variant, focused, props.disabled === true);
  const size = useSize(fullWidth);
  return (
    <TVPressable
      accessibilityLabel={label}
      accessibilityRole="button"
      {...props}
      {...focusable}
      style={[styles.button, size.container, fullWidth && styles.fullWidth, container, focusStyle, style]}
    >
      {recolour(leading, color)}
      <Text
        adjustsFontSizeToFit
        minimumFontScale={isTV ? 0.72 : 0.82}
        numberOfLines={lines}
        style={[styles.label, size.label, { color }, textStyle]}
      >
        {label}
      </Text>
      {recolour(trailing, color)}
      {children}
    </TVPressable>
  );
}

/** Colour by colour: the ring of the focus stays as bright as that of any other button. */
function useVariant(variant: 'primary' | 'ghost' | 'destructive', focused: boolean, disabled: boolean) {
  const { accent, accentDeep, accentText, accentDeepText } = useTheme();
  const looks = {
    primary: {
      container: { backgroundColor: focused ? accentDeep : accent, borderColor: 'transparent' },
      color: focused ? accentDeepText : accentText,
    },
    ghost: {
      container: {
        backgroundColor: focused ? settingsPalette.surfaceSecondary : 'transparent',
        borderColor: settingsPalette.border,
      },
      color: settingsPalette.text,
    },
    destructive: {
      container: { backgroundColor: settingsPalette.error, borderColor: 'transparent' },
      color: readableForeground.light,
    },
  };
  const { container, color } = looks[variant];
  if (!disabled) return looks[variant];
  return {
    container: {
      backgroundColor: withAlpha(container.backgroundColor, 0.5),
      borderColor: withAlpha(container.borderColor, 0.5),
    },
    // Dark letters would vanish in the dimmed ground.
    color: color === readableForeground.dark ? color : withAlpha(color, 0.5),
  };
}

function useSize(fullWidth: boolean): { container: ViewStyle; label?: TextStyle } {
  const { densityProfile, tile, typography: sizes } = useTvPlatformMetrics();
  if (!isTV) return { container: { minHeight: targets.mobile.minSize } };
  if (isAppleTV) return { container: { minHeight: 64 }, label: textSize(19) };
  const isCompact = densityProfile === 'androidTvCompact';
  return {
    container: {
      minHeight: isCompact ? 44 : 50,
      paddingHorizontal: isCompact ? spacing.lg : spacing.xl,
      borderRadius: tile.radius,
    },
    // The main button of a screen is read from as far as the text around it.
    label: textSize(fullWidth ? sizes.bodyLarge : sizes.tileTitle),
  };
}

/** Icons say in their own properties how they are coloured; other elements stay as they are. */
function recolour(element: ReactNode, color: string): ReactNode {
  if (!isValidElement<{ color?: string; fill?: string }>(element)) return element;
  const { props } = element;
  const change = {
    ...('color' in props && { color }),
    ...('fill' in props && props.fill !== 'none' && { fill: color }),
  };
  return Object.keys(change).length > 0 ? cloneElement(element, change) : element;
}

const styles = StyleSheet.create({
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: spacing.sm,
    paddingHorizontal: spacing.xl,
    borderRadius: radii.lg,
    borderWidth: focus.ringWidth,
  },
  fullWidth: { alignSelf: 'stretch' },
  label: {
    ...typography.subtitle,
    flexShrink: 1,
    minWidth: 0,
    fontWeight: '700',
    textAlign: 'center',
  },
});
