/*
 * Joins a settings row to the sub menu of the settings frame: a press hands over the choices, and
 * the chosen value goes to onSelect.
 */
import { ActionText } from './ActionText';
import { SettingRow } from './SettingRow';
import { type SettingsSubMenu, useSettingsFrame } from './SettingsFrame';

interface ChoiceRowProps<Value> extends Omit<SettingsSubMenu<Value>, 'title'> {
  id: string;
  title: string;
  subtitle: string;
  value: string;
  /** Over the choices; the row's own unless given. */
  menuTitle?: string;
}

/** A press opens the list of values. */
export function ChoiceRow<Value>(props: ChoiceRowProps<Value>) {
  const { id, title, subtitle, value, menuTitle = title, options, selectedValue, onSelect } = props;
  // The menu gets the options and selected value of the render in which the press was made.
  const { openSubMenu } = useSettingsFrame();
  return (
    <SettingRow
      id={id}
      onPress={() => openSubMenu({ title: menuTitle, options, selectedValue, onSelect })}
      subtitle={subtitle}
      title={title}
      value={<ActionText>{value}</ActionText>}
    />
  );
}
