import { randomBytes } from 'node:crypto';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { sendJson, sendText } from '../provider/reply';

/** What the service takes in one upload of this kind. */
const LONGEST_UPLOAD = 5 * 1024 * 1024;

export interface CloudFile {
  id: string;
  name: string;
  content: string;
  /** ISO 8601. */
  createdTime: string;
  modifiedTime: string;
}

/** The app's own space in one person's Drive. Several files can have one name. */
export class StandInDrive {
  /** The last one changed first. */
  #files: CloudFile[] = [];
  readonly #now: () => number;
  #lastChange = 0;
  /** The person's mails and pictures have left no room. */
  isFull = false;

  constructor(now: () => number) {
    this.#now = now;
  }

  get files(): readonly Readonly<CloudFile>[] {
    return this.#files;
  }

  /** The content of the file of that name which apps find first. */
  read(name: string): string | undefined {
    return this.#files.find((file) => file.name === name)?.content;
  }

  add(name: string, content: string): CloudFile {
    const time = this.#nextTime();
    const id = randomBytes(24).toString('base64url');
    const file = { id, name, content, createdTime: time, modifiedTime: time };
    this.#files.unshift(file);
    return file;
  }

  /** Writes over the file of that name, as another device would; without content only its time changes. */
  change(name: string, content?: string): void {
    const file = this.#files.find((each) => each.name === name);
    if (!file) throw new Error(`The cloud has no file "${name}"`);
    this.#change(file, content ?? file.content);
  }

  clear(): void {
    this.isFull = false;
    this.#files = [];
  }

  async answer(request: IncomingMessage, response: ServerResponse, url: URL): Promise<void> {
    const [, upload, id] = /^(\/upload)?\/drive\/v3\/files(?:\/([^/]+))?$/.exec(url.pathname) ?? [];
    const isUpload = upload !== undefined && url.searchParams.get('uploadType') === 'multipart';
    const file = this.#files.find((each) => each.id === id);
    if (id !== undefined && !file) return refuse(response, 404, `File not found: ${id}.`);
    switch (`${request.method} ${isUpload ? 'upload' : file ? 'file' : 'files'}`) {
      case 'GET files':
        return this.#list(response, url.searchParams);
      case 'GET file':
        if (url.searchParams.get('alt') === 'media') {
          return sendText(response, file!.content, 'application/json');
        }
        return sendJson(response, describe(file!, 'kind,id,name,mimeType'));
      case 'DELETE file':
        this.#files = this.#files.filter((each) => each !== file);
        return void response.writeHead(204).end();
      case 'POST upload':
      case 'PATCH upload':
        return this.#save(request, response, file);
      default:
        return refuse(response, 400, 'Bad Request');
    }
  }

  async #list(response: ServerResponse, query: URLSearchParams): Promise<void> {
    if (query.get('spaces') !== 'appDataFolder') {
      return refuse(response, 403, 'The granted scopes do not give access to all of the requested spaces.');
    }
    const matches = parseQuery(query.get('q') ?? '');
    if (!matches) return refuse(response, 400, 'Invalid Value');
    const size = Number(query.get('pageSize') ?? 100);
    const start = Number(Buffer.from(query.get('pageToken') ?? '', 'base64url').toString());
    const found = this.#files.filter(matches);
    const fields = /files\(([^)]*)\)/.exec(query.get('fields') ?? '')?.[1] ?? 'kind,id,name,mimeType';
    const end = start + size;
    sendJson(response, {
      ...(end < found.length && { nextPageToken: Buffer.from(String(end)).toString('base64url') }),
      files: found.slice(start, end).map((file) => describe(file, fields)),
    });
  }

  async #save(request: IncomingMessage, response: ServerResponse, file?: CloudFile): Promise<void> {
    const body = await buffer(request);
    if (body.length > LONGEST_UPLOAD) {
      return sendText(response, '<title>Error 413 (Request Entity Too Large)</title>', 'text/html', 413);
    }
    if (this.isFull) return refuse(response, 403, "The user's Drive storage quota has been exceeded.");
    const parts = splitUpload(body.toString(), request.headers['content-type'] ?? '');
    if (!parts) return refuse(response, 400, 'Malformed multipart body.');
    const { name, parents } = JSON.parse(parts.metadata) as { name: string; parents?: string[] };
    if (!file && parents?.join() !== 'appDataFolder') {
      return refuse(response, 403, 'The user has not granted the app write access to the parent folder.');
    }
    const saved = file ?? this.add(name, parts.content);
    if (file) {
      file.name = name;
      this.#change(file, parts.content);
    }
    sendJson(response, describe(saved, 'kind,id,name,mimeType'));
  }

  #change(file: CloudFile, content: string): void {
    Object.assign(file, { content, modifiedTime: this.#nextTime() });
    this.#files = [file, ...this.#files.filter((each) => each !== file)];
  }

  /** No two changes have the same time: apps tell them apart by it. */
  #nextTime(): string {
    this.#lastChange = Math.max(this.#now(), this.#lastChange + 1);
    return new Date(this.#lastChange).toISOString();
  }
}

export function refuse(response: ServerResponse, code: number, message: string): void {
  sendJson(response, { error: { errors: [{ domain: 'global', message }], code, message } }, code);
}

function describe(file: CloudFile, fields: string): Record<string, string> {
  const all: Record<string, string> = { kind: 'drive#file', mimeType: 'application/json', ...file };
  return Object.fromEntries(fields.split(',').map((name) => [name, all[name] ?? '']));
}

const TERM = /^(?:name ?= ?'([^']*)'|name contains '([^']*)'|createdTime > '([^']*)'|trashed ?= ?false)$/;

/** Reads the searches that apps send here: terms joined by "and", one of them perhaps names in brackets. */
function parseQuery(text: string): ((file: CloudFile) => boolean) | null {
  const groups = text.split(' and ').map((group) => group.replace(/^\((.*)\)$/, '$1').split(' or '));
  if (!groups.flat().every((term) => TERM.test(term))) return null;
  const holds = (file: CloudFile, term: string) => {
    const [, name, beginning, time] = TERM.exec(term) ?? [];
    if (name !== undefined) return file.name === name;
    if (beginning !== undefined) return file.name.startsWith(beginning);
    return time === undefined || file.createdTime > time;
  };
  return (file) => groups.every((terms) => terms.some((term) => holds(file, term)));
}

function splitUpload(body: string, contentType: string): { metadata: string; content: string } | null {
  const boundary = /^multipart\/related; boundary=(.+)$/.exec(contentType)?.[1];
  if (!boundary) return null;
  const [before, metadata, content, end] = body.split(`--${boundary}`);
  if (before !== '' || metadata === undefined || content === undefined || end !== '--\r\n') return null;
  const textOf = (part: string) => part.slice(part.indexOf('\r\n\r\n') + 4, -2);
  return { metadata: textOf(metadata), content: textOf(content) };
}
