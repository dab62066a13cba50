import { untilAborted } from '../../core/timing/stopTogether';
import type { VLPGoogleDrivePairingCrypto } from '../../native/googleDrivePairingCrypto';
import type { HttpClient } from '../../native/httpClient';
import { providerSyncCrypto } from '../../native/providerSyncCrypto';
import { BackupFiles } from './BackupFiles';
import { createGoogleDriveCloudAdapter } from './createGoogleDriveCloudAdapter';
import { logDriveSuccess } from './driveLog';
import type { GoogleDriveAccount } from './GoogleDriveAccount';
import { type DriveRequest, GoogleDriveFiles } from './GoogleDriveFiles';
import type { ProviderSyncRuntime } from './ProviderSyncRuntime';
import { createGoogleDrivePairing } from './pairing/createGoogleDrivePairing';
import { guardPairingCrypto, isGoogleDrivePairingCryptoAvailable } from './pairing/pairingCrypto';
import type { StoredText } from './StoredText';

const { digest, randomBytes } = providerSyncCrypto;

export interface GoogleDriveParts {
  httpClient: Pick<HttpClient, 'request'>;
  /** Origin of the files. */
  drive: string;
  account: GoogleDriveAccount;
  /** Id of the backup that this device makes. */
  ownBackupId: StoredText;
  pairing: {
    /** Null on a device that cannot pair. */
    crypto: VLPGoogleDrivePairingCrypto | null;
    store: StoredText;
    now(): number;
  };
}

export function createGoogleDriveProviderSyncRuntime({
  httpClient,
  drive,
  account,
  ownBackupId,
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

  const gone = new Set<string>();

  async function openBackup(signal?: AbortSignal) {
    const token = await getToken(signal);
    const request: DriveRequest = (path, options) => driveRequest(token, path, { ...options, signal });
    const files = new GoogleDriveFiles(request, gone);
    return { files, backup: new BackupFiles(files, ownBackupId) };
  }

  return {
    ...signIn,
    displayName: 'Google Drive',
    adapter: createGoogleDriveCloudAdapter(openBackup),
    async deleteBackup(signal) {
      await (await openBackup(signal)).backup.deleteAll();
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
