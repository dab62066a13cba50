import { type Ref, useEffect, useEffectEvent, useRef } from 'react';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing } from '../../core/theme/designTokens';
import { TvFocusableSurface } from '../../tv/kit';
import { TVTouchableOpacity } from '../../tv/tiles/TVTouchableOpacity';
import {
  MaterialIcon,
  type MaterialIconName,
  type StyleProp,
  StyleSheet,
  Text,
  type TextStyle,
  type TvElement,
  type TvFocusProps,
  type ViewStyle,
} from '../../ui/ui';

type FocusLinks = Pick<
  TvFocusProps,
  | 'focusable'
  | 'hasTVPreferredFocus'
  | 'isTVSelectable'
  | 'nextFocusDown'
  | 'nextFocusLeft'
  | 'nextFocusRight'
  | 'nextFocusUp'
>;

export interface PlayerActionButtonProps extends FocusLinks {
  ref?: Ref<TvElement>;
  iconName: MaterialIconName;
  iconSize?: number;
  iconColor?: string;
  label?: string;
  labelStyle?: StyleProp<TextStyle>;
  /** Also what the row of actions says of the focused one. */
  accessibilityLabel: string;
  selected?: boolean;
  style?: StyleProp<ViewStyle>;
  testID?: string;
  onPress(): void;
  onFocus?(): void;
  onBlur?(): void;
  /** On TV: the name of the button while it has the focus, null afterwards. */
  onFocusedLabelChange?(label: string | null): void;
}

/** The one kind of button over the picture. */
export function PlayerActionButton({
  iconName,
  iconSize = 18,
  iconColor = colors.overlayText,
  label,
  labelStyle,
  onFocusedLabelChange,
  onFocus,
  onBlur,
  selected,
  style,
  ...props
}: PlayerActionButtonProps) {
  const isFocused = useRef(false);
  const tellName = useEffectEvent((name: string) => {
    if (isFocused.current) onFocusedLabelChange?.(name);
  });
  // Pause becomes play under the focus.
  useEffect(() => tellName(props.accessibilityLabel), [props.accessibilityLabel]);

  const content = (
    <>
      <MaterialIcon color={iconColor} name={iconName} size={iconSize} />
      {label ? (
        <Text numberOfLines={1} style={[styles.label, { color: iconColor }, labelStyle]}>
          {label}
        </Text>
      ) : null}
    </>
  );
  if (!isTV) {
    return (
      <TVTouchableOpacity {...props} accessibilityRole="button" style={[styles.button, style]}>
        {content}
      </TVTouchableOpacity>
    );
  }
  const tellFocus = (hasFocus: boolean) => {
    isFocused.current = hasFocus;
    (hasFocus ? onFocus : onBlur)?.();
    onFocusedLabelChange?.(hasFocus ? props.accessibilityLabel : null);
  };
  return (
    <TvFocusableSurface
      {...props}
      onBlur={() => tellFocus(false)}
      onFocus={() => tellFocus(true)}
      selected={selected}
      style={[styles.button, style]}
      variant="overlayAction"
    >
      {content}
    </TvFocusableSurface>
  );
}

const styles = StyleSheet.create({
  button: { flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: spacing.sm },
  label: { flexShrink: 1, fontSize: 15, lineHeight: 20, fontWeight: '700' },
});
