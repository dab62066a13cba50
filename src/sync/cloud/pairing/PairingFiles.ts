import type { HttpReply, HttpRequestOptions } from '../../../native/httpClient';
import { isRecord, isText } from '../../formats/jsonChecks';
import { knownRefusal } from '../CloudRefusal';
import { googleDriveAuthorizationErrorCode } from '../GoogleDriveAccount';
import {
  DRIVE_FILES_PATH,
  DRIVE_UPLOAD_PATH,
  type DriveRequest,
  filesQuery,
  IN_FOLDER,
  multipartBody,
  NEW_ID_PATH,
  newIdOf,
} from '../GoogleDriveFiles';
import { readJsonResponse } from '../readJsonResponse';
import { PairingError, pairingFailed } from './PairingError';
import {
  CLOCK_ALLOWANCE_MS,
  type GoogleDrivePairingApproval,
  type GoogleDrivePairingRequest,
  SESSION_LIFETIME_MS,
} from './pairingMessages';

export interface PairingFile {
  id: string;
  name: string;
}

type FileKind = 'request' | 'approval';

const PREFIX = 'velmora-provider-pairing-v1-';
const FILE_NAME = new RegExp(`^${PREFIX}[0-9a-f]{32}-(?:request|approval)\\.json$`);
const FILE_ID = /^[\w-]{1,256}$/;

export const isFileId = (value: unknown): value is string => isText(value) && FILE_ID.test(value);

const LONGEST_TEXT = 4_096;
const LONGEST_PAGE_TOKEN = 2_048;
const PAGE_SIZE = 20;
const MOST_PAGES = 10;

export const fileName = (sessionId: string, kind: FileKind) => `${PREFIX}${sessionId}-${kind}.json`;

export const isRequestFile = ({ name }: PairingFile) => name.endsWith('-request.json');

/** The one entry of the name, or none. */
export function unique(files: readonly PairingFile[], name: string): PairingFile | undefined {
  const [file, second] = files.filter((each) => each.name === name);
  if (second) throw pairingFailed();
  return file;
}

interface PairingFilesParts {
  request: DriveRequest;
  randomHex(byteCount: number): Promise<string>;
  now(): number;
}

/** The letter box of two devices that pair: small files that either may find damaged, doubled or gone. */
export class PairingFiles {
  readonly #parts: PairingFilesParts;

  constructor(parts: PairingFilesParts) {
    this.#parts = parts;
  }

  /** The same letter box, for somebody who may stop waiting for its answers. */
  until(signal?: AbortSignal): PairingFiles {
    const { request } = this.#parts;
    return new PairingFiles({
      ...this.#parts,
      request: (path, options) => request(path, { ...options, signal }),
    });
  }

  /** The files of one session, or all that are recent. */
  async list(sessionId?: string): Promise<PairingFile[]> {
    const since = new Date(this.#parts.now() - SESSION_LIFETIME_MS - CLOCK_ALLOWANCE_MS).toISOString();
    const names = sessionId && [fileName(sessionId, 'request'), fileName(sessionId, 'approval')];
    const named = names
      ? `(${names.map((name) => `name='${name}'`).join(' or ')})`
      : `name contains '${PREFIX}' and createdTime > '${since}'`;
    const lists = await Promise.all([
      this.#search(`${named} and trashed=false`),
      this.#search(`${IN_FOLDER} and createdTime > '${since}' and trashed=false`),
    ]);
    const found = new Map(lists.flat().map((file) => [file.id, file]));
    return [...found.values()].filter(({ name }) => !names || names.includes(name));
  }

  async #search(q: string): Promise<PairingFile[]> {
    const query = { q, fields: 'nextPageToken,files(id,name)' };
    const found: PairingFile[] = [];
    const tokens = new Set<string>();
    let page: Record<string, string> = {};
    for (;;) {
      const path = filesQuery({ ...query, pageSize: String(PAGE_SIZE), ...page });
      const reply = await this.#valueOf(await this.#send(path));
      if (!isRecord(reply) || !Array.isArray(reply.files)) throw pairingFailed();
      for (const entry of reply.files) {
        if (isForPairing(entry)) found.push(readEntry(entry, found));
      }
      const { nextPageToken: token } = reply;
      if (token === undefined) return found;
      const isNew = isText(token) && token !== '' && token.length <= LONGEST_PAGE_TOKEN && !tokens.has(token);
      if (!isNew || tokens.size + 1 === MOST_PAGES) throw pairingFailed();
      tokens.add(token);
      page = { pageToken: token };
    }
  }

  /** Undefined when it is gone: searches go on finding it for a while. */
  async readFile(id: string): Promise<unknown> {
    const reply = await this.#send(`${DRIVE_FILES_PATH}/${id}?alt=media`);
    return reply.status === 404 ? undefined : this.#valueOf(reply);
  }

  async newId(): Promise<string> {
    return newIdOf(await this.#valueOf(await this.#send(NEW_ID_PATH)));
  }

  /** Resolves once the cloud holds exactly this content under the id. */
  async createFile(
    kind: FileKind,
    content: GoogleDrivePairingRequest | GoogleDrivePairingApproval,
    id: string,
  ): Promise<void> {
    const text = JSON.stringify(content);
    if (text.length > LONGEST_TEXT) throw pairingFailed();
    const name = fileName(content.sessionId, kind);
    const boundary = `vlp-pairing-${await this.#parts.randomHex(16)}`;
    const reply = await this.#send(`${DRIVE_UPLOAD_PATH}?uploadType=multipart`, {
      method: 'POST',
      ...multipartBody(boundary, name, text, id),
    });
    await this.#valueOf(reply);
    if (JSON.stringify(await this.readFile(id)) !== text) throw pairingFailed();
  }

  async deleteSessionFiles(sessionId: string): Promise<void> {
    for (const { id } of await this.list(sessionId)) await this.deleteFile(id);
  }

  async deleteFile(id: string): Promise<void> {
    const reply = await this.#send(`${DRIVE_FILES_PATH}/${id}`, { method: 'DELETE' });
    if (!reply.ok && reply.status !== 404) throw new PairingError('network');
  }

  async #valueOf(reply: HttpReply): Promise<unknown> {
    if (!reply.ok) {
      const reason = knownRefusal(await readJsonResponse(reply).catch((error: unknown) => error));
      const isAboutAccount = reply.status === 401 || reply.status === 403;
      throw new PairingError(reason ?? (isAboutAccount ? 'accountUnavailable' : 'network'));
    }
    const text = await reply.text().catch(() => {
      throw new PairingError('network');
    });
    if (text.length > LONGEST_TEXT) throw pairingFailed();
    try {
      return JSON.parse(text);
    } catch {
      throw pairingFailed();
    }
  }

  /** A connection that breaks must not end a pairing for which people hold a code in their hands. */
  async #send(path: string, options?: HttpRequestOptions): Promise<HttpReply> {
    try {
      return await this.#parts.request(path, options);
    } catch (error) {
      throw googleDriveAuthorizationErrorCode(error).startsWith('E_GOOGLE_')
        ? error
        : new PairingError('network');
    }
  }
}

/** The backup lies in the same folder. */
const isForPairing = (entry: unknown) =>
  !isRecord(entry) || !isText(entry.name) || entry.name.startsWith(PREFIX);

function readEntry(entry: unknown, found: readonly PairingFile[]): PairingFile {
  const { id, name } = isRecord(entry) ? entry : {};
  const isValid = isFileId(id) && isText(name) && FILE_NAME.test(name);
  const isFull = found.length === PAGE_SIZE * MOST_PAGES;
  if (!isValid || isFull || found.some((file) => file.id === id)) throw pairingFailed();
  return { id, name };
}
