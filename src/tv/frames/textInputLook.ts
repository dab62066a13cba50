import { isAndroidTV, isTV } from '../../core/device/runtimePlatform';
import { focus, radii, spacing, typography } from '../../core/theme/designTokens';
import { focusOutline, type StyleProp, StyleSheet, type TextStyle } from '../../ui/ui';
import { glowStyle } from '../tiles/glowStyle';

export interface TextInputColors {
  backgroundColor: string;
  borderColor: string;
  /** Without it focus shows by the width of the border alone. */
  focusedBorderColor?: string;
  textColor: string;
}

const tvFontSize = isAndroidTV ? 22 : 30;

const styles = StyleSheet.create({
  field: {
    marginBottom: spacing.xl,
    padding: spacing.lg - 1,
    borderRadius: radii.sm,
    fontSize: isTV ? tvFontSize : typography.subtitle.fontSize,
    textAlign: 'center',
    ...(isTV && { minHeight: isAndroidTV ? 56 : 72 }),
  },
});

/** On a phone the field is one box with its text. */
export function phoneFieldStyle(colors: TextInputColors, focused: boolean, style: StyleProp<TextStyle>) {
  const { backgroundColor, borderColor, focusedBorderColor = borderColor, textColor: color } = colors;
  // Over the border, as a wider border would move what stands below.
  const outline = focused
    ? ({ outline: `2px solid ${focusedBorderColor}`, outlineOffset: -1 } as TextStyle)
    : null;
  return [styles.field, { backgroundColor, color, borderColor, borderWidth: 1 }, outline, style];
}

const TV_BORDER = 2;

/**
 * On TV the place of the field, the box that shows its text and the input that is laid over it while it is edited.
 * Text stands at the same spot in both, so nothing moves when the editing begins.
 */
export function tvFieldStyles(
  colors: TextInputColors,
  state: { focused: boolean; editing: boolean },
  given: StyleProp<TextStyle>,
) {
  const style = StyleSheet.flatten([styles.field, given]) as TextStyle;
  const own = (StyleSheet.flatten(given) ?? {}) as TextStyle;
  const { fontSize = tvFontSize, fontWeight, textAlign } = style;
  const height = typeof own.height === 'number' ? own.height : (style.minHeight as number);
  const { backgroundColor, borderColor, focusedBorderColor = borderColor, textColor: color } = colors;
  const text: TextStyle = {
    color,
    fontSize,
    fontWeight,
    lineHeight: own.lineHeight ?? Math.ceil(fontSize * 1.3),
    textAlign,
  };
  const { paddingHorizontal = 0 } = own;
  const isStretched = own.flex !== undefined || own.flexGrow !== undefined;
  return {
    slot: [
      style,
      { height, minHeight: height, maxHeight: height, padding: 0, paddingHorizontal: 0, paddingVertical: 0 },
      { borderWidth: 0, overflow: 'visible' } as const,
      isStretched && { flexBasis: 0, flexShrink: 1 },
    ],
    display: {
      flex: 1,
      justifyContent: 'center',
      paddingHorizontal,
      borderWidth: TV_BORDER,
      borderColor: state.focused ? focusedBorderColor : borderColor,
      borderRadius: style.borderRadius,
      backgroundColor,
      ...(state.focused && focusOutline(focusedBorderColor)),
      ...(state.focused && !isAndroidTV && glowStyle(focusedBorderColor, focus.glow)),
    } as const,
    text: [text, state.editing && { opacity: 0 }],
    input: [
      text,
      {
        position: 'absolute',
        top: 0,
        right: TV_BORDER,
        bottom: 0,
        left: TV_BORDER,
        // Over the display below it, which its outline raises.
        zIndex: 11,
        paddingHorizontal,
      } as const,
      !state.editing && { opacity: 0 },
    ],
  };
}
