import { createPairingCrypto } from '../../host/cloud/createPairingCrypto';
import type { VLPGoogleDriveAuth } from '../../src/native/googleDriveAuth';
import { httpClient } from '../../src/native/httpClient';
import { createGoogleDriveMobileAccount } from '../../src/sync/cloud/createGoogleDriveMobileAccount';
import { createGoogleDriveProviderSyncRuntime } from '../../src/sync/cloud/createGoogleDriveProviderSyncRuntime';
import type { GoogleDrivePairing, ProviderSyncRuntime } from '../../src/sync/cloud/ProviderSyncRuntime';
import type { CloudServer } from './startCloudServer';

export interface CloudDevice extends ProviderSyncRuntime {
  pairing: GoogleDrivePairing;
  /** What the device has in its secure store of a pairing. */
  pairingRecord: string | null;
  /** Of the file that it makes for the backup. */
  ownBackupId: string | null;
}

/** What a device that is signed in at the stand-in cloud hands to provider sync. Its requests are real ones. */
export function connectDevice({ origin, signIn }: CloudServer, now: () => number = Date.now): CloudDevice {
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
  const textIn = (name: 'pairingRecord' | 'ownBackupId') => ({
    read: async () => device[name],
    async write(text: string) {
      device[name] = text;
    },
    async delete() {
      device[name] = null;
    },
  });
  const runtime = createGoogleDriveProviderSyncRuntime({
    httpClient,
    drive: origin,
    account: createGoogleDriveMobileAccount(auth),
    ownBackupId: textIn('ownBackupId'),
    pairing: { crypto: createPairingCrypto(), store: textIn('pairingRecord'), now },
  });
  const device: CloudDevice = {
    ...runtime,
    pairing: runtime.pairing!,
    pairingRecord: null,
    ownBackupId: null,
  };
  return device;
}
