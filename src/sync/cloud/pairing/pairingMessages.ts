import type { SealedMessage } from '../../../native/googleDrivePairingCrypto';
import { isRecord, isText } from '../../formats/jsonChecks';
import type { GoogleDrivePairingVault } from '../ProviderSyncRuntime';
import { pairingFailed } from './PairingError';

/** What a device that has no key yet leaves in the cloud. Its text is compared as a whole: order counts. */
export interface GoogleDrivePairingRequest {
  version: 1;
  sessionId: string;
  createdAt: number;
  expiresAt: number;
  /** Names the backup that both devices must see. */
  expectedRemoteIdentity: string;
  publicKey: string;
  /** Whoever knows the code finds the request by it; it does not give the code away at a glance. */
  commitment: string;
}

/** What the device with the key answers. */
export interface GoogleDrivePairingApproval {
  version: 1;
  sessionId: string;
  expiresAt: number;
  requestHash: string;
  sealed: SealedMessage;
}

export const SESSION_LIFETIME_MS = 300_000;
/** The clock of a television is seldom right; one that is behind by its lifetime makes a code that has expired. */
export const CLOCK_ALLOWANCE_MS = SESSION_LIFETIME_MS;

/** All devices must use the same one. */
const PROTOCOL = 'velmora-device-pair-v1';

export const isSessionId = (value: unknown): value is string => isText(value) && /^[0-9a-f]{32}$/.test(value);

export const isRemoteIdentity = (value: unknown): value is string =>
  isText(value) && value.length >= 1 && value.length <= 1_024;

const isDigest = (value: unknown) => isText(value) && /^[0-9a-f]{64}$/.test(value);

function isBase64(value: unknown, shortest: number, longest: number): boolean {
  return (
    isText(value) &&
    value.length >= shortest &&
    value.length <= longest &&
    value.length % 4 === 0 &&
    /^[A-Za-z0-9+/]+={0,2}$/.test(value)
  );
}

const isPublicKey = (value: unknown) => isBase64(value, 40, 1_024);
export const isPrivateKey = (value: unknown): value is string => isBase64(value, 40, 2_048);

export function parseRequest(value: unknown): GoogleDrivePairingRequest {
  const isValid =
    isRecord(value) &&
    value.version === 1 &&
    isSessionId(value.sessionId) &&
    Number.isSafeInteger(value.createdAt) &&
    value.expiresAt === (value.createdAt as number) + SESSION_LIFETIME_MS &&
    isRemoteIdentity(value.expectedRemoteIdentity) &&
    isPublicKey(value.publicKey) &&
    isDigest(value.commitment);
  if (!isValid) throw pairingFailed();
  return value as unknown as GoogleDrivePairingRequest;
}

export function parseApproval(value: unknown): GoogleDrivePairingApproval {
  const isValid =
    isRecord(value) &&
    value.version === 1 &&
    isSessionId(value.sessionId) &&
    Number.isSafeInteger(value.expiresAt) &&
    isDigest(value.requestHash) &&
    isRecord(value.sealed) &&
    isPublicKey(value.sealed.publicKey) &&
    isBase64(value.sealed.nonce, 16, 16) &&
    isBase64(value.sealed.ciphertext, 24, 1_024);
  if (!isValid) throw pairingFailed();
  return value as unknown as GoogleDrivePairingApproval;
}

export function parseVault(value: unknown): GoogleDrivePairingVault {
  const { vaultId, vaultKey } = isRecord(value) ? value : {};
  if (!isText(vaultId) || !/^[\w-]{1,64}$/.test(vaultId)) throw pairingFailed();
  if (!isText(vaultKey) || !/^[0-9a-f]{64}$/i.test(vaultKey)) throw pairingFailed();
  return { vaultId, vaultKey: vaultKey.toLowerCase() };
}

/** All that both devices must agree on before one trusts the other. */
export function contextFor(request: Omit<GoogleDrivePairingRequest, 'commitment'>): string {
  const { sessionId, createdAt, expiresAt, expectedRemoteIdentity, publicKey } = request;
  return JSON.stringify([PROTOCOL, sessionId, createdAt, expiresAt, expectedRemoteIdentity, publicKey]);
}

/** What is digested to bind a code to a request. */
export const commitmentText = (request: Omit<GoogleDrivePairingRequest, 'commitment'>, code: string) =>
  `${contextFor(request)}\n${code}`;

export const approvalContext = (request: GoogleDrivePairingRequest) =>
  JSON.stringify([contextFor(request), request.commitment]);
