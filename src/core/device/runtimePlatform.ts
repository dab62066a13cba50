import { deviceFacts } from '../../native/deviceFacts';
import { logger } from '../logging/logger';

/** What the toolkit and the system say about the device; each may be unknown. */
export interface RuntimePlatformInput {
  platformOS?: string;
  rawPlatformIsTV?: boolean;
  rawPlatformIsTVOS?: boolean;
  interfaceIdiom?: string;
  systemName?: string;
  uiMode?: string;
  width?: number;
  height?: number;
}

export function deriveRuntimePlatform(input: RuntimePlatformInput) {
  const isAppleTV =
    input.platformOS === 'tvos' ||
    input.rawPlatformIsTVOS === true ||
    input.interfaceIdiom === 'tv' ||
    input.systemName === 'tvOS';
  const isAndroidTV =
    input.platformOS === 'android' && (input.rawPlatformIsTV === true || input.uiMode === 'tv');
  const isTV = isAppleTV || isAndroidTV || input.rawPlatformIsTV === true;
  return { isTV, isMobile: !isTV, isAppleTV, isAndroidTV };
}

const { raw } = deviceFacts;

/** Fixed before the first screen is built: styles are computed from it once. */
export const runtimePlatform = {
  ...deriveRuntimePlatform({
    platformOS: deviceFacts.platformOS,
    rawPlatformIsTV: raw.platformIsTV ?? deviceFacts.isTV,
    rawPlatformIsTVOS: raw.platformIsTVOS,
    interfaceIdiom: raw.interfaceIdiom,
    systemName: raw.systemName,
    uiMode: raw.uiMode,
  }),
  platformOS: deviceFacts.platformOS as string,
  width: raw.width ?? 0,
  height: raw.height ?? 0,
};

export const { isTV, isMobile, isAndroidTV, isAppleTV, platformOS } = runtimePlatform;
export const isAndroid = platformOS === 'android';
export const isIOS = platformOS === 'ios';
export const { isIOSAppOnMac } = deviceFacts;

/** Whether a screen shows its TV form; "tv" names the form of the device. */
export function resolveSurfaceIsTV(surface?: 'tv' | 'mobile'): boolean {
  return surface === 'mobile' ? false : isTV;
}

export function logSurfaceSelection(screenName: string, surfaceName: 'tv' | 'mobile'): void {
  logger.debug('[Surface]', screenName, surfaceName);
}
