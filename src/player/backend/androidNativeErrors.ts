import type { TranslationKey } from '../../core/i18n/resources';
import type { PlayerType } from '../../core/playerBackend/playerBackendTable';

// A player says what is wrong in its own words; these are the ones that another player can help with.
const hasAny = (message: string | null | undefined, ...fragments: string[]) => {
  const text = (message ?? '').toLowerCase();
  return fragments.some((fragment) => text.includes(fragment));
};

export const isUnsupportedAndroidNativeAudioError = (message?: string | null) =>
  hasAny(message, 'mediacodecaudiorenderer');

export const isUnsupportedAndroidNativeVideoError = (message?: string | null) =>
  hasAny(
    message,
    'nativeunsupportedvideo:',
    'mediacodecvideorenderer',
    'format_supported=no_unsupported_type',
    'decoder init failed',
  );

/** The channel is gone, or the account does not have it: another player would only ask the server once more. */
const isAbsent = (message?: string | null) => /^HTTP (404|405|406|410)$|sends a notice/.test(message ?? '');

/** Why the player kit has taken over, as people are told. */
export function getAndroidNativeFallbackNoticeKey(message?: string | null): TranslationKey {
  if (isUnsupportedAndroidNativeAudioError(message)) return 'player.nativeUnsupportedAudioFallback';
  const namesVideo =
    hasAny(message, 'mediacodecvideorenderer') || /^nativeunsupportedvideo:/i.test(message ?? '');
  return namesVideo ? 'player.nativeUnsupportedVideoFallback' : 'player.nativePlaybackFallback';
}

export function shouldFallbackAndroidNativePlaybackToVlPlayerKit(input: {
  platformOS: string;
  effectivePlayer: PlayerType;
  vlplayerAvailable: boolean;
  message?: string | null;
  /** Errors of the stream without progress in between, this one included. */
  nativeErrorCount: number;
}): boolean {
  if (input.platformOS !== 'android' || input.effectivePlayer !== 'native') return false;
  return (
    input.vlplayerAvailable &&
    (isUnsupportedAndroidNativeAudioError(input.message) ||
      isUnsupportedAndroidNativeVideoError(input.message) ||
      (input.nativeErrorCount >= 2 && !isAbsent(input.message)))
  );
}
