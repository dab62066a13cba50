/**
 * Turns unknown data, such as parsed JSON from the store, into weather preferences that can be
 * relied on to have a usable location whenever they are enabled. A location with one bad required
 * part is dropped whole, and the preferences then become WEATHER_OFF.
 */
export const WEATHER_SETTINGS_STORAGE_KEY = 'vl.v4.settings.weather';
export const WEATHER_PROMPT_STORAGE_KEY = 'vl.v4.install.weather-prompt-handled';

export interface WeatherLocation {
  id: string;
  label: string;
  latitude: number;
  longitude: number;
  countryCode?: string;
}

/** Only ever enabled together with a location. */
export interface WeatherPreferences {
  enabled: boolean;
  location: WeatherLocation | null;
}

/**
 * Handed out as this same object, not as a copy, so nobody may change it.
 */
export const WEATHER_OFF: WeatherPreferences = { enabled: false, location: null };

/**
 * The limit itself passes, so 90 is a latitude; NaN fails because every comparison with it is
 * false.
 */
const isAngle = (value: unknown, limit: number): value is number =>
  typeof value === 'number' && Math.abs(value) <= limit;

export const isLatitude = (value: unknown): value is number => isAngle(value, 90);
export const isLongitude = (value: unknown): value is number => isAngle(value, 180);

function normalizeLocation(value: unknown): WeatherLocation | null {
  const { id, label, latitude, longitude, countryCode } = (value ?? {}) as Record<string, unknown>;
  if (typeof id !== 'string' || !id || typeof label !== 'string' || !label.trim()) return null;
  if (!isLatitude(latitude) || !isLongitude(longitude)) return null;
  return {
    id,
    label: label.trim().slice(0, 160),
    latitude,
    longitude,
    ...(typeof countryCode === 'string' && { countryCode: countryCode.toUpperCase().slice(0, 2) }),
  };
}

export function normalizeWeatherPreferences(value: unknown): WeatherPreferences {
  const { enabled, location } = (value ?? {}) as Record<string, unknown>;
  const place = normalizeLocation(location);
  // Only a real true enables, not 'true' or 1. A usable place is kept while the weather is off.
  return place ? { enabled: enabled === true, location: place } : WEATHER_OFF;
}
