import { isTV } from '../../core/device/runtimePlatform';
import { StyleSheet } from '../../ui/ui';
import { ThemedTextInput, type ThemedTextInputProps } from './ThemedTextInput';

export type SettingsTextInputProps = ThemedTextInputProps & {
  /** On a phone "native" has the height of the system's own fields. */
  surface?: 'native' | 'app';
};

/** The text field of forms. */
export function SettingsTextInput({ surface = 'native', style, ...props }: SettingsTextInputProps) {
  const hasSystemHeight = !isTV && surface === 'native';
  return <ThemedTextInput {...props} style={[hasSystemHeight && styles.system, style]} />;
}

const styles = StyleSheet.create({ system: { minHeight: 48 } });
