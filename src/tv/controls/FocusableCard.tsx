/*
 * Wraps `TVPressable` in a rounded block whose look follows its focus. `useFocusFlag` receives the
 * caller's props and supplies the handlers that the pressable gets, and its flag feeds
 * `buildFocusStyle` together with the accent and the motion setting.
 */
import { radii } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import {
  type PressEvent,
  type StyleProp,
  StyleSheet,
  useReducedMotion,
  type ViewStyle,
} from '../../native/ui';
import { useFocusFlag } from '../surface/useFocusFlag';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { TVPressable, type TVPressableProps } from '../touchables/TVPressable';
import { buildFocusStyle } from './focusLook';

export type FocusableCardProps = Omit<TVPressableProps, 'style' | 'onPress'> & {
  style?: StyleProp<ViewStyle>;
  /**
   * Applied last and only during focus, so it overrides the built-in focus look.
   */
  focusedStyle?: StyleProp<ViewStyle>;
  /**
   * Drops halo, border colour and glow. On Android TV, where the scale is left out too, only
   * `focusedStyle` then marks focus.
   */
  noRing?: boolean;
  /**
   * Runs before `onPress`; a card given both calls both for one press.
   */
  onSelect?(event: PressEvent): void;
  onPress?(event: PressEvent): void;
};

/** A larger block that can be pressed. */
export function FocusableCard(card: FocusableCardProps) {
  const { style, focusedStyle, noRing, onSelect, onPress, ...props } = card;
  const { accent } = useTheme();
  const { focused, onFocus, onBlur } = useFocusFlag(props);
  const isMotionReduced = useReducedMotion();
  return (
    <TVPressable
      {...props}
      focusable
      onBlur={onBlur}
      onFocus={onFocus}
      onPress={(event) => {
        onSelect?.(event);
        onPress?.(event);
      }}
      style={[
        styles.card,
        style,
        buildFocusStyle({ focused, isMotionReduced, accent, noRing }),
        focused && focusedStyle,
      ]}
    />
  );
}

/**
 * The border exists in transparent form without focus, so the accent colour has a ring to fill.
 */
const styles = StyleSheet.create({
  card: {
    overflow: 'visible',
    borderColor: 'transparent',
    borderRadius: radii.lg,
    borderWidth: tvMetroTheme.focus.ringWidth,
  },
});
