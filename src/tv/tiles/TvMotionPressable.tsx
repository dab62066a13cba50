import { isAndroidTV, isTV } from '../../core/device/runtimePlatform';
import { type StyleProp, useReducedMotion, type ViewStyle } from '../../ui/ui';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { TVPressable, type TVPressableProps } from './TVPressable';
import { useFocusFlag } from './useFocusFlag';

/** How a focused element moves; long lists take "lowCost" or "none". */
export type TvMotion = 'standard' | 'lowCost' | 'none';

export type TvMotionPressableProps = Omit<TVPressableProps, 'style'> & {
  style?: StyleProp<ViewStyle>;
  /** Without it the element follows its own focus. */
  focused?: boolean;
  selected?: boolean;
  disabledStyle?: StyleProp<ViewStyle>;
  motion?: TvMotion;
  focusedScale?: number;
};

/** A pressable that grows a little while it has focus, where device and settings allow it. */
export function TvMotionPressable({
  focused,
  selected = false,
  disabledStyle,
  motion = 'standard',
  focusedScale,
  enableTVFocusStyle = false,
  accessibilityState,
  style,
  ...props
}: TvMotionPressableProps) {
  const own = useFocusFlag(props, focused === undefined);
  const { scale, listScale, duration } = tvMetroTheme.focus;
  const isMotionReduced = useReducedMotion();
  const isStill = !isTV || isAndroidTV || isMotionReduced || motion === 'none';
  const size = (focused ?? own.focused) ? (focusedScale ?? (motion === 'lowCost' ? listScale : scale)) : 1;
  // The browser moves it apart from the page's thread.
  const movement = {
    transform: [{ scale: size }],
    transitionProperty: 'transform',
    transitionDuration: `${duration}ms`,
  };
  return (
    <TVPressable
      {...props}
      accessibilityState={selected ? { ...accessibilityState, selected } : accessibilityState}
      enableTVFocusStyle={enableTVFocusStyle}
      onBlur={own.onBlur}
      onFocus={own.onFocus}
      style={[style, !isStill && movement, props.disabled && disabledStyle]}
    />
  );
}
