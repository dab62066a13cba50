import { version } from '../../package.json';
import type { DeviceRecord } from '../../src/native/host/deviceRecord';

/** An Android device of the given kind, in the language and time zone of this computer. */
export function describeDevice(
  device: 'tv' | 'phone',
  language: string | null,
  /** What only a running host can tell. */
  known: Partial<Pick<DeviceRecord, 'cloudService' | 'updateServer' | 'weatherServices' | 'views'>> = {},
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
    app: { version, androidVersionCode: versionCodeOf(version) },
    views: {},
    timeZone: system.timeZone,
    locales: [{ languageCode: locale.language, languageTag: locale.baseName }],
    ...known,
  };
}

/** Grows with every release: 1.2.3 gives 10203. */
function versionCodeOf(release: string): string {
  const [major = 0, minor = 0, patch = 0] = release.split('.').map((part) => Number.parseInt(part, 10));
  return String((major * 100 + minor) * 100 + patch);
}

/** Whoever runs such a service at home, or a stand-in for a test, names its origin. */
export function readWeatherServices({
  VELMORA_FORECAST_SERVICE: forecast,
  VELMORA_PLACE_SERVICE: places,
}: Record<string, string | undefined>): DeviceRecord['weatherServices'] {
  return { ...(forecast && { forecast }), ...(places && { places }) };
}
