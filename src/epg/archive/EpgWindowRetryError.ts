import type { EpgRecord } from '../../library/epgTypes';

/** A part of the window is still missing: show what is there and ask again at the time. */
export class EpgWindowRetryError extends Error {
  override readonly name = 'EpgWindowRetryError';

  constructor(
    readonly records: EpgRecord,
    /** Milliseconds since the epoch. */
    readonly retryAt: number,
  ) {
    super('EPG window is incomplete');
  }
}
