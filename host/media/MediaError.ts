import {
  describeFailure,
  type MediaFailure,
  type MediaFailureCode,
} from '../../src/native/media/mediaFailures';

/** What the provider says, and where it says it, stays out of this: logs and reports repeat it. */
export class MediaError extends Error implements MediaFailure {
  override readonly name = 'MediaError';

  constructor(
    readonly code: MediaFailureCode,
    readonly status?: number,
  ) {
    super(describeFailure({ code, status }));
  }
}
