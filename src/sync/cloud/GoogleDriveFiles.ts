import type { HttpReply, HttpRequestOptions } from '../../native/httpClient';
import { isRecord, isText } from '../formats/jsonChecks';
import { ProviderSyncCloudWriteError } from '../operations/ProviderSyncCloudAdapter';
import { CloudRefusal, knownRefusal } from './CloudRefusal';
import { readJsonResponse } from './readJsonResponse';

/** Sends a request to the cloud, in the name of the person's account. */
export type DriveRequest = (path: string, options?: HttpRequestOptions) => Promise<HttpReply>;

export interface DriveFile {
  id: string;
  name: string;
  modifiedTime?: string;
}

export const DRIVE_FILES_PATH = '/drive/v3/files';
export const DRIVE_UPLOAD_PATH = '/upload/drive/v3/files';

const JSON_TYPE = 'application/json';
const FILE_FIELDS = 'id,name,modifiedTime';

/** The space of the app in a person's Drive: no other app sees it, nor does the person. */
export const APP_SPACE = 'appDataFolder';

/**
 * Gives an id for a file that is still to be made. Whatever becomes of the first try to make it, a second one under the
 * same id never makes a second file.
 */
export const NEW_ID_PATH = `${DRIVE_FILES_PATH}/generateIds?space=${APP_SPACE}&count=1`;

export function newIdOf(reply: unknown): string {
  const [id] = isRecord(reply) && Array.isArray(reply.ids) ? reply.ids : [];
  if (!isText(id) || id === '') throw new Error('The cloud gave no id');
  return id;
}

/**
 * Finds all of the app's files, also those that were made a moment ago: searches for names learn of them later, mostly
 * within a second, now and then after minutes.
 */
export const IN_FOLDER = `'${APP_SPACE}' in parents`;

export function filesQuery(parameters: Record<string, string>): string {
  const pairs = Object.entries({ spaces: APP_SPACE, ...parameters });
  return `${DRIVE_FILES_PATH}?${pairs.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')}`;
}

/** What the upload of a JSON file consists of. A new file needs its place and its id, one that is replaced keeps them. */
export function multipartBody(
  boundary: string,
  name: string,
  content: string,
  newId?: string,
): Pick<HttpRequestOptions, 'headers' | 'body'> {
  const metadata = { name, ...(newId && { id: newId, parents: [APP_SPACE] }), mimeType: JSON_TYPE };
  const start = `--${boundary}\r\nContent-Type: ${JSON_TYPE}; charset=UTF-8\r\n\r\n`;
  return {
    headers: { 'Content-Type': `multipart/related; boundary=${boundary}` },
    body: `${start}${JSON.stringify(metadata)}\r\n${start}${content}\r\n--${boundary}--\r\n`,
  };
}

const isMissing = (error: unknown) => error instanceof CloudRefusal && error.status === 404;

/** The few files that an app keeps in a person's Drive. */
export class GoogleDriveFiles {
  readonly #request: DriveRequest;
  readonly #gone: Set<string>;

  /** `gone` has the ids of files that this device has deleted: searches go on finding them for a while. */
  constructor(request: DriveRequest, gone: Set<string>) {
    this.#request = request;
    this.#gone = gone;
  }

  /** All that are there of the name, the one that was written last first: the service allows several. */
  async findFiles(name: string): Promise<DriveFile[]> {
    return (await this.#search(`name='${name}' and trashed=false`)).filter((file) => file.name === name);
  }

  /** Every file, by the same order. */
  async listFolder(): Promise<DriveFile[]> {
    return this.#search(`${IN_FOLDER} and trashed=false`);
  }

  async #search(query: string): Promise<DriveFile[]> {
    const reply = await this.#request(
      filesQuery({ q: query, orderBy: 'modifiedTime desc', fields: `files(${FILE_FIELDS})` }),
    );
    // A garbled list must not pass for an empty cloud.
    const list: unknown = JSON.parse(await this.#textOf(reply));
    const files: DriveFile[] = isRecord(list) && Array.isArray(list.files) ? list.files : [];
    return files.filter(({ id }) => !this.#gone.has(id));
  }

  /** The file of that id, which is known as soon as it is made. */
  async getFile(id: string): Promise<DriveFile | undefined> {
    try {
      const reply = await this.#request(`${DRIVE_FILES_PATH}/${id}?fields=${FILE_FIELDS}`);
      return JSON.parse(await this.#textOf(reply));
    } catch (error) {
      if (isMissing(error)) return undefined;
      throw error;
    }
  }

  async readFile({ id }: DriveFile): Promise<string> {
    return this.#textOf(await this.#request(`${DRIVE_FILES_PATH}/${id}?alt=media`));
  }

  async newId(): Promise<string> {
    return newIdOf(await readJsonResponse(await this.#request(NEW_ID_PATH)));
  }

  /** False when the id is refused: it has been used, also for a file that is gone, or belongs to another account. */
  async createFile(name: string, content: string, id: string): Promise<boolean> {
    try {
      await this.#upload('POST', '', name, content, id);
      return true;
    } catch (error) {
      const isAboutId = error instanceof CloudRefusal && [400, 403, 404, 409].includes(error.status);
      if (isAboutId && !knownRefusal(error)) return false;
      throw error;
    }
  }

  async writeFile({ id, name }: DriveFile, content: string): Promise<void> {
    await this.#upload('PATCH', `/${id}`, name, content);
  }

  async deleteFile({ id }: DriveFile): Promise<void> {
    try {
      await this.#textOf(await this.#request(`${DRIVE_FILES_PATH}/${id}`, { method: 'DELETE' }));
    } catch (error) {
      if (!isMissing(error)) throw error;
    }
    this.#gone.add(id);
  }

  async #upload(method: 'POST' | 'PATCH', path: string, name: string, content: string, newId?: string) {
    const boundary = `velmora-sync-${Date.now().toString(36)}`;
    const reply = await this.#request(`${DRIVE_UPLOAD_PATH}${path}?uploadType=multipart`, {
      method,
      ...multipartBody(boundary, name, content, newId),
    });
    // In the service's own words this would pass for a failure that goes by.
    if (reply.status === 413) {
      await reply.body?.cancel();
      throw new ProviderSyncCloudWriteError('payloadTooLarge');
    }
    await readJsonResponse(reply);
  }

  async #textOf(reply: HttpReply): Promise<string> {
    if (!reply.ok) await readJsonResponse(reply);
    return reply.text();
  }
}
