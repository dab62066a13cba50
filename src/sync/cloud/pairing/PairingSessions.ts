import { createAsyncMutationQueue } from '../../../core/timing/createAsyncMutationQueue';
import { isRecord } from '../../formats/jsonChecks';
import type { StoredText } from '../StoredText';
import { PairingError } from './PairingError';
import { isFileId, type PairingFiles } from './PairingFiles';
import { type GoogleDrivePairingRequest, isPrivateKey, isSessionId, parseRequest } from './pairingMessages';

export interface PairingSession {
  request: GoogleDrivePairingRequest;
  privateKey: string;
  /** Of the request in the cloud. Earlier versions do not know it. */
  fileId?: string;
}

/** What this device keeps of its own pairing. */
interface GoogleDrivePairingSessionRecord {
  session: PairingSession | null;
  /** Sessions that have ended and whose files are still in the cloud. */
  pendingCleanup: readonly string[];
}

const LONGEST_RECORD = 8_192;
const MOST_PENDING = 32;

/** The session in which this device asks for the key, and what earlier ones have left in the cloud. */
export class PairingSessions {
  readonly #store: StoredText;
  readonly #inTurn = createAsyncMutationQueue();
  #cancelled: string | null = null;

  constructor(store: StoredText) {
    this.#store = store;
  }

  async current(): Promise<PairingSession | null> {
    return (await this.#inTurn(() => this.#readLocal())).session;
  }

  isCancelled(sessionId: string): boolean {
    return this.#cancelled === sessionId;
  }

  keep(session: PairingSession): Promise<void> {
    return this.#change(({ pendingCleanup }) => {
      // Its own end would find no room on the list.
      if (pendingCleanup.length >= MOST_PENDING) throw new PairingError('localCommit');
      this.#cancelled = null;
      return { session, pendingCleanup };
    });
  }

  /** Ends the session of that id, if it is the one that runs. */
  retireSession(sessionId: string, { cancelled }: { cancelled: boolean }): Promise<void> {
    return this.#change((record) => {
      if (record.session?.request.sessionId !== sessionId) return record;
      if (cancelled) this.#cancelled = sessionId;
      const pendingCleanup = [...new Set([...record.pendingCleanup, sessionId])];
      if (pendingCleanup.length > MOST_PENDING) throw new PairingError('localCommit');
      return { session: null, pendingCleanup };
    });
  }

  /** Removes from the cloud what ended sessions have left there. What cannot go now goes the next time. */
  async retryCleanup(files: PairingFiles): Promise<void> {
    const { pendingCleanup } = await this.#inTurn(() => this.#readLocal());
    for (const sessionId of pendingCleanup) {
      try {
        await files.deleteSessionFiles(sessionId);
        await this.#change(({ session, pendingCleanup: pending }) => ({
          session,
          pendingCleanup: pending.filter((each) => each !== sessionId),
        }));
      } catch {
        // It stays on the list.
      }
    }
  }

  #change(edit: (record: GoogleDrivePairingSessionRecord) => GoogleDrivePairingSessionRecord): Promise<void> {
    return this.#inTurn(async () => {
      const record = await this.#readLocal();
      const changed = edit(record);
      if (changed !== record) await this.#writeLocal(changed);
    });
  }

  async #readLocal(): Promise<GoogleDrivePairingSessionRecord> {
    try {
      const text = await this.#store.read();
      return text === null ? { session: null, pendingCleanup: [] } : parseRecord(text);
    } catch {
      throw new PairingError('localCommit');
    }
  }

  async #writeLocal({ session, pendingCleanup }: GoogleDrivePairingSessionRecord): Promise<void> {
    const record = { ...session, ...(pendingCleanup.length > 0 && { pendingCleanup }) };
    try {
      if (Object.keys(record).length > 0) await this.#store.write(JSON.stringify(record));
      else await this.#store.delete();
    } catch {
      throw new PairingError('localCommit');
    }
  }
}

function parseRecord(text: string): GoogleDrivePairingSessionRecord {
  const record: unknown = text.length <= LONGEST_RECORD && JSON.parse(text);
  if (!isRecord(record)) throw new Error('Invalid pairing record');
  const { request, privateKey, fileId, pendingCleanup = [] } = record;
  const isList =
    Array.isArray(pendingCleanup) &&
    pendingCleanup.length <= MOST_PENDING &&
    pendingCleanup.every(isSessionId) &&
    new Set(pendingCleanup).size === pendingCleanup.length;
  if (!isList) throw new Error('Invalid pairing record');
  if (request === undefined && privateKey === undefined) return { session: null, pendingCleanup };
  if (!isPrivateKey(privateKey)) throw new Error('Invalid pairing record');
  const session = { request: parseRequest(request), privateKey, ...(isFileId(fileId) && { fileId }) };
  return { session, pendingCleanup };
}
