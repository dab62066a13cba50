import type { ProviderSyncRuntime } from './ProviderSyncRuntime';

/** The person's account at the cloud, however this device signs in there. */
export interface GoogleDriveAccount
  extends Pick<
    ProviderSyncRuntime,
    'getConnectionState' | 'authorize' | 'beginAuthorization' | 'completeAuthorization' | 'disconnect'
  > {
  /** Asks the person nothing. */
  getAccessToken(): Promise<string>;
  /** Forgets an access token that the cloud refuses, where somebody else holds it. */
  clearAccessToken?(token: string): Promise<void>;
}

/** An error by whose code others tell what is to be done. */
export function authorizationError(message: string, code: string): Error {
  return Object.assign(new Error(message), { code });
}

/** Why signing in failed; empty when the error does not say. */
export function googleDriveAuthorizationErrorCode(error: unknown): string {
  const { code } = (typeof error === 'object' && error !== null ? error : {}) as { code?: unknown };
  return code === undefined ? '' : String(code);
}
