import type { DeviceFacts } from './deviceFacts';
import { installNativeModules } from './nativeModules';

/** For tests in the browser: call it, then import the modules under test with `await import`. */
export function installStandInDevice({ isTV }: { isTV: boolean }): void {
  const deviceFacts: DeviceFacts = {
    platformOS: 'android',
    isTV,
    isAndroidTV: isTV,
    isAppleTV: false,
    isIOSAppOnMac: false,
    isEmulator: false,
    androidSdkVersion: 34,
    raw: { platformIsTV: isTV, uiMode: isTV ? 'tv' : 'normal' },
    app: { version: '1.0.0' },
    viewConstants: () => undefined,
    timeZone: () => 'UTC',
    locales: () => [{ languageCode: 'en', languageTag: 'en-GB' }],
  };
  installNativeModules({ deviceFacts });
}
