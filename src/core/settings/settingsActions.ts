import { logger } from '../logging/logger';
import { getStorageMap, removeStorageKeys } from '../storage/asyncStorage';
import { SETTING_NAMES, SETTINGS, type SettingName, type SettingValues } from './settingsCatalogue';

/** Takes effect at once, then stores; a failed write is logged, and the old value is back at the next start. */
type Setter<Name extends SettingName> = (value: SettingValues[Name]) => Promise<void>;

export interface SettingsActions {
  setWeather: Setter<'weather'>;
  markWeatherPromptHandled(): Promise<void>;
  setLanguage: Setter<'language'>;
  setBufferSize: Setter<'bufferSize'>;
  setPlayerType: Setter<'playerType'>;
  setVideoUpscaling: Setter<'videoUpscaling'>;
  setVlplayerHardwareAcceleration: Setter<'vlplayerHardwareAcceleration'>;
  setOverlayAutoHideSeconds: Setter<'overlayAutoHideSeconds'>;
  setShowPlaybackTechnicalInfo: Setter<'showPlaybackTechnicalInfo'>;
  setProviderUserAgent: Setter<'providerUserAgent'>;
  setGlobalAdditionalEpgUrls: Setter<'globalAdditionalEpgUrls'>;
  setAndroidAutoUpdateCheckEnabled: Setter<'androidAutoUpdateCheckEnabled'>;
  /** For a sync that has stored the value itself. */
  applySyncedProviderUserAgent(userAgent: string): void;
  /** For a sync that has stored the value itself. */
  applySyncedGlobalAdditionalEpgUrls(urls: string[]): void;
  /** Everything but the answer to the weather offer. */
  resetSettings(): Promise<void>;
}

export const INITIAL_SETTINGS = Object.fromEntries(
  SETTING_NAMES.map((name) => [name, SETTINGS[name].initial]),
) as unknown as SettingValues;

const RESET_NAMES = SETTING_NAMES.filter((name) => name !== 'weatherPromptHandled');

/** Reads all settings at once and puts the language and the User-Agent in force. */
export async function loadSettings(): Promise<SettingValues> {
  const stored = await getStorageMap(SETTING_NAMES.map((name) => SETTINGS[name].key));
  const entries = SETTING_NAMES.map(async (name) => {
    const { key, read } = SETTINGS[name];
    return [name, await read(stored.get(key) ?? null)];
  });
  const values: SettingValues = Object.fromEntries(await Promise.all(entries));
  SETTINGS.providerUserAgent.apply?.(values.providerUserAgent);
  await SETTINGS.language.apply?.(values.language);
  return values;
}

type UpdateValues = (change: (values: SettingValues) => SettingValues) => void;

export function createSettingsActions(updateValues: UpdateValues): SettingsActions {
  function apply<Name extends SettingName>(name: Name, value: SettingValues[Name]): SettingValues[Name] {
    const normalized = SETTINGS[name].normalize(value);
    SETTINGS[name].apply?.(normalized);
    updateValues((values) => ({ ...values, [name]: normalized }));
    return normalized;
  }

  function setter<Name extends SettingName>(name: Name): Setter<Name> {
    return async (value) => {
      try {
        await SETTINGS[name].save(apply(name, value));
      } catch (error) {
        logger.error(SETTINGS[name].saveFailure, error);
      }
    };
  }

  const setWeatherPromptHandled = setter('weatherPromptHandled');

  return {
    setWeather: setter('weather'),
    markWeatherPromptHandled: () => setWeatherPromptHandled(true),
    setLanguage: setter('language'),
    setBufferSize: setter('bufferSize'),
    setPlayerType: setter('playerType'),
    setVideoUpscaling: setter('videoUpscaling'),
    setVlplayerHardwareAcceleration: setter('vlplayerHardwareAcceleration'),
    setOverlayAutoHideSeconds: setter('overlayAutoHideSeconds'),
    setShowPlaybackTechnicalInfo: setter('showPlaybackTechnicalInfo'),
    setProviderUserAgent: setter('providerUserAgent'),
    setGlobalAdditionalEpgUrls: setter('globalAdditionalEpgUrls'),
    setAndroidAutoUpdateCheckEnabled: setter('androidAutoUpdateCheckEnabled'),
    applySyncedProviderUserAgent: (userAgent) => void apply('providerUserAgent', userAgent),
    applySyncedGlobalAdditionalEpgUrls: (urls) => void apply('globalAdditionalEpgUrls', urls),
    async resetSettings() {
      for (const name of RESET_NAMES) apply(name, SETTINGS[name].initial);
      await Promise.all([
        removeStorageKeys(RESET_NAMES.map((name) => SETTINGS[name].key)),
        // The guide sources may also lie in the secure store.
        SETTINGS.globalAdditionalEpgUrls.save([]),
      ]);
    },
  };
}
