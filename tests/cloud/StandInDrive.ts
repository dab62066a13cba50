import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { sendText } from '../provider/reply';
import { matcherOf } from './driveQuery';

/** What the service takes in one upload of this kind. */
const LONGEST_UPLOAD = 5 * 1024 * 1024;

const DESCRIPTION = 'kind,id,name,mimeType';

export interface CloudFile {
  id: string;
  name: string;
  content: string;
  /** ISO 8601. */
  createdTime: string;
  modifiedTime: string;
}

/** What the service refuses, and with which words. */
const REFUSALS = {
  userRateLimitExceeded:
    'User Rate Limit Exceeded. Rate of requests for user exceed configured project quota.',
  accessNotConfigured:
    'Google Drive API has not been used in project 417 before or it is disabled. Enable it by visiting https://console.developers.google.com/apis/api/drive.googleapis.com/overview?project=417 then retry.',
  storageQuotaExceeded: "The user's Drive storage quota has been exceeded.",
  domainPolicy: 'The domain administrators have disabled Drive apps.',
  insufficientPermissions: 'Request had insufficient authentication scopes.',
} as const;

type Refusal = keyof typeof REFUSALS;

/** The app's own space in one person's Drive. Several files can have one name. */
export class StandInDrive {
  /** The last one changed first. */
  #files: CloudFile[] = [];
  readonly #now: () => number;
  #lastChange = 0;
  #searches = 0;
  /** For so long after a file was made or deleted, searches for names do not know of it. */
  searchDelayMs: number;
  /** Files that were just made, and are found only by their ids and in the folder as a whole. */
  readonly #tooNew = new Set<CloudFile>();
  /** Deleted files that are still found, but cannot be read any more. */
  readonly #ghosts = new Set<CloudFile>();
  /** Also of files that are gone. */
  readonly #usedIds = new Set<string>();
  readonly #usualDelayMs: number;
  /** The person's mails and pictures have left no room. */
  isFull = false;
  /** Why every request is refused at the moment. */
  refusal: Refusal | null = null;

  constructor(now: () => number, searchDelayMs: number) {
    this.#now = now;
    this.#usualDelayMs = searchDelayMs;
    this.searchDelayMs = searchDelayMs;
  }

  get files(): readonly Readonly<CloudFile>[] {
    return this.#files;
  }

  /** The content of the file of that name which was written last. */
  read(name: string): string | undefined {
    return this.#files.find((file) => file.name === name)?.content;
  }

  /** A file that has been there for a while. */
  add(name: string, content: string): CloudFile {
    return this.#add(name, content, newId());
  }

  /** Writes over the file of that name, as another device would; without content only its time changes. */
  change(name: string, content?: string): void {
    const file = this.#files.find((each) => each.name === name);
    if (!file) throw new Error(`The cloud has no file "${name}"`);
    this.#change(file, content ?? file.content);
  }

  /** Another person's Drive, where all is well. */
  clear(): void {
    this.isFull = false;
    this.refusal = null;
    this.searchDelayMs = this.#usualDelayMs;
    this.#files = [];
    this.#ghosts.clear();
  }

  async answer(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    if (this.refusal) return refuse(response, 403, REFUSALS[this.refusal], this.refusal);
    const [, upload, id] = /^(\/upload)?\/drive\/v3\/files(?:\/([^/]+))?$/.exec(url.pathname) ?? [];
    if (id === 'generateIds') return this.#giveIds(response, url.searchParams);
    const isUpload = upload !== undefined && url.searchParams.get('uploadType') === 'multipart';
    const file = this.#files.find((each) => each.id === id);
    if (id !== undefined && !file) return refuse(response, 404, `File not found: ${id}.`, 'notFound');
    switch (`${request.method} ${isUpload ? 'upload' : file ? 'file' : 'files'}`) {
      case 'GET files':
        return this.#list(response, url.searchParams);
      case 'GET file':
        if (url.searchParams.get('alt') === 'media') {
          return sendText(response, file!.content, 'application/json');
        }
        return sendDescription(response, file!, url.searchParams);
      case 'DELETE file':
        this.#files = this.#files.filter((each) => each !== file);
        this.#forAWhile(this.#ghosts, file!);
        return void response.writeHead(204).end();
      case 'POST upload':
      case 'PATCH upload':
        return this.#save(request, response, url.searchParams, file);
      default:
        return refuse(response, 400, 'Bad Request', 'badRequest');
    }
  }

  async #giveIds(response: ServerResponse, query: URLSearchParams): Promise<void> {
    if (query.get('space') !== 'appDataFolder')
      return refuse(response, 403, REFUSALS.insufficientPermissions);
    const ids = Array.from({ length: Number(query.get('count') ?? 10) }, newId);
    sendIndented(response, { kind: 'drive#generatedIds', space: 'appDataFolder', ids });
  }

  async #list(response: ServerResponse, query: URLSearchParams): Promise<void> {
    if (query.get('spaces') !== 'appDataFolder') {
      const message = 'The granted scopes do not give access to all of the requested spaces.';
      return refuse(response, 403, message, 'insufficientPermissions');
    }
    const matcher = matcherOf(query.get('q') ?? '');
    const order = query.get('orderBy');
    if (!matcher || (order !== null && order !== 'modifiedTime desc')) {
      return refuse(response, 400, 'Invalid Value', 'invalid');
    }
    const { matches, isByName } = matcher;
    const known = isByName
      ? [...this.#files.filter((file) => !this.#tooNew.has(file)), ...this.#ghosts]
      : this.#files;
    const found = known.filter(matches);
    if (order) found.sort((one, other) => other.modifiedTime.localeCompare(one.modifiedTime));
    // Nobody can tell which order it is: here, another one each time.
    else if (this.#searches++ % 2 === 0) found.reverse();
    const start = Number(Buffer.from(query.get('pageToken') ?? '', 'base64url').toString());
    // Whoever asks for pages can get shorter ones.
    const size = query.has('pageSize') ? Math.ceil(Number(query.get('pageSize')) / 2) : found.length;
    const end = start + size;
    const fields = /files\(([^)]*)\)/.exec(query.get('fields') ?? '')?.[1] ?? DESCRIPTION;
    sendIndented(response, {
      ...(end < found.length && { nextPageToken: Buffer.from(String(end)).toString('base64url') }),
      files: found.slice(start, end).map((file) => describe(file, fields)),
    });
  }

  async #save(
    request: IncomingMessage,
    response: ServerResponse,
    query: URLSearchParams,
    file?: CloudFile,
  ): Promise<void> {
    const body = await buffer(request);
    if (body.length > LONGEST_UPLOAD) {
      return sendText(response, '<title>Error 413 (Request Entity Too Large)</title>', 'text/html', 413);
    }
    if (this.isFull) {
      return refuse(response, 403, REFUSALS.storageQuotaExceeded, 'storageQuotaExceeded');
    }
    const parts = splitUpload(body.toString(), request.headers['content-type'] ?? '');
    if (!parts) return refuse(response, 400, 'Malformed multipart body.', 'badContent');
    const metadata = JSON.parse(parts.metadata) as { id?: string; name: string; parents?: string[] };
    const { id = newId(), name, parents } = metadata;
    if (!file && parents?.join() !== 'appDataFolder') {
      const message = 'The user has not granted the app write access to the parent folder.';
      return refuse(response, 403, message, 'insufficientFilePermissions');
    }
    if (!file && this.#usedIds.has(id)) {
      return refuse(response, 409, 'A file already exists with the provided ID.', 'fileIdInUse');
    }
    const saved = file ?? this.#add(name, parts.content, id);
    if (file) {
      file.name = name;
      this.#change(file, parts.content);
    } else this.#forAWhile(this.#tooNew, saved);
    sendDescription(response, saved, query);
  }

  #add(name: string, content: string, id: string): CloudFile {
    const time = this.#nextTime();
    const file = { id, name, content, createdTime: time, modifiedTime: time };
    this.#usedIds.add(id);
    this.#files.unshift(file);
    return file;
  }

  #change(file: CloudFile, content: string): void {
    Object.assign(file, { content, modifiedTime: this.#nextTime() });
    this.#files = [file, ...this.#files.filter((each) => each !== file)];
  }

  #forAWhile(files: Set<CloudFile>, file: CloudFile): void {
    if (this.searchDelayMs === 0) return;
    files.add(file);
    setTimeout(() => files.delete(file), this.searchDelayMs).unref();
  }

  /** No two changes have the same time: apps tell them apart by it. */
  #nextTime(): string {
    this.#lastChange = Math.max(this.#now(), this.#lastChange + 1);
    return new Date(this.#lastChange).toISOString();
  }
}

const newId = () => `1${randomBytes(48).toString('base64url')}`;

export function refuse(response: ServerResponse, code: number, message: string, reason = 'forbidden'): void {
  const domain = /RateLimit|accessNotConfigured/.test(reason) ? 'usageLimits' : 'global';
  sendIndented(response, { error: { errors: [{ domain, reason, message }], code, message } }, code);
}

/** As the service writes it, in chunks. */
function sendIndented(response: ServerResponse, value: unknown, status = 200): void {
  response.writeHead(status, { 'Content-Type': 'application/json; charset=UTF-8' });
  response.end(JSON.stringify(value, null, 1));
}

const sendDescription = (response: ServerResponse, file: CloudFile, query: URLSearchParams) =>
  sendIndented(response, describe(file, query.get('fields') ?? DESCRIPTION));

function describe(file: CloudFile, fields: string): Record<string, string> {
  const { content: _, ...shown } = file;
  const all: Record<string, string> = { kind: 'drive#file', mimeType: 'application/json', ...shown };
  return Object.fromEntries(fields.split(',').map((name) => [name, all[name] ?? '']));
}

function splitUpload(body: string, contentType: string): { metadata: string; content: string } | null {
  const boundary = /^multipart\/related; boundary=(.+)$/.exec(contentType)?.[1];
  if (!boundary) return null;
  const [before, metadata, content, end] = body.split(`--${boundary}`);
  if (before !== '' || metadata === undefined || content === undefined || end !== '--\r\n') return null;
  const textOf = (part: string) => part.slice(part.indexOf('\r\n\r\n') + 4, -2);
  return { metadata: textOf(metadata), content: textOf(content) };
}
