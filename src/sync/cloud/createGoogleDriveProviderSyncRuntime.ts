import { untilAborted } from '../../core/timing/stopTogether';
import type { VLPGoogleDrivePairingCrypto } from '../../native/googleDrivePairingCrypto';
import type { HttpClient } from '../../native/httpClient';
import { providerSyncCrypto } from '../../native/providerSyncCrypto';
import { createGoogleDriveCloudAdapter, findBackup } from './createGoogleDriveCloudAdapter';
import { logDriveSuccess } from './driveLog';
import type { GoogleDriveAccount } from './GoogleDriveAccount';
import { type DriveRequest, GoogleDriveFiles } from './GoogleDriveFiles';
import type { ProviderSyncRuntime } from './ProviderSyncRuntime';
import { createGoogleDrivePairing } from './pairing/createGoogleDrivePairing';
import type { PairingStore } from './pairing/PairingSessions';
import { guardPairingCrypto, isGoogleDrivePairingCryptoAvailable } from './pairing/pairingCrypto';

const { digest, randomBytes } = providerSyncCrypto;

export interface GoogleDriveParts {
  httpClient: Pick<HttpClient, 'request'>;
  /** Origin of the files. */
  drive: string;
  account: GoogleDriveAccount;
  pairing: {
    /** Null on a device that cannot pair. */
    crypto: VLPGoogleDrivePairingCrypto | null;
    store: PairingStore;
    now(): number;
  };
}

export function createGoogleDriveProviderSyncRuntime({
  httpClient,
  drive,
  account,
  pairing: { crypto, ...device },
}: GoogleDriveParts): ProviderSyncRuntime {
  const { getAccessToken, clearAccessToken, disconnect, ...signIn } = account;

  async function driveRequest(token: string, ...[path, options]: Parameters<DriveRequest>) {
    const reply = await httpClient.request(drive + path, {
      ...options,
      headers: { ...options?.headers, Authorization: `Bearer ${token}` },
    });
    // What asked fails all the same; the next operation gets a fresh token.
    if (reply.status === 401) await clearAccessToken?.(token).catch(() => {});
    return reply;
  }

  const getToken = (signal?: AbortSignal) =>
    signal ? untilAborted(signal, getAccessToken()) : getAccessToken();

  async function openFiles(signal?: AbortSignal): Promise<GoogleDriveFiles> {
    const token = await getToken(signal);
    return new GoogleDriveFiles((path, options) => driveRequest(token, path, { ...options, signal }));
  }

  return {
    ...signIn,
    displayName: 'Google Drive',
    adapter: createGoogleDriveCloudAdapter(openFiles),
    async deleteBackup(signal) {
      const files = await openFiles(signal);
      const { current, legacy } = await findBackup(files);
      if (current) await files.deleteFile(current);
      if (legacy) await files.deleteFile(legacy);
      logDriveSuccess('delete');
    },
    async disconnect() {
      await disconnect();
      logDriveSuccess('disconnect');
    },
    ...(isGoogleDrivePairingCryptoAvailable(crypto) && {
      pairing: createGoogleDrivePairing(
        async (path, options) => driveRequest(await getToken(options?.signal), path, options),
        { ...device, crypto: { ...guardPairingCrypto(crypto), digest, randomBytes } },
      ),
    }),
  };
}
