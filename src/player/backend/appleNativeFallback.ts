import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { failureOf, type PlaybackError } from '../watch/playbackErrors';

/** The player kit has opened the stream, and found nothing in it that it could play. */
export const isNoAudioOrVideoDataError = (error?: PlaybackError | null): boolean =>
  failureOf(error).code === 'noMedia';

export const shouldFallbackVlPlayerNoDataToNative = (input: {
  platformOS: string;
  effectivePlayer: PlayerType;
  nativeAvailable: boolean;
  message?: PlaybackError | null;
}): boolean =>
  input.platformOS === 'ios' &&
  input.effectivePlayer === 'vlplayer' &&
  input.nativeAvailable &&
  isNoAudioOrVideoDataError(input.message);
