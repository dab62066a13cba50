/**
 * Defines an error for M3U responses whose code picks the message from this table and stays
 * readable on it.
 */
const MESSAGES = {
  'response-too-large': 'M3U response exceeds the byte limit',
  'line-too-large': 'M3U line exceeds the character limit',
  'body-unavailable': 'M3U response body is not streamable',
} as const;

export class M3UResponseStreamError extends Error {
  override readonly name = 'M3UResponseStreamError';

  constructor(readonly code: keyof typeof MESSAGES) {
    super(MESSAGES[code]);
  }
}
