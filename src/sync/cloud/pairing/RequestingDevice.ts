import { providerSyncBytesToHex } from '../../local/providerSyncBytesToHex';
import type { GoogleDrivePairing, GoogleDrivePairingVault } from '../ProviderSyncRuntime';
import { PairingError, pairingFailed } from './PairingError';
import { fileName, type PairingFiles, unique } from './PairingFiles';
import { type PairingParts, validateTime } from './PairingParts';
import type { PairingSession } from './PairingSessions';
import {
  approvalContext,
  commitmentText,
  isPrivateKey,
  isRemoteIdentity,
  isSessionId,
  parseApproval,
  parseRequest,
  parseVault,
  SESSION_LIFETIME_MS,
} from './pairingMessages';

const CODE_LENGTH = 8;
const LONGEST_VAULT_TEXT = 256;

/** Has no key yet: shows a code, and waits for a device that was given it. */
export class RequestingDevice implements Omit<GoogleDrivePairing, 'approve'> {
  readonly #parts: PairingParts;
  #cancellations = 0;

  constructor(parts: PairingParts) {
    this.#parts = parts;
  }

  async begin(expectedRemoteIdentity: string, signal?: AbortSignal) {
    if (!isRemoteIdentity(expectedRemoteIdentity)) throw pairingFailed();
    const { crypto, sessions, now } = this.#parts;
    const files = this.#parts.files.until(signal);
    await sessions.retryCleanup(files);
    const earlier = await sessions.current();
    if (earlier) await this.#cancel(earlier.request.sessionId, files);

    const { publicKey, privateKey } = await crypto.createKeyPair();
    const sessionId = providerSyncBytesToHex(await crypto.randomBytes(16));
    const code = await this.#drawCode();
    const createdAt = now();
    const expiresAt = createdAt + SESSION_LIFETIME_MS;
    const opening = {
      version: 1,
      sessionId,
      createdAt,
      expiresAt,
      expectedRemoteIdentity,
      publicKey,
    } as const;
    const commitment = await crypto.digest(commitmentText(opening, code));
    const request = parseRequest({ ...opening, commitment });
    if (!isPrivateKey(privateKey)) throw pairingFailed();
    await sessions.keep({ request, privateKey });
    const fileId = await files.newId();
    await sessions.keep({ request, privateKey, fileId });
    await files.createFile('request', request, fileId);
    return { sessionId, code, expiresAt };
  }

  async complete(sessionId: string, expectedRemoteIdentity: string, signal?: AbortSignal) {
    const cancellations = this.#cancellations;
    const files = this.#parts.files.until(signal);
    const outcome = this.#lookForVault(sessionId, expectedRemoteIdentity, files);
    await outcome.catch(() => {});
    // Its files may have gone while they were read.
    const isCancelled = this.#cancellations !== cancellations || this.#parts.sessions.isCancelled(sessionId);
    if (isCancelled) throw pairingFailed();
    return outcome;
  }

  async cancel(sessionId: string, signal?: AbortSignal): Promise<void> {
    if (!isSessionId(sessionId)) throw pairingFailed();
    await this.#cancel(sessionId, this.#parts.files.until(signal));
  }

  async cleanup(sessionId?: string, signal?: AbortSignal): Promise<void> {
    const { files, sessions, now } = this.#parts;
    const request = (await sessions.current())?.request;
    const isOver = request && (request.expiresAt <= now() || request.sessionId === sessionId);
    if (isOver) await sessions.retireSession(request.sessionId, { cancelled: false });
    await sessions.retryCleanup(files.until(signal));
  }

  async #cancel(sessionId: string, files: PairingFiles): Promise<void> {
    const { sessions } = this.#parts;
    this.#cancellations += 1;
    const session = await sessions.current();
    await sessions.retireSession(sessionId, { cancelled: true });
    // It may be too new to be found.
    const fileId = session?.request.sessionId === sessionId && session.fileId;
    if (fileId) await files.deleteFile(fileId).catch(() => {});
    await sessions.retryCleanup(files);
  }

  async #lookForVault(sessionId: string, expectedRemoteIdentity: string, files: PairingFiles) {
    const { sessions, now } = this.#parts;
    const session = await sessions.current();
    if (session?.request.sessionId !== sessionId) throw pairingFailed();
    const { request } = session;
    validateTime(request, now());
    if (request.expectedRemoteIdentity !== expectedRemoteIdentity) throw new PairingError('differentBackup');

    const stored = session.fileId && parseRequest(await files.readFile(session.fileId));
    if (JSON.stringify(stored) !== JSON.stringify(request)) throw pairingFailed();
    const approvalFile = unique(await files.list(sessionId), fileName(sessionId, 'approval'));
    if (!approvalFile) return { status: 'pending', sessionId, expiresAt: request.expiresAt } as const;
    const vault = await this.#openApproval(await files.readFile(approvalFile.id), session);
    return { status: 'success', sessionId, ...vault, expectedRemoteIdentity } as const;
  }

  async #openApproval(
    content: unknown,
    { request, privateKey }: PairingSession,
  ): Promise<GoogleDrivePairingVault> {
    const { crypto } = this.#parts;
    const approval = parseApproval(content);
    const context = approvalContext(request);
    const isOurs =
      approval.sessionId === request.sessionId &&
      approval.expiresAt === request.expiresAt &&
      approval.requestHash === (await crypto.digest(context));
    if (!isOurs) throw pairingFailed();
    const { publicKey, nonce, ciphertext } = approval.sealed;
    const text = await crypto.open(privateKey, publicKey, context, nonce, ciphertext);
    if (text.length > LONGEST_VAULT_TEXT) throw pairingFailed();
    return parseVault(JSON.parse(text));
  }

  async #drawCode(): Promise<string> {
    let code = '';
    while (code.length < CODE_LENGTH) {
      for (const byte of await this.#parts.crypto.randomBytes(16)) {
        // With the last six, low digits would come more often.
        if (byte < 250 && code.length < CODE_LENGTH) code += byte % 10;
      }
    }
    return code;
  }
}
