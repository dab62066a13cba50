import type { MediaFailure, MediaFailureCode } from '../../src/native/mediaRelay';

// What the provider says, and where it says it, stays out of these: logs and reports repeat them.
const MESSAGES: Record<MediaFailureCode, string> = {
  refused: 'The provider refuses the stream',
  unreachable: 'The provider does not answer',
  away: 'The provider does not answer any more',
  late: 'The provider does not answer in time',
  noMedia: 'There is nothing here that plays',
  encrypted: 'The stream is encrypted',
  notice: 'The provider sends a notice in its place',
};

export class MediaError extends Error implements MediaFailure {
  override readonly name = 'MediaError';

  constructor(
    readonly code: MediaFailureCode,
    readonly status?: number,
  ) {
    super(status === undefined ? MESSAGES[code] : `${MESSAGES[code]} (HTTP ${status})`);
  }
}
