import { createContext, useContext } from 'react';
import type { TvElement } from '../../ui/ui';

export interface SettingsSubMenuOption<Value> {
  label: string;
  subtitle?: string;
  value: Value;
}

/** A list of choices that takes the place of the rows. */
export interface SettingsSubMenu<Value = unknown> {
  title: string;
  options: readonly SettingsSubMenuOption<Value>[];
  /** Marked, and the first to take the focus. */
  selectedValue?: Value;
  onSelect(value: Value): void;
}

/** What the rows need of the screen around them. */
export interface SettingsFrame {
  /** For each element that the remote reaches, by its key. */
  getRefCallback(key: string): (element: TvElement | null) => void;
  openSubMenu<Value>(subMenu: SettingsSubMenu<Value>): void;
}

const SettingsFrameContext = createContext<SettingsFrame | null>(null);
export const SettingsFrameProvider = SettingsFrameContext.Provider;

export function useSettingsFrame(): SettingsFrame {
  const frame = useContext(SettingsFrameContext);
  if (!frame) throw new Error('Setting rows belong into the settings screen');
  return frame;
}
