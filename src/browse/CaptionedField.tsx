/*
 * Puts an optional caption above a settings text input, and the caller's children below it. The
 * input's colours come from the app palette and the theme accent; a caller can't pass them, as
 * they are left out of the props and set after the spread. Capitalising and correcting are off,
 * but stand before the spread, so a caller can turn them on again. The caption is also the input's
 * accessibility label.
 */
import type { ReactNode } from 'react';
import { colors } from '../core/theme/colors';
import { spacing } from '../core/theme/designTokens';
import { useTheme } from '../core/theme/ThemeProvider';
import type { SettingsTextInputProps } from '../tv/frames/SettingsTextInput';
import type { TextInputColors } from '../tv/frames/textInputLook';
import { SettingsTextInput } from '../tv/kit';
import { type StyleProp, StyleSheet, type TextStyle, View, type ViewStyle } from '../ui/ui';
import { FieldCaption } from './FieldCaption';

export interface CaptionedFieldProps extends Omit<SettingsTextInputProps, keyof TextInputColors | 'style'> {
  caption?: string;
  /** Stands below the input. */
  children?: ReactNode;
  style?: StyleProp<ViewStyle>;
  /**
   * Goes to the input and wins over the base style, while `style` goes to the box around
   * everything.
   */
  inputStyle?: StyleProp<TextStyle>;
}

/** A line to type in: names, addresses, logins. */
export function CaptionedField({ caption, children, style, inputStyle, ...field }: CaptionedFieldProps) {
  const { accent } = useTheme();
  return (
    // What stands below would else stay beyond the edge.
    <View scrollSnapAlign={children ? 'center' : undefined} style={style}>
      {caption && <FieldCaption>{caption}</FieldCaption>}
      <SettingsTextInput
        accessibilityLabel={caption}
        autoCapitalize="none"
        autoCorrect={false}
        {...field}
        backgroundColor={colors.sunken}
        borderColor={colors.border}
        focusedBorderColor={accent}
        placeholderTextColor={colors.textMuted}
        style={[styles.input, inputStyle]}
        textColor={colors.text}
      />
      {children}
    </View>
  );
}

const styles = StyleSheet.create({
  input: { marginBottom: 0, paddingHorizontal: spacing.md, textAlign: 'left' },
});
