/*
 * Holds one table that says, for each app setting, where it is stored, which value it starts with,
 * and how stored text and value turn into each other. The helper `setting` builds the rows: it
 * supplies a save to AsyncStorage and a normalize that changes nothing, unless the row brings its
 * own. On the way in, text goes through `read`; on the way out, the supplied save stores what
 * `write` returns. Some rows also have `apply`, which passes the value to running code such as the
 * translation service.
 */
import { isTV } from '../device/runtimePlatform';
import {
  DEFAULT_PROVIDER_USER_AGENT,
  normalizeProviderUserAgent,
  setProviderUserAgent,
} from '../http/providerUserAgent';
import { resolveLanguage } from '../i18n/resolveLanguage';
import { SUPPORTED_LOCALES, type SupportedLocale } from '../i18n/resources';
import { translationService } from '../i18n/translationService';
import {
  getDefaultPlayerTypeForPlatform,
  normalizePlayerTypeForPlatform,
} from '../playerBackend/playerBackendSelection';
import type { PlayerType } from '../playerBackend/playerBackendTable';
import { normalizeAdditionalEpgUrls } from '../providerAddresses/epgSourceUrls';
import { AsyncStorage } from '../storage/asyncStorage';
import {
  GLOBAL_ADDITIONAL_EPG_URLS_STORAGE_KEY,
  PROVIDER_USER_AGENT_STORAGE_KEY,
} from '../storage/storageKeys';
import { loadGlobalEpgSources, saveGlobalEpgSources } from './globalEpgSourceStore';
import {
  DEFAULT_BUFFER_SIZE_MB,
  DEFAULT_OVERLAY_AUTO_HIDE_SECONDS,
  normalizeBufferSizeMb,
  normalizeOverlayAutoHideSeconds,
  normalizeVideoUpscaling,
  type VideoUpscaling,
} from './playbackLimits';
import {
  normalizeWeatherPreferences,
  WEATHER_OFF,
  WEATHER_PROMPT_STORAGE_KEY,
  WEATHER_SETTINGS_STORAGE_KEY,
  type WeatherPreferences,
} from './weatherPreferences';

export type LanguageSetting = 'system' | SupportedLocale;

/**
 * Names and types start here: SettingName and the type of SETTINGS derive from this, so a member
 * added without a row in the table does not compile.
 */
export interface SettingValues {
  weather: WeatherPreferences;
  /** The weather was offered once on this device. */
  weatherPromptHandled: boolean;
  language: LanguageSetting;
  /** Megabytes. */
  bufferSize: number;
  playerType: PlayerType;
  vlplayerHardwareAcceleration: boolean;
  videoUpscaling: VideoUpscaling;
  overlayAutoHideSeconds: number;
  showPlaybackTechnicalInfo: boolean;
  providerUserAgent: string;
  /** Guides for all providers. */
  globalAdditionalEpgUrls: string[];
  androidAutoUpdateCheckEnabled: boolean;
}

export type SettingName = keyof SettingValues;

interface Setting<T> {
  key: string;
  initial: T;
  /** A text that cannot be used gives the initial value and stays stored. */
  read(text: string | null): T | Promise<T>;
  normalize(value: T): T;
  /** Hands the value to what follows it outside the screens; ends when that is ready for it. */
  apply?(value: T): unknown;
  save(value: T): Promise<void>;
  saveFailure: string;
}

type Row<T> = Omit<Setting<T>, 'key' | 'normalize' | 'save'> &
  Partial<Pick<Setting<T>, 'normalize' | 'save'>> & {
    /** `null` leaves the key out of the store. */
    write?(value: T): string | null;
  };

/**
 * The row is spread last, so its own normalize or save replaces the default. `write` is taken out
 * first and serves the default save only; without one, String turns true into 'true' and 8 into
 * '8'. That save does not normalize, so a caller with an unchecked value has to do it before.
 */
function setting<T>(key: string, { write = String, ...row }: Row<T>): Setting<T> {
  const save = (value: T) => {
    const text = write(value);
    return text === null ? AsyncStorage.removeItem(key) : AsyncStorage.setItem(key, text);
  };
  return { key, save, normalize: (value) => value, ...row };
}

/**
 * No text, an empty text and broken JSON all end as null, so the normalizer behind it has one case
 * to handle instead of an exception.
 */
function parseJson(text: string | null): unknown {
  try {
    return JSON.parse(text ?? 'null');
  } catch {
    return null;
  }
}

/**
 * On unless told otherwise: null and '' give true, 'false' gives false, and so does an unknown
 * text such as '1'.
 */
const readSwitch = (text: string | null) => !text || text === 'true';
/**
 * One function for both read and normalize. The cast checks nothing: whatever text was stored goes
 * on to normalizePlayerTypeForPlatform.
 */
const offeredPlayer = (type: string | null) =>
  normalizePlayerTypeForPlatform(type as PlayerType | null, 'android', isTV);

export const SETTINGS: { readonly [Name in SettingName]: Setting<SettingValues[Name]> } = {
  weather: setting(WEATHER_SETTINGS_STORAGE_KEY, {
    initial: WEATHER_OFF,
    read: (text) => normalizeWeatherPreferences(parseJson(text)),
    normalize: normalizeWeatherPreferences,
    write: JSON.stringify,
    saveFailure: 'Failed to save weather setting',
  }),
  weatherPromptHandled: setting(WEATHER_PROMPT_STORAGE_KEY, {
    initial: false,
    // Unlike with readSwitch, a missing text means false here, so a new device counts as not yet
    // asked.
    read: (text) => text === 'true',
    saveFailure: 'Failed to save weather prompt choice',
  }),
  language: setting<LanguageSetting>('vl.v4.settings.language', {
    initial: 'system',
    // 'system' itself and a locale that is no longer supported both miss the list and end as
    // 'system'.
    read: (text) => SUPPORTED_LOCALES.find((locale) => locale === text) ?? 'system',
    // 'system' is stored as it is and becomes a locale only here, so it is resolved anew each time
    // the setting is applied.
    apply: (language) =>
      translationService.changeLanguage(language === 'system' ? resolveLanguage() : language),
    saveFailure: 'Failed to save app language',
  }),
  bufferSize: setting<number>('vl.v4.settings.buffer-size', {
    initial: DEFAULT_BUFFER_SIZE_MB,
    read: normalizeBufferSizeMb,
    normalize: normalizeBufferSizeMb,
    saveFailure: 'Failed to save buffer size',
  }),
  playerType: setting<PlayerType>('vl.v4.settings.player-type', {
    initial: getDefaultPlayerTypeForPlatform('android', isTV),
    read: offeredPlayer,
    normalize: offeredPlayer,
    saveFailure: 'Failed to save player type',
  }),
  vlplayerHardwareAcceleration: setting('vl.v4.settings.vlplayer-hw-accel', {
    initial: true,
    read: readSwitch,
    saveFailure: 'Failed to save VLPlayer hw accel',
  }),
  videoUpscaling: setting<VideoUpscaling>('vl.v4.settings.video-upscaling', {
    initial: 'default',
    read: normalizeVideoUpscaling,
    normalize: normalizeVideoUpscaling,
    saveFailure: 'Failed to save video upscaling',
  }),
  overlayAutoHideSeconds: setting<number>('vl.v4.settings.overlay-auto-hide', {
    initial: DEFAULT_OVERLAY_AUTO_HIDE_SECONDS,
    read: normalizeOverlayAutoHideSeconds,
    normalize: normalizeOverlayAutoHideSeconds,
    saveFailure: 'Failed to save overlay auto-hide seconds',
  }),
  showPlaybackTechnicalInfo: setting('vl.v4.settings.playback-technical-info', {
    initial: true,
    read: readSwitch,
    saveFailure: 'Failed to save playback technical info setting',
  }),
  providerUserAgent: setting<string>(PROVIDER_USER_AGENT_STORAGE_KEY, {
    initial: DEFAULT_PROVIDER_USER_AGENT,
    read: normalizeProviderUserAgent,
    normalize: normalizeProviderUserAgent,
    apply: setProviderUserAgent,
    // The default is kept as a missing key, not as text, so a device left on it follows the
    // constant when that changes.
    write: (userAgent) => (userAgent === DEFAULT_PROVIDER_USER_AGENT ? null : userAgent),
    saveFailure: 'Failed to save provider User-Agent',
  }),
  globalAdditionalEpgUrls: setting<string[]>(GLOBAL_ADDITIONAL_EPG_URLS_STORAGE_KEY, {
    initial: [],
    read: loadGlobalEpgSources,
    normalize: normalizeAdditionalEpgUrls,
    save: saveGlobalEpgSources,
    saveFailure: 'Failed to save global EPG sources',
  }),
  androidAutoUpdateCheckEnabled: setting('vl.v4.settings.android-auto-update', {
    initial: true,
    // Only the exact text 'false' turns this off: '1' gives true here, but false with readSwitch.
    read: (text) => text !== 'false',
    saveFailure: 'Failed to save Android auto update check setting',
  }),
};

/**
 * Object.keys is typed as string[], hence the cast; the names come in the order of the rows.
 */
export const SETTING_NAMES = Object.keys(SETTINGS) as SettingName[];
