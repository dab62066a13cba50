import type { VLPGoogleDrivePairingCrypto } from '../../../native/googleDrivePairingCrypto';
import { authorizationError } from '../GoogleDriveAccount';

type Device = Partial<VLPGoogleDrivePairingCrypto> | null;

export function isGoogleDrivePairingCryptoAvailable(device: Device): device is VLPGoogleDrivePairingCrypto {
  return Boolean(device?.createKeyPair && device.seal && device.open);
}

async function orFail<T>(result: Promise<T>): Promise<T> {
  try {
    return await result;
  } catch {
    throw authorizationError('Google Drive pairing cryptography failed', 'E_GOOGLE_PAIRING_CRYPTO_FAILED');
  }
}

/** The device's own, but no failure tells what was wrong with a message. */
export function guardPairingCrypto(device: VLPGoogleDrivePairingCrypto): VLPGoogleDrivePairingCrypto {
  return {
    createKeyPair: () => orFail(device.createKeyPair()),
    seal: (...message) => orFail(device.seal(...message)),
    open: (...message) => orFail(device.open(...message)),
  };
}
