import type { VLPGoogleDrivePairingCrypto } from '../../../native/googleDrivePairingCrypto';
import type { ProviderSyncCrypto } from '../../../native/providerSyncCrypto';
import { PairingError, pairingFailed } from './PairingError';
import type { PairingFiles } from './PairingFiles';
import type { PairingSessions } from './PairingSessions';
import { CLOCK_ALLOWANCE_MS, type GoogleDrivePairingRequest } from './pairingMessages';

export type PairingCrypto = VLPGoogleDrivePairingCrypto & Pick<ProviderSyncCrypto, 'digest' | 'randomBytes'>;

/** What both sides of a pairing work with. */
export interface PairingParts {
  files: PairingFiles;
  sessions: PairingSessions;
  crypto: PairingCrypto;
  now(): number;
}

export function validateTime({ createdAt, expiresAt }: GoogleDrivePairingRequest, now: number): void {
  if (expiresAt <= now) throw new PairingError('pairingExpired');
  if (createdAt > now + CLOCK_ALLOWANCE_MS) throw pairingFailed();
}
