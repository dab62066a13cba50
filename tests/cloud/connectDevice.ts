import type { VLPGoogleDriveAuth } from '../../src/native/googleDriveAuth';
import { httpClient } from '../../src/native/httpClient';
import { createGoogleDriveMobileAccount } from '../../src/sync/cloud/createGoogleDriveMobileAccount';
import { createGoogleDriveProviderSyncRuntime } from '../../src/sync/cloud/createGoogleDriveProviderSyncRuntime';
import type { ProviderSyncRuntime } from '../../src/sync/cloud/ProviderSyncRuntime';
import type { CloudServer } from './startCloudServer';

/** What a device that is signed in at the stand-in cloud hands to provider sync. Its requests are real ones. */
export function connectDevice({ origin, signIn }: CloudServer): ProviderSyncRuntime {
  let token: string | null = null;
  const auth: VLPGoogleDriveAuth = {
    async authorize() {
      token ??= signIn.newAccessToken();
      return token;
    },
    async clearToken() {
      token = null;
    },
    async disconnect() {},
  };
  return createGoogleDriveProviderSyncRuntime({
    httpClient,
    drive: origin,
    account: createGoogleDriveMobileAccount(auth),
  });
}
