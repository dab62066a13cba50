import { FieldCaption } from '../../browse/FieldCaption';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { spacing, typography } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { SettingsTextInput } from '../../tv/kit';
import type { SettingsTextInputProps } from '../../tv/textInput/SettingsTextInput';
import { StyleSheet, View } from '../../ui/ui';

type SettingsFieldProps = Pick<
  SettingsTextInputProps,
  | 'value'
  | 'onChangeText'
  | 'placeholder'
  | 'keyboardType'
  | 'secureTextEntry'
  | 'accessibilityLabel'
  | 'tvFocusTargetRef'
> & {
  caption?: string;
  /** Two stand in a line, where there is room. */
  isHalf?: boolean;
};

export function SettingsField({ caption, isHalf, ...field }: SettingsFieldProps) {
  const { accent } = useTheme();
  return (
    <View style={isHalf && styles.half}>
      {caption && <FieldCaption>{caption}</FieldCaption>}
      <SettingsTextInput
        {...field}
        autoCapitalize="none"
        autoCorrect={false}
        backgroundColor={colors.sunken}
        borderColor={colors.border}
        focusedBorderColor={accent}
        placeholderTextColor={colors.textMuted}
        returnKeyType="done"
        style={styles.input}
        textColor={colors.text}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  half: { flexGrow: 1, flexBasis: isTV ? '45%' : '100%', minWidth: isTV ? 260 : 0 },
  input: {
    minHeight: 48,
    marginBottom: 0,
    paddingHorizontal: spacing.md,
    textAlign: 'left',
    fontSize: isTV ? 14 : typography.body.fontSize,
  },
});
