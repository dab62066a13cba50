import type { DeviceFacts } from '../src/native/deviceFacts';

/** An Android TV set with what a test wants to differ. */
export function androidTv(overrides: Partial<DeviceFacts> = {}): DeviceFacts {
  return {
    platformOS: 'android',
    isTV: true,
    isAndroidTV: true,
    isAppleTV: false,
    isIOSAppOnMac: false,
    isEmulator: false,
    androidSdkVersion: 34,
    raw: { platformIsTV: true, uiMode: 'tv', width: 1920, height: 1080 },
    app: { version: '1.0.0' },
    viewConstants: () => undefined,
    timeZone: () => 'Europe/Berlin',
    locales: () => [{ languageCode: 'en', languageTag: 'en-US' }],
    ...overrides,
  };
}
