import { parseRetryAfterMs } from '../core/http/retryAfter';
import type { HttpReply } from '../native/httpClient';

export const RATE_LIMITED_STATUS = 429;

/** A guide server answered with a status that is no success. */
export class EpgHttpError extends Error {
  override readonly name = 'EpgHttpError';

  constructor(
    message: string,
    readonly status: number,
    /** The wait that the server asked for. */
    readonly retryAfterMs?: number,
  ) {
    super(message);
  }

  /** The reply's body is given up. */
  static of(reply: HttpReply, message: string): EpgHttpError {
    reply.body?.cancel().catch(() => {});
    const retryAfterMs = parseRetryAfterMs(reply.headers.get('Retry-After')) ?? undefined;
    return new EpgHttpError(message, reply.status, retryAfterMs);
  }
}

/** The status behind a failure of any kind: portals have an error class of their own. */
export function errorStatus(error: unknown): number | undefined {
  return error instanceof Error && 'status' in error ? Number(error.status) : undefined;
}

/** The wait that the server behind a failure asked for. */
export function errorRetryAfterMs(error: unknown): number | undefined {
  return error instanceof EpgHttpError ? error.retryAfterMs : undefined;
}
