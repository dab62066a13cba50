import type { CSSProperties } from 'react';
import { focusOutline } from '../focus/focusOutline';
import { MaterialIcon, type MaterialIconName } from '../icons/MaterialIcon';
import { layerColors } from '../layerColors';
import type { KeyAction, KeyboardKey } from './keyboardLayout';

const ACTION_ICONS: Partial<Record<KeyAction, MaterialIconName>> = {
  delete: 'backspace',
  shift: 'keyboard-capslock',
  return: 'keyboard-return',
  space: 'space-bar',
};

const RETURN_ICONS: Record<string, MaterialIconName> = {
  done: 'check',
  go: 'arrow-forward',
  next: 'arrow-forward',
  search: 'search',
  send: 'send',
};

export interface KeyCapProps {
  of: KeyboardKey;
  label: string;
  isChosen: boolean;
  isActive: boolean;
  /** What the field calls its return key. */
  returnHint: string;
  onPress(): void;
}

export function KeyCap({
  of: { action, width },
  label,
  isChosen,
  isActive,
  returnHint,
  onPress,
}: KeyCapProps) {
  const icon = (action === 'return' && RETURN_ICONS[returnHint]) || (action && ACTION_ICONS[action]);
  const color = isActive ? layerColors.accent : layerColors.text;
  const focusLook = {
    ...focusOutline(layerColors.accent),
    background: layerColors.accentSoft,
    borderColor: layerColors.accent,
  };
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: the D-pad moves on it
    <div
      data-key={isChosen ? 'chosen' : ''}
      onClick={onPress}
      style={{
        ...KEY,
        gridColumn: `span ${width}`,
        color,
        background: layerColors.key,
        ...(isChosen && focusLook),
      }}
    >
      {icon ? <MaterialIcon name={icon} size={20} color={color} /> : label}
    </div>
  );
}

const KEY: CSSProperties = {
  minWidth: 0,
  display: 'flex',
  alignItems: 'center',
  justifyContent: 'center',
  borderWidth: 2,
  borderStyle: 'solid',
  borderColor: 'transparent',
  borderRadius: 8,
  fontFamily: 'inherit',
  fontSize: 17,
  fontWeight: 600,
  lineHeight: 1,
  userSelect: 'none',
};
