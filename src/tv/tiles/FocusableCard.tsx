import { radii } from '../../core/theme/designTokens';
import { type PressEvent, type StyleProp, StyleSheet, type ViewStyle } from '../../ui/ui';
import { tvMetroTheme } from '../tokens/tvMetroTheme';
import { TVPressable, type TVPressableProps } from './TVPressable';
import { useFocusLook } from './useFocusLook';

export type FocusableCardProps = Omit<TVPressableProps, 'style' | 'onPress'> & {
  style?: StyleProp<ViewStyle>;
  focusedStyle?: StyleProp<ViewStyle>;
  noRing?: boolean;
  onSelect?(event: PressEvent): void;
  onPress?(event: PressEvent): void;
};

/** A larger block that can be pressed. */
export function FocusableCard(card: FocusableCardProps) {
  const { style, focusedStyle, noRing, onSelect, onPress, ...props } = card;
  const { focused, focusStyle, focusable } = useFocusLook({ ...props, noRing, onSelect, onPress });
  return (
    <TVPressable
      {...props}
      {...focusable}
      style={[styles.card, style, focusStyle, focused && focusedStyle]}
    />
  );
}

const styles = StyleSheet.create({
  card: {
    overflow: 'visible',
    borderColor: 'transparent',
    borderRadius: radii.lg,
    borderWidth: tvMetroTheme.focus.ringWidth,
  },
});
