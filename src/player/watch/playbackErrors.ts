import type { TranslationKey } from '../../core/i18n/resources';
import { sanitizeError } from '../../core/logging/redaction';

const REFUSALS = ['unauthorized', 'forbidden', 'nicht berechtigt', 'not authorized', '401', '403'];

/** Asking again would not help, and some providers lock who asks too often. */
export function isAuthorizationPlaybackError(message: string | null | undefined): boolean {
  const text = (message ?? '').toLowerCase();
  return REFUSALS.some((refusal) => text.includes(refusal));
}

/** The server knows what was asked for, and has nothing there. */
export const isAbsenceError = (message: string): boolean => message === 'HTTP 404';

/** Nor would it after a long wait for nothing, where the key is missing, or where a notice comes again. */
export const isFinalPlaybackError = (message: string): boolean =>
  isAuthorizationPlaybackError(message) ||
  /does not answer in time|is encrypted|sends a notice/.test(message);

/**
 * The provider has the stream elsewhere now, perhaps on another server. One that does not answer in the middle of a stream
 * is only away for a moment.
 */
export function isLostAddressError(message: string, hasPlayed: boolean): boolean {
  const isRefused = isAuthorizationPlaybackError(message) || /^HTTP 4\d\d$/.test(message);
  return isRefused || (!hasPlayed && /^HTTP 5\d\d$|does not answer/.test(message));
}

/** An address that has played is refused, or has nothing any more. A server that is only away has said nothing of it. */
export const isDeadAddressError = (message: string): boolean =>
  isLostAddressError(message, true) || /no audio or video/i.test(message);

/** What people read for the words of the players, which keep their own for whoever looks into it. */
const SENTENCES: readonly [words: RegExp, key: TranslationKey][] = [
  [/^provider-playback-resolution-failed$/, 'player.playbackUnavailable'],
  [/^HTTP \d{3}$/, 'player.failure.refused'],
  [/no audio or video/i, 'player.failure.nothingToPlay'],
  [/is encrypted/, 'player.failure.encrypted'],
  [/sends a notice/, 'player.failure.notice'],
  [/broken off/, 'player.failure.brokenOff'],
  [/does not answer/, 'player.failure.noAnswer'],
  [/MediaCodec|Decoder init failed|NativeUnsupportedVideo/, 'player.failure.cannotDecode'],
  // A portal gave no address to play.
  [/^provider authentication failed/, 'accountRefused'],
  [/^provider (network|gave no answer|.*timed out)/, 'player.failure.noAnswer'],
  [/^provider |playback (command|URL)$/, 'player.playbackUnavailable'],
];

/** One short sentence about a failure. */
export function normalizePlaybackErrorMessage(
  raw: string | null | undefined,
  t: (key: TranslationKey, values?: Record<string, string>) => string,
): string {
  const redacted = sanitizeError(raw);
  const message = typeof redacted === 'string' ? redacted.trim() : '';
  if (!message) return t('player.playbackUnavailable');
  const key = SENTENCES.find(([words]) => words.test(message))?.[1];
  return key ? t(key, { detail: message }) : message;
}
