/*
 * Gives sign-in failures a code beside their message, so that callers can tell a refusal from
 * other errors without comparing texts.
 */
import type { GoogleDriveAuthErrorCode } from '../../src/native/googleDriveAuth';

export class AuthError extends Error {
  override readonly name = 'AuthError';

  constructor(
    readonly code: GoogleDriveAuthErrorCode,
    message: string,
  ) {
    super(message);
  }
}

export const signInRequired = () =>
  new AuthError('E_GOOGLE_AUTH_REQUIRED', 'Nobody is signed in at the cloud');

export const signInCancelled = () => new AuthError('E_GOOGLE_AUTH_CANCELLED', 'Signing in was cancelled');
