import type { VLPGoogleDriveAuth } from '../../native/googleDriveAuth';
import type { ProviderSyncConnectionState } from '../../state/providerSync/ProviderSyncState';
import {
  authorizationError,
  type GoogleDriveAccount,
  googleDriveAuthorizationErrorCode,
} from './GoogleDriveAccount';

const CONNECTION_STATES: Record<string, ProviderSyncConnectionState> = {
  E_GOOGLE_AUTH_REQUIRED: 'disconnected',
  E_GOOGLE_SCOPE_DENIED: 'disconnected',
  E_GOOGLE_AUTH_CANCELLED: 'disconnected',
  E_GOOGLE_PLAY_SERVICES: 'unavailable',
  E_GOOGLE_AUTH_UNAVAILABLE: 'unavailable',
};

/** The device itself knows the account and keeps its tokens. */
export function createGoogleDriveMobileAccount(auth: VLPGoogleDriveAuth | null): GoogleDriveAccount {
  const unavailable = 'Google Drive authorization unavailable';

  async function authorizeGoogleDriveMobile(interactive: boolean): Promise<string> {
    if (!auth) throw authorizationError(unavailable, 'E_GOOGLE_AUTH_UNAVAILABLE');
    const token: unknown = await auth.authorize(interactive);
    if (typeof token !== 'string' || token.trim() === '') {
      throw authorizationError('Google Drive is not connected', 'E_GOOGLE_AUTH_REQUIRED');
    }
    return token;
  }

  async function clearGoogleDriveMobileAccessToken(token: string): Promise<void> {
    await auth?.clearToken(token);
  }

  async function disconnectGoogleDriveMobile(): Promise<void> {
    if (!auth) throw new Error(unavailable);
    await auth.disconnect();
  }

  return {
    getAccessToken: () => authorizeGoogleDriveMobile(false),
    clearAccessToken: clearGoogleDriveMobileAccessToken,
    async getConnectionState() {
      try {
        await authorizeGoogleDriveMobile(false);
        return 'connected';
      } catch (error) {
        return CONNECTION_STATES[googleDriveAuthorizationErrorCode(error)] ?? 'temporarilyUnavailable';
      }
    },
    ...(auth && {
      async authorize() {
        await authorizeGoogleDriveMobile(true);
      },
    }),
    disconnect: disconnectGoogleDriveMobile,
  };
}
