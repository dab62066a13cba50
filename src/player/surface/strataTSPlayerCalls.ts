import { isTV as deviceIsTV } from '../../core/device/runtimePlatform';
import { logger } from '../../core/logging/logger';
import type { Off } from '../../native/off';
import { strataTSPlayer, strataTSPlayerView } from '../../native/strataTSPlayer';

/** An iPhone's own player can show what the player kit has failed on. */
export const isAppleNativeSurfaceAvailable = (platformOS = 'android', isTV = deviceIsTV): boolean =>
  platformOS === 'ios' && !isTV && strataTSPlayerView !== null;

/** False also when nothing could be stopped. */
export async function stopAllStrataTSNativePlaybackAsync(): Promise<boolean> {
  const { stopAllNativePlayers, stopNativePlaybackSession } = strataTSPlayer ?? {};
  try {
    return (
      (await (stopAllNativePlayers ? stopAllNativePlayers() : stopNativePlaybackSession?.(null))) ?? false
    );
  } catch (error) {
    const name = stopAllNativePlayers ? 'stopAllNativePlayers' : 'stopNativePlaybackSession';
    logger.warn(`[StrataTSPlayerView] ${name} failed`, error);
    return false;
  }
}

/** The same without waiting: whether there is anything to ask. */
export function stopAllStrataTSNativePlayback(): boolean {
  void stopAllStrataTSNativePlaybackAsync();
  return !!(strataTSPlayer?.stopAllNativePlayers ?? strataTSPlayer?.stopNativePlaybackSession);
}

/** The player ends with its surface, turns no screen and has nothing to draw again. */
export const addNativePlayerFinishListener =
  (_listener: () => void): Off =>
  () => {};
export const requestIOSPlayerOrientation = async (_orientation: string): Promise<boolean> => false;
export const refreshIOSPlaybackSurfaces = async (): Promise<boolean> => false;
