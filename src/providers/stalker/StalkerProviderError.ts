import type { MediaFailure, MediaFailureCode } from '../../native/media/mediaFailures';

/**
 * "auth" refuses the device, "refused" no more than one request of a device that the portal knows. "silent" is an empty reply,
 * "busy" a portal that another device with the same MAC address uses, and "credentials" a profile without any.
 */
export type StalkerErrorCode =
  | 'cancelled'
  | 'timeout'
  | 'limit'
  | 'network'
  | 'auth'
  | 'refused'
  | 'silent'
  | 'busy'
  | 'http'
  | 'invalid-response'
  | 'credentials';

/** What people read of a stream that gets no address; after all others, that it is unavailable. */
const FAILURES: Partial<Record<StalkerErrorCode, MediaFailureCode>> = {
  auth: 'accountRefused',
  credentials: 'noCredentials',
  network: 'unreachable',
  silent: 'unreachable',
  timeout: 'unreachable',
};

const LONGEST_MESSAGE = 180;

interface ErrorFacts {
  /** The HTTP status, when a reply is to blame. */
  status?: number;
  /** What the portal itself tells people. */
  cause?: string;
}

/** Every failure of a portal request. Callers go by the code; the message may be shown. */
export class StalkerProviderError extends Error {
  override readonly name = 'StalkerProviderError';
  readonly status?: number;

  constructor(
    readonly code: StalkerErrorCode,
    message: string,
    { status, cause }: ErrorFacts = {},
  ) {
    super(message.split(/[\r\n]/, 1)[0]!.slice(0, LONGEST_MESSAGE), cause ? { cause } : undefined);
    this.status = status;
  }

  /** Why a stream does not play that was to get its address. */
  get failure(): MediaFailure {
    return { code: FAILURES[this.code] ?? 'noAddress' };
  }
}

const hasCode =
  (...codes: StalkerErrorCode[]) =>
  (error: unknown): error is StalkerProviderError =>
    error instanceof StalkerProviderError && codes.includes(error.code);

export const isStalkerAuthError = hasCode('auth');
export const isStalkerSilence = hasCode('silent');
export const isPortalBusy = hasCode('busy');
/** A reply would be as long the next time. */
export const isBeyondLimit = hasCode('limit');
/** Of a request, by a portal that knows the device: to ask again is of no use. */
export const isStalkerRefusal = hasCode('refused', 'silent');

export const invalidResponse = (message: string) => new StalkerProviderError('invalid-response', message);
