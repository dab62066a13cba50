import { nativeModule } from './nativeModules';

/** Constant for the life of the process. */
export interface DeviceFacts {
  platformOS: 'android' | 'ios' | 'tvos';
  isTV: boolean;
  isAndroidTV: boolean;
  isAppleTV: boolean;
  isIOSAppOnMac: boolean;
  isEmulator: boolean;
  androidSdkVersion: number | null;
  /** What the runtime platform flags are derived from. */
  raw: {
    platformIsTV?: boolean;
    platformIsTVOS?: boolean;
    interfaceIdiom?: string;
    systemName?: string;
    uiMode?: string;
    width?: number;
    height?: number;
  };
  app: { version?: string; androidVersionCode?: string; iosBuildNumber?: string; runtimeVersion?: string };
  /** Origins that take the place of the weather and place services' own. */
  weatherServices?: { forecast?: string; places?: string };
  /** Origin that stands in for the cloud of provider sync. */
  cloudService?: string;
  /** Origin of the server that has newer versions of the app. */
  updateServer?: string;
  viewConstants(viewName: string): Record<string, unknown> | undefined;
  /** An IANA name. */
  timeZone(): string | undefined;
  /** Most preferred first. */
  locales(): { languageCode?: string; languageTag?: string }[];
}

export const deviceFacts = nativeModule('deviceFacts');
