import type { GoogleDrivePairing, GoogleDrivePairingVault } from '../ProviderSyncRuntime';
import { PairingError, pairingFailed } from './PairingError';
import { fileName, isRequestFile, type PairingFiles, unique } from './PairingFiles';
import { type PairingParts, validateTime } from './PairingParts';
import {
  approvalContext,
  commitmentText,
  type GoogleDrivePairingRequest,
  isRemoteIdentity,
  parseApproval,
  parseRequest,
  parseVault,
} from './pairingMessages';

const ATTEMPT_WINDOW_MS = 60_000;
const MOST_WRONG_CODES = 5;

/** Has the key of the backup, and hands it to the device whose code is typed here. */
export class ApprovingDevice implements Pick<GoogleDrivePairing, 'approve'> {
  readonly #parts: PairingParts;
  #wrongCodes = 0;
  #windowEndsAt = 0;

  constructor(parts: PairingParts) {
    this.#parts = parts;
  }

  async approve(
    typedCode: string,
    givenVault: GoogleDrivePairingVault,
    expectedRemoteIdentity: string,
    signal?: AbortSignal,
  ) {
    const code = typedCode.replace(/[\s-]/g, '');
    if (!/^[0-9]{8}$/.test(code) || !isRemoteIdentity(expectedRemoteIdentity)) throw pairingFailed();
    const vault = parseVault(givenVault);
    this.#countAttempts();
    const files = this.#parts.files.until(signal);
    await this.#parts.sessions.retryCleanup(files);

    const [request, another] = await this.#findRequests(code, files);
    if (!request || another) {
      this.#wrongCodes += 1;
      throw pairingFailed();
    }
    validateTime(request, this.#parts.now());
    if (request.expectedRemoteIdentity !== expectedRemoteIdentity) throw new PairingError('differentBackup');
    await this.#leaveApproval(request, vault, files);
    this.#wrongCodes = 0;
    const { sessionId, expiresAt } = request;
    return { status: 'approved', sessionId, expiresAt } as const;
  }

  #countAttempts(): void {
    const now = this.#parts.now();
    if (now >= this.#windowEndsAt) {
      this.#wrongCodes = 0;
      this.#windowEndsAt = now + ATTEMPT_WINDOW_MS;
    }
    if (this.#wrongCodes >= MOST_WRONG_CODES) throw new PairingError('tooManyAttempts');
  }

  /** Those among all recent requests that the code belongs to. */
  async #findRequests(code: string, files: PairingFiles): Promise<GoogleDrivePairingRequest[]> {
    const { crypto } = this.#parts;
    const listed = await files.list();
    const found: GoogleDrivePairingRequest[] = [];
    for (const file of listed.filter(isRequestFile)) {
      unique(listed, file.name);
      const request = parseRequest(await files.readFile(file));
      if (fileName(request.sessionId, 'request') !== file.name) throw pairingFailed();
      const digest = await crypto.digest(commitmentText(request, code));
      if (equalDigest(digest, request.commitment)) found.push(request);
    }
    return found;
  }

  async #leaveApproval(
    request: GoogleDrivePairingRequest,
    vault: GoogleDrivePairingVault,
    files: PairingFiles,
  ): Promise<void> {
    const { crypto, now } = this.#parts;
    const { sessionId, expiresAt, publicKey } = request;
    const context = approvalContext(request);
    const requestHash = await crypto.digest(context);
    const earlierFile = unique(await files.list(sessionId), fileName(sessionId, 'approval'));
    if (earlierFile) {
      const earlier = parseApproval(await files.readFile(earlierFile));
      const isSame =
        earlier.sessionId === sessionId &&
        earlier.expiresAt === expiresAt &&
        earlier.requestHash === requestHash;
      if (!isSame) throw pairingFailed();
      return;
    }
    const {
      publicKey: senderKey,
      nonce,
      ciphertext,
    } = await crypto.seal(publicKey, context, JSON.stringify(vault));
    validateTime(request, now());
    await files.createFile('approval', {
      version: 1,
      sessionId,
      expiresAt,
      requestHash,
      sealed: { publicKey: senderKey, nonce, ciphertext },
    });
  }
}

/** Takes as long for a near miss as for any other. */
function equalDigest(one: string, other: string): boolean {
  let difference = one.length ^ other.length;
  for (let index = 0; index < one.length; index += 1) {
    difference |= one.charCodeAt(index) ^ other.charCodeAt(index);
  }
  return difference === 0;
}
