import { logger } from '../../core/logging/logger';
import { delay } from '../../core/timing/delay';
import type { DeviceFacts } from '../../native/deviceFacts';

/** The surface has to let go of its stream before the players behind it are released. */
const NATIVE_TEARDOWN_TICK_MS = 120;

/** "owned": what this surface does not own plays on. */
export type NativeStopScope = 'all' | 'owned';

interface NativeStopTeardown {
  platformOS: DeviceFacts['platformOS'];
  scope: NativeStopScope;
  /** False once the player shows something else, which the teardown would end too. */
  isCurrent(): boolean;
  teardownVLPlayerKit(): Promise<unknown>;
  /** Of the transport-stream player that Apple phones have. */
  stopAllNativePlayers?(): Promise<unknown>;
  stopNativePlaybackSession?(session: null): Promise<unknown>;
}

async function attempt(name: string, step: () => Promise<unknown>): Promise<void> {
  try {
    await step();
  } catch (error) {
    logger.warn(`[VideoPlayer] ${name} failed`, error);
  }
}

/** On Apple devices players outlive their surface: once it has stopped, they are released too. */
export async function runVideoPlayerNativeStopTeardown(teardown: NativeStopTeardown): Promise<void> {
  const { isCurrent, stopAllNativePlayers, stopNativePlaybackSession } = teardown;
  if (teardown.platformOS === 'android' || teardown.scope === 'owned') return;
  await delay(NATIVE_TEARDOWN_TICK_MS);
  if (!isCurrent()) return;
  await attempt('teardownVLPlayerKit', teardown.teardownVLPlayerKit);
  if (!isCurrent()) return;
  if (stopAllNativePlayers) await attempt('stopAllNativePlayers', stopAllNativePlayers);
  else if (stopNativePlaybackSession)
    await attempt('stopNativePlaybackSession', () => stopNativePlaybackSession(null));
}
