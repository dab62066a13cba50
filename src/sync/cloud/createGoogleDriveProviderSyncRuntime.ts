import type { HttpClient } from '../../native/httpClient';
import { createGoogleDriveCloudAdapter, findBackup } from './createGoogleDriveCloudAdapter';
import { logDriveSuccess } from './driveLog';
import type { GoogleDriveAccount } from './GoogleDriveAccount';
import { type DriveRequest, GoogleDriveFiles } from './GoogleDriveFiles';
import type { GoogleDrivePairing, ProviderSyncRuntime } from './ProviderSyncRuntime';

export interface GoogleDriveParts {
  httpClient: Pick<HttpClient, 'request'>;
  /** Origin of the files. */
  drive: string;
  account: GoogleDriveAccount;
  /** Missing where this device cannot pair. */
  createPairing?: (request: DriveRequest) => GoogleDrivePairing;
}

export function createGoogleDriveProviderSyncRuntime({
  httpClient,
  drive,
  account,
  createPairing,
}: GoogleDriveParts): ProviderSyncRuntime {
  async function driveRequest(token: string, ...[path, options]: Parameters<DriveRequest>) {
    const reply = await httpClient.request(drive + path, {
      ...options,
      headers: { ...options?.headers, Authorization: `Bearer ${token}` },
    });
    // What asked fails all the same; the next operation gets a fresh token.
    if (reply.status === 401) await account.clearAccessToken?.(token).catch(() => {});
    return reply;
  }

  async function openFiles(): Promise<GoogleDriveFiles> {
    const token = await account.getAccessToken();
    return new GoogleDriveFiles((path, options) => driveRequest(token, path, options));
  }

  return {
    displayName: 'Google Drive',
    adapter: createGoogleDriveCloudAdapter(openFiles),
    getConnectionState: account.getConnectionState,
    async deleteBackup() {
      const files = await openFiles();
      const { current, legacy } = await findBackup(files);
      if (current) await files.deleteFile(current);
      if (legacy) await files.deleteFile(legacy);
      logDriveSuccess('delete');
    },
    async disconnect() {
      await account.disconnect();
      logDriveSuccess('disconnect');
    },
    ...(account.authorize && { authorize: account.authorize }),
    ...(createPairing && {
      pairing: createPairing(async (path, options) =>
        driveRequest(await account.getAccessToken(), path, options),
      ),
    }),
  };
}
