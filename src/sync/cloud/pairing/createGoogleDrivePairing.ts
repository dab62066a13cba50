import { providerSyncBytesToHex } from '../../local/providerSyncBytesToHex';
import type { DriveRequest } from '../GoogleDriveFiles';
import type { GoogleDrivePairing } from '../ProviderSyncRuntime';
import type { StoredText } from '../StoredText';
import { ApprovingDevice } from './ApprovingDevice';
import { pairingFailed } from './PairingError';
import { PairingFiles } from './PairingFiles';
import type { PairingCrypto } from './PairingParts';
import { PairingSessions } from './PairingSessions';
import { RequestingDevice } from './RequestingDevice';

export interface GoogleDrivePairingDevice {
  crypto: PairingCrypto;
  store: StoredText;
  now(): number;
}

/** Both sides of a pairing: each device may ask for the key today and give it to another one tomorrow. */
export function createGoogleDrivePairing(
  request: DriveRequest,
  { crypto, store, now }: GoogleDrivePairingDevice,
): GoogleDrivePairing {
  const randomHex = async (byteCount: number) => providerSyncBytesToHex(await crypto.randomBytes(byteCount));
  const files = new PairingFiles({ request, randomHex, now });
  const parts = { files, sessions: new PairingSessions(store), crypto, now };
  const requesting = new RequestingDevice(parts);
  const approving = new ApprovingDevice(parts);
  let isBusy = false;

  async function alone<T>(step: () => Promise<T>): Promise<T> {
    if (isBusy) throw pairingFailed();
    isBusy = true;
    try {
      return await step();
    } finally {
      isBusy = false;
    }
  }

  return {
    begin: (...request) => alone(() => requesting.begin(...request)),
    approve: (...approval) => alone(() => approving.approve(...approval)),
    complete: (...question) => alone(() => requesting.complete(...question)),
    // Whatever runs notices it.
    cancel: (...session) => requesting.cancel(...session),
    cleanup: (...session) => alone(() => requesting.cleanup(...session)),
  };
}
