/*
 * Decides from a playback error whether an Android stream leaves the native player for the player
 * kit, and which notice goes with the move. Both answers rest on the code that `failureOf` gives
 * the error. Nothing is remembered here: the caller counts the errors and passes the number in.
 */
import type { TranslationKey } from '../../core/i18n/resources';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';
import { isAbsence, reasonOf } from '../../native/media/mediaFailures';
import { failureOf, type PlaybackError } from '../watch/playbackErrors';

export const isUnsupportedAndroidNativeAudioError = (error?: PlaybackError | null): boolean =>
  failureOf(error).code === 'cannotDecodeSound';

/**
 * Sound failures are taken out, so no error counts as both kinds.
 */
export const isUnsupportedAndroidNativeVideoError = (error?: PlaybackError | null): boolean =>
  reasonOf(failureOf(error)).needsOtherPlayer === true && !isUnsupportedAndroidNativeAudioError(error);

/** Why the player kit has taken over, as people are told. */
export function getAndroidNativeFallbackNoticeKey(error?: PlaybackError | null): TranslationKey {
  if (isUnsupportedAndroidNativeAudioError(error)) return 'player.nativeUnsupportedAudioFallback';
  const isPicture = failureOf(error).code === 'cannotDecodePicture';
  return isPicture ? 'player.nativeUnsupportedVideoFallback' : 'player.nativePlaybackFallback';
}

export function shouldFallbackAndroidNativePlaybackToVlPlayerKit(input: {
  platformOS: string;
  effectivePlayer: PlayerType;
  vlplayerAvailable: boolean;
  message?: PlaybackError | null;
  /** Errors of the stream without progress in between, this one included. */
  nativeErrorCount: number;
}): boolean {
  if (input.platformOS !== 'android' || input.effectivePlayer !== 'native') return false;
  // A format that cannot be decoded moves at once. Other errors need a count of 2, and an absence
  // such as HTTP 404 stays however often it comes.
  return (
    input.vlplayerAvailable &&
    (isUnsupportedAndroidNativeAudioError(input.message) ||
      isUnsupportedAndroidNativeVideoError(input.message) ||
      (input.nativeErrorCount >= 2 && !isAbsence(failureOf(input.message))))
  );
}
