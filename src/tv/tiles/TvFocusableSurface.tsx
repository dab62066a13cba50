import { isAndroidTV } from '../../core/device/runtimePlatform';
import { withAlpha } from '../../core/theme/colorContrast';
import { colors } from '../../core/theme/colors';
import { focus, radii, spacing } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { focusOutline, type StyleProp, StyleSheet, type ViewStyle } from '../../ui/ui';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { glowStyle } from './glowStyle';
import { getTvFocusRingStyle, type TvSurfaceVariant } from './TvFocusRing';
import { type TvMotion, TvMotionPressable, type TvMotionPressableProps } from './TvMotionPressable';
import { useFocusFlag } from './useFocusFlag';

export type TvFocusableSurfaceProps = TvMotionPressableProps & {
  variant?: TvSurfaceVariant;
  /** The surface shows the caller's `focused` alone, whatever the remote's focus is on. */
  authoritativeFocus?: boolean;
  /** For long lists: less motion and no glow. */
  lowCost?: boolean;
  surfaceStyle?: StyleProp<ViewStyle>;
};

/** What tiles, rows, buttons and overlay actions stand on; one look for focus, selection and being disabled. */
export function TvFocusableSurface({
  variant = 'tile',
  authoritativeFocus = false,
  lowCost = false,
  motion = lowCost ? 'lowCost' : 'standard',
  focused = false,
  selected = false,
  surfaceStyle,
  style,
  ...props
}: TvFocusableSurfaceProps) {
  const { accent, accentSoft } = useTheme();
  const own = useFocusFlag(props, !authoritativeFocus);
  const disabled = props.disabled === true;
  const hasFocus = focused || own.focused;
  return (
    <TvMotionPressable
      accessibilityRole="button"
      {...props}
      focused={hasFocus}
      motion={motion}
      onBlur={own.onBlur}
      onFocus={own.onFocus}
      selected={selected}
      style={[
        styles.base,
        styles[variant] ?? styles.tile,
        surfaceStyle,
        style,
        getTvFocusRingStyle({ focused: hasFocus, disabled, accent, variant }),
        fillOf(variant, hasFocus, selected, accent, accentSoft),
        hasFocus && !disabled && focusOutline(accent),
        hasFocus && styles.raised,
        hasFocus && hasGlow(motion) && glowStyle(accent, variant === 'row' ? ROW_GLOW : GLOW),
        disabled && styles.disabled,
      ]}
    />
  );
}

const hasGlow = (motion: TvMotion) => motion === 'standard' && !isAndroidTV;

const GLOW = { ...focus.glow, shadowOpacity: tvMetroTheme.focus.glowOpacity };
const ROW_GLOW = { ...focus.glow, shadowOpacity: 0.18, shadowRadius: 10 };

/** Nothing leaves the variant's own ground. */
function fillOf(
  variant: TvSurfaceVariant,
  focused: boolean,
  selected: boolean,
  accent: string,
  accentSoft: string,
): ViewStyle | undefined {
  const isOverlay = variant === 'overlayAction';
  if (focused) return { backgroundColor: isOverlay ? withAlpha(accent, 0.22) : accentSoft };
  if (selected) return { backgroundColor: isOverlay ? colors.overlayControlMuted : withAlpha(accent, 0.1) };
  return undefined;
}

const styles = StyleSheet.create({
  base: { overflow: 'visible' },
  tile: { borderRadius: tvMetroTheme.tile.radius, backgroundColor: tvMetroTheme.colors.surfaceGlass },
  poster: { borderRadius: tvMetroTheme.tile.radius, backgroundColor: tvMetroTheme.colors.tile },
  row: { borderRadius: tvMetroTheme.tile.radius, backgroundColor: tvMetroTheme.colors.surfaceGlass },
  button: {
    borderRadius: radii.md,
    backgroundColor: tvMetroTheme.colors.tile,
    minHeight: 52,
    paddingHorizontal: spacing.md,
    alignItems: 'center',
    justifyContent: 'center',
  },
  overlayAction: { borderRadius: radii.lg, backgroundColor: colors.overlayControl },
  raised: { zIndex: 10 },
  disabled: { opacity: 0.46 },
});
