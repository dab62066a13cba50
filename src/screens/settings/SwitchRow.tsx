import { useTranslation } from 'react-i18next';
import { isTV } from '../../core/device/runtimePlatform';
import { colors } from '../../core/theme/colors';
import { radii } from '../../core/theme/designTokens';
import { useTheme } from '../../core/theme/ThemeProvider';
import { Pressable, StyleSheet, View } from '../../ui/ui';
import { ActionText } from './ActionText';
import { SettingRow } from './SettingRow';

interface SwitchRowProps {
  id: string;
  title: string;
  subtitle: string;
  isOn: boolean;
  onChange(isOn: boolean): void;
}

/** The remote presses the whole row, a finger its switch. */
export function SwitchRow({ isOn, onChange, ...row }: SwitchRowProps) {
  const { t } = useTranslation();
  const change = () => onChange(!isOn);
  if (isTV) {
    const value = (
      <ActionText tone={isOn ? undefined : 'textDim'}>
        {t(isOn ? 'settings.enabled' : 'settings.disabled')}
      </ActionText>
    );
    return <SettingRow {...row} onPress={change} value={value} />;
  }
  return (
    <SettingRow {...row} value={<SettingsBooleanSwitch isOn={isOn} label={row.title} onPress={change} />} />
  );
}

function SettingsBooleanSwitch(props: { isOn: boolean; label: string; onPress(): void }) {
  const { isOn, label, onPress } = props;
  const { accent } = useTheme();
  return (
    <Pressable
      accessibilityLabel={label}
      accessibilityRole="switch"
      accessibilityState={{ checked: isOn }}
      onPress={onPress}
      style={styles.switch}
    >
      <View style={[styles.track, isOn && { justifyContent: 'flex-end', backgroundColor: accent }]}>
        <View style={styles.thumb} />
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  switch: { minWidth: 52, minHeight: 44, alignItems: 'flex-end', justifyContent: 'center' },
  track: {
    width: 46,
    padding: 3,
    flexDirection: 'row',
    borderRadius: radii.pill,
    backgroundColor: colors.borderStrong,
  },
  thumb: { width: 20, height: 20, borderRadius: radii.pill, backgroundColor: colors.text },
});
