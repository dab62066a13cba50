import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { logger } from '../logging/logger';
import {
  createSettingsActions,
  INITIAL_SETTINGS,
  loadSettings,
  type SettingsActions,
} from './settingsActions';
import type { SettingValues } from './settingsCatalogue';
import { settingsPalette } from './settingsPalette';

export interface AppSettings extends SettingValues, SettingsActions {
  colors: typeof settingsPalette;
}

const SettingsContext = createContext<AppSettings | null>(null);

/** Renders nothing until the stored settings are read: no screen and no provider request may come before them. */
export function SettingsProvider({ children }: { children: ReactNode }) {
  const [values, setValues] = useState(INITIAL_SETTINGS);
  const [isLoaded, setIsLoaded] = useState(false);
  const [actions] = useState(() => createSettingsActions(setValues));

  useEffect(() => {
    loadSettings()
      .then(setValues)
      .catch((error) => logger.error('Failed to load settings', error))
      .finally(() => setIsLoaded(true));
  }, []);

  const settings = useMemo(() => ({ ...values, ...actions, colors: settingsPalette }), [values, actions]);
  return isLoaded && <SettingsContext value={settings}>{children}</SettingsContext>;
}

export function useSettings(): AppSettings {
  const settings = useContext(SettingsContext);
  if (!settings) throw new Error('useSettings must be used within a SettingsProvider');
  return settings;
}
