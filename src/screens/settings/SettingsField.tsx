import { CaptionedField, type CaptionedFieldProps } from '../../browse/CaptionedField';
import { isTV } from '../../core/device/runtimePlatform';
import { typography } from '../../core/theme/designTokens';
import { StyleSheet } from '../../ui/ui';

export const SettingsField = (props: CaptionedFieldProps) => (
  <CaptionedField {...props} inputStyle={styles.input} returnKeyType="done" />
);

const styles = StyleSheet.create({
  input: { minHeight: 48, fontSize: isTV ? 14 : typography.body.fontSize },
});
