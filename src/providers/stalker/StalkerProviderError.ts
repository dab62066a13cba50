/** "auth" refuses the device, "refused" no more than one request of a device that the portal knows. */
export type StalkerErrorCode =
  'cancelled' | 'timeout' | 'limit' | 'network' | 'auth' | 'refused' | 'http' | 'invalid-response';

const LONGEST_MESSAGE = 180;

/** Every failure of a portal request. Callers go by the code; the message may be shown. */
export class StalkerProviderError extends Error {
  override readonly name = 'StalkerProviderError';

  constructor(
    readonly code: StalkerErrorCode,
    message: string,
    /** The HTTP status, when a reply is to blame. */
    readonly status?: number,
  ) {
    super(message.split(/[\r\n]/, 1)[0]!.slice(0, LONGEST_MESSAGE));
  }
}

export function isStalkerAuthError(error: unknown): error is StalkerProviderError {
  return error instanceof StalkerProviderError && error.code === 'auth';
}

export function isStalkerRefusal(error: unknown): error is StalkerProviderError {
  return error instanceof StalkerProviderError && error.code === 'refused';
}

export const invalidResponse = (message: string) => new StalkerProviderError('invalid-response', message);
