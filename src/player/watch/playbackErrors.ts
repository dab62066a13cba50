import type { TranslationKey } from '../../core/i18n/resources';
import { sanitizeError } from '../../core/logging/redaction';
import {
  describeFailure,
  isDenial,
  isFinalFailure,
  type MediaFailure,
  REASONS,
  readFailure,
  reasonOf,
} from '../../native/media/mediaFailures';

/** Why something does not play, or the words of a player that says no more. */
export type PlaybackError = MediaFailure | string;

export const failureOf = (error: PlaybackError | null | undefined): MediaFailure =>
  typeof error === 'object' && error ? error : readFailure(error?.trim() ?? '');

/** Asking again would not help, and some providers lock who asks too often. */
export const isAuthorizationPlaybackError = (error: PlaybackError | null | undefined): boolean =>
  isDenial(failureOf(error));

/** Nor would it after a long wait for nothing, where the key is missing, or where a notice comes again. */
export const isFinalPlaybackError = (error: PlaybackError): boolean => isFinalFailure(failureOf(error));

/** The server knows what was asked for, and has nothing there. */
export const isAbsenceError = (error: PlaybackError): boolean => failureOf(error).status === 404;

/**
 * The provider has the stream elsewhere now, perhaps on another server. One that does not answer in the middle of a stream
 * is only away for a moment.
 */
export function isLostAddressError(error: PlaybackError, hasPlayed: boolean): boolean {
  const failure = failureOf(error);
  const { status = 0 } = failure;
  const isRefused = status >= 400 && status < 500;
  return isRefused || (!hasPlayed && (status >= 500 || reasonOf(failure).isSilence === true));
}

/** An address that has played is refused, or has nothing any more. A server that is only away has said nothing of it. */
export const isDeadAddressError = (error: PlaybackError): boolean =>
  isLostAddressError(error, true) || failureOf(error).code === 'noMedia';

/** One short sentence about a failure. */
export function normalizePlaybackErrorMessage(
  raw: PlaybackError | null | undefined,
  t: (key: TranslationKey, values?: Record<string, string>) => string,
): string {
  const failure = failureOf(raw);
  const detail = sanitizeError(describeFailure(failure)) as string;
  if (!detail) return t('player.playbackUnavailable');
  return failure.code === 'unknown' ? detail : t(REASONS[failure.code].text, { detail });
}
