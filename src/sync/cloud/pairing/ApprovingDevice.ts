import { delay } from '../../../core/timing/delay';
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

/** Before each further look for a device that shows a code: what it has left in the cloud may be too new to be found. */
const PAUSES_MS = [250, 500, 1_000, 2_000];

/** Has the key of the backup, and hands it to the device whose code is typed here. */
export class ApprovingDevice implements Pick<GoogleDrivePairing, 'approve'> {
  readonly #parts: PairingParts;
  #wrongCodes = 0;
  #windowEndsAt = 0;
  /** Where the last approval lies, or was to lie: whoever presses again leaves no second one. */
  #approval: { sessionId: string; fileId: string } | undefined;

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

    const [request, another] = await this.#findRequests(code, files, signal);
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
  async #findRequests(
    code: string,
    files: PairingFiles,
    signal?: AbortSignal,
  ): Promise<GoogleDrivePairingRequest[]> {
    const { crypto, now } = this.#parts;
    for (let look = 0; ; look += 1) {
      const requests = await this.#readRequests(files);
      const found: GoogleDrivePairingRequest[] = [];
      for (const request of requests) {
        const digest = await crypto.digest(commitmentText(request, code));
        if (equalDigest(digest, request.commitment)) found.push(request);
      }
      const pause = PAUSES_MS[look];
      // Where a device waits already, the code is a wrong one.
      const isAnswer = found.length > 0 || requests.some(({ expiresAt }) => expiresAt > now());
      if (isAnswer || pause === undefined) return found;
      // Whoever ends the pause ends the next look as well.
      await delay(pause, signal).catch(() => {});
    }
  }

  async #readRequests(files: PairingFiles): Promise<GoogleDrivePairingRequest[]> {
    const listed = await files.list();
    const requests: GoogleDrivePairingRequest[] = [];
    for (const file of listed.filter(isRequestFile)) {
      unique(listed, file.name);
      const content = await files.readFile(file.id);
      if (content === undefined) continue;
      const request = parseRequest(content);
      if (fileName(request.sessionId, 'request') !== file.name) throw pairingFailed();
      requests.push(request);
    }
    return requests;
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
    if (this.#approval?.sessionId !== sessionId) {
      const listed = unique(await files.list(sessionId), fileName(sessionId, 'approval'));
      this.#approval = { sessionId, fileId: listed?.id ?? (await files.newId()) };
    }
    const { fileId } = this.#approval;
    const content = await files.readFile(fileId);
    if (content !== undefined) {
      const earlier = parseApproval(content);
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
    const sealed = { publicKey: senderKey, nonce, ciphertext };
    const approval = { version: 1, sessionId, expiresAt, requestHash, sealed } as const;
    await files.createFile('approval', approval, fileId);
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
