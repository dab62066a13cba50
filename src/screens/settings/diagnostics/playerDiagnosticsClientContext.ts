import { runtimePlatform } from '../../../core/device/runtimePlatform';
import { getRuntimePlatform } from '../../../core/playerBackend/playerBackendSelection';
import type { PlayerRuntimePlatform } from '../../../core/playerBackend/playerBackendTable';
import { deviceFacts } from '../../../native/deviceFacts';
import { screenSize } from '../../../ui/ui';

const TABLET_SIZE = 720;

export interface RuntimeInfo {
  platformOS: string;
  isTV: boolean;
  /** Of the screen; 0 when unknown. */
  width: number;
  height: number;
}

/** The device and the build, as far as they matter to playback. */
export interface PlayerDiagnosticsClientContext {
  appVersion: string;
  buildNumber: string;
  runtimeVersion: string;
  platform: PlayerRuntimePlatform;
  isTV: boolean;
  deviceClass: 'tv' | 'tablet' | 'phone' | 'unknown';
}

export function readRuntimeInfo(): RuntimeInfo {
  const { platformOS, isTV, width, height } = runtimePlatform;
  return { platformOS, isTV, ...(screenSize() ?? { width, height }) };
}

export function getPlayerDiagnosticsClientContext(
  { platformOS, isTV, width, height }: RuntimeInfo = readRuntimeInfo(),
): PlayerDiagnosticsClientContext {
  const { version, androidVersionCode, iosBuildNumber, runtimeVersion } = deviceFacts.app;
  const shortSide = Math.min(width, height);
  const handheld = shortSide >= TABLET_SIZE ? 'tablet' : shortSide > 0 ? 'phone' : 'unknown';
  return {
    appVersion: version ?? 'unknown',
    buildNumber: (platformOS === 'android' ? androidVersionCode : iosBuildNumber) ?? '',
    runtimeVersion: runtimeVersion ?? version ?? '',
    platform: getRuntimePlatform(platformOS, isTV),
    isTV,
    deviceClass: isTV ? 'tv' : handheld,
  };
}
