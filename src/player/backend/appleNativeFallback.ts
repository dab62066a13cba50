import type { PlayerType } from '../../core/playerBackend/playerBackendTable';

/** The player kit has opened the stream, and found nothing in it that it could play. */
export const isNoAudioOrVideoDataError = (message?: string | null): boolean =>
  /no audio or video/i.test(message ?? '');

export const shouldFallbackVlPlayerNoDataToNative = (input: {
  platformOS: string;
  effectivePlayer: PlayerType;
  nativeAvailable: boolean;
  message?: string | null;
}): boolean =>
  input.platformOS === 'ios' &&
  input.effectivePlayer === 'vlplayer' &&
  input.nativeAvailable &&
  isNoAudioOrVideoDataError(input.message);
