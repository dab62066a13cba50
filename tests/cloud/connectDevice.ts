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
  const store = {
    read: async () => device.pairingRecord,
    async write(text: string) {
      device.pairingRecord = text;
    },
    async delete() {
      device.pairingRecord = null;
    },
  };
  const runtime = createGoogleDriveProviderSyncRuntime({
    httpClient,
    drive: origin,
    account: createGoogleDriveMobileAccount(auth),
    pairing: { crypto: createPairingCrypto(), store, now },
  });
  const device: CloudDevice = { ...runtime, pairing: runtime.pairing!, pairingRecord: null };
  return device;
}
