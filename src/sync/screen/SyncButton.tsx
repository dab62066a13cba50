import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { providerSyncLayout } from '../../core/theme/layoutTokens';
import { FocusableButton } from '../../tv/kit';
import {
  MaterialIcon,
  type MaterialIconName,
  type StyleProp,
  StyleSheet,
  type TextStyle,
  type ViewStyle,
} from '../../ui/ui';
import type { ProviderSyncFocusKey } from './focus/buildProviderSyncFocusOrder';
import { useProviderSyncControls } from './ProviderSyncControlsContext';

interface SyncButtonProps {
  id: ProviderSyncFocusKey;
  label: string;
  icon?: MaterialIconName;
  trailingIcon?: MaterialIconName;
  variant?: 'primary' | 'ghost' | 'destructive';
  fullWidth?: boolean;
  style?: StyleProp<ViewStyle>;
  textStyle?: StyleProp<TextStyle>;
  onPress(): void;
}

const ICON_SIZE = 22;

/** A control of the sync screen, pressed only while it can do something. */
export function SyncButton(props: SyncButtonProps) {
  const { id, icon, trailingIcon, variant = 'ghost', fullWidth = true, style, ...button } = props;
  const { controlProps } = useProviderSyncControls();
  return (
    <FocusableButton
      {...button}
      {...controlProps(id)}
      fullWidth={fullWidth}
      leading={icon && <MaterialIcon color={colors.text} name={icon} size={ICON_SIZE} />}
      style={[styles.button, style]}
      trailing={trailingIcon && <MaterialIcon color={colors.text} name={trailingIcon} size={ICON_SIZE} />}
      variant={variant}
    />
  );
}

const styles = StyleSheet.create({
  button: { minHeight: isTV ? providerSyncLayout.tvActionRowHeight : 52 },
});
