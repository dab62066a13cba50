import { version } from '../../package.json';
import type { DeviceRecord } from '../../src/native/host/deviceRecord';
import { findConverter } from '../media/convert/findConverter.mjs';

/** An Android device of the given kind, in the language and time zone of this computer. */
export function describeDevice(
  device: 'tv' | 'phone',
  language: string | null,
  weatherServices: DeviceRecord['weatherServices'] = {},
): DeviceRecord {
  const isTV = device === 'tv';
  const system = Intl.DateTimeFormat().resolvedOptions();
  const locale = new Intl.Locale(language ?? system.locale);
  return {
    platformOS: 'android',
    isTV,
    isAndroidTV: isTV,
    isAppleTV: false,
    isIOSAppOnMac: false,
    isEmulator: false,
    androidSdkVersion: 34,
    raw: { platformIsTV: isTV, uiMode: isTV ? 'tv' : 'normal' },
    app: { version },
    weatherServices,
    // Without the converter there is no player kit.
    views: { VLPlayerKitView: { mpvAvailable: findConverter() !== null } },
    timeZone: system.timeZone,
    locales: [{ languageCode: locale.language, languageTag: locale.baseName }],
  };
}

/** Whoever runs such a service at home, or a stand-in for a test, names its origin. */
export function readWeatherServices({
  VELMORA_FORECAST_SERVICE: forecast,
  VELMORA_PLACE_SERVICE: places,
}: Record<string, string | undefined>): DeviceRecord['weatherServices'] {
  return { ...(forecast && { forecast }), ...(places && { places }) };
}
