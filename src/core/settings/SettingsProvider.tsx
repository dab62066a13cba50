import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { logger } from '../logging/logger';
import {
  createSettingsActions,
  INITIAL_SETTINGS,
  loadSettings,
  type SettingsActions,
} from './settingsActions';
import type { SettingValues } from './settingsCatalogue';
import { settingsPalette } from './settingsPalette';

const RETRY_MS = 5_000;

export interface AppSettings extends SettingValues, SettingsActions {
  colors: typeof settingsPalette;
  /** False while the store cannot be read: the values are the initial ones then, whatever people have chosen. */
  areRead: boolean;
}

const SettingsContext = createContext<AppSettings | null>(null);

/**
 * Renders nothing until the stored settings are read: no screen and no provider request may come before them. Where
 * that fails, the app goes on with the initial ones, and they are read again until they can be.
 */
export function SettingsProvider({ children }: { children: ReactNode }) {
  const [values, setValues] = useState(INITIAL_SETTINGS);
  const [areRead, setAreRead] = useState(false);
  const [isLoaded, setIsLoaded] = useState(false);
  const [actions] = useState(() => createSettingsActions(setValues));

  useEffect(() => {
    let stopRetry: Off | undefined;
    const load = async () => {
      try {
        setValues(await loadSettings());
        setAreRead(true);
      } catch (error) {
        logger.error('Failed to load settings', error);
        stopRetry = clock.setTimer(load, RETRY_MS);
      }
      setIsLoaded(true);
    };
    void load();
    return () => stopRetry?.();
  }, []);

  const settings = useMemo(
    () => ({ ...values, ...actions, colors: settingsPalette, areRead }),
    [values, actions, areRead],
  );
  return isLoaded && <SettingsContext value={settings}>{children}</SettingsContext>;
}

export function useSettings(): AppSettings {
  const settings = useContext(SettingsContext);
  if (!settings) throw new Error('useSettings must be used within a SettingsProvider');
  return settings;
}
