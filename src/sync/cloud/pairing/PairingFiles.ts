import type { HttpReply, HttpRequestOptions } from '../../../native/httpClient';
import { isRecord, isText } from '../../formats/jsonChecks';
import { googleDriveAuthorizationErrorCode } from '../GoogleDriveAccount';
import {
  DRIVE_FILES_PATH,
  DRIVE_UPLOAD_PATH,
  type DriveRequest,
  filesQuery,
  multipartBody,
} from '../GoogleDriveFiles';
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
    const query = { q: this.#search(sessionId), fields: 'nextPageToken,files(id,name)' };
    const found: PairingFile[] = [];
    const tokens = new Set<string>();
    let page: Record<string, string> = {};
    for (;;) {
      const reply = await this.#readJson(filesQuery({ ...query, pageSize: String(PAGE_SIZE), ...page }));
      if (!isRecord(reply) || !Array.isArray(reply.files)) throw pairingFailed();
      for (const entry of reply.files) found.push(readEntry(entry, found));
      const { nextPageToken: token } = reply;
      if (token === undefined) return found;
      const isNew = isText(token) && token !== '' && token.length <= LONGEST_PAGE_TOKEN && !tokens.has(token);
      if (!isNew || tokens.size + 1 === MOST_PAGES) throw pairingFailed();
      tokens.add(token);
      page = { pageToken: token };
    }
  }

  readFile({ id }: PairingFile): Promise<unknown> {
    return this.#readJson(`${DRIVE_FILES_PATH}/${id}?alt=media`);
  }

  /** Resolves once the cloud holds exactly this content, and no second file of the name. */
  async createFile(
    kind: FileKind,
    content: GoogleDrivePairingRequest | GoogleDrivePairingApproval,
  ): Promise<void> {
    const text = JSON.stringify(content);
    if (text.length > LONGEST_TEXT) throw pairingFailed();
    const name = fileName(content.sessionId, kind);
    const boundary = `vlp-pairing-${await this.#parts.randomHex(16)}`;
    const reply = await this.#readJson(`${DRIVE_UPLOAD_PATH}?uploadType=multipart`, {
      method: 'POST',
      ...multipartBody(boundary, name, text, true),
    });
    const file = unique(await this.list(content.sessionId), name);
    if (!file || !isRecord(reply) || file.id !== reply.id) throw pairingFailed();
    if (JSON.stringify(await this.readFile(file)) !== text) throw pairingFailed();
  }

  async deleteSessionFiles(sessionId: string): Promise<void> {
    for (const { id } of await this.list(sessionId)) {
      const reply = await this.#send(`${DRIVE_FILES_PATH}/${id}`, { method: 'DELETE' });
      if (!reply.ok && reply.status !== 404) throw new PairingError('network');
    }
  }

  #search(sessionId?: string): string {
    if (sessionId) {
      const [request, approval] = [fileName(sessionId, 'request'), fileName(sessionId, 'approval')];
      return `(name='${request}' or name='${approval}') and trashed=false`;
    }
    const since = this.#parts.now() - SESSION_LIFETIME_MS - CLOCK_ALLOWANCE_MS;
    return `name contains '${PREFIX}' and createdTime > '${new Date(since).toISOString()}' and trashed=false`;
  }

  async #readJson(path: string, options?: HttpRequestOptions): Promise<unknown> {
    const reply = await this.#send(path, options);
    if (reply.status === 401 || reply.status === 403) throw new PairingError('accountUnavailable');
    if (!reply.ok) throw new PairingError('network');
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

function readEntry(entry: unknown, found: readonly PairingFile[]): PairingFile {
  const { id, name } = isRecord(entry) ? entry : {};
  const isValid = isText(id) && FILE_ID.test(id) && isText(name) && FILE_NAME.test(name);
  const isFull = found.length === PAGE_SIZE * MOST_PAGES;
  if (!isValid || isFull || found.some((file) => file.id === id)) throw pairingFailed();
  return { id, name };
}
