import type { HttpReply, HttpRequestOptions } from '../../native/httpClient';
import { isRecord } from '../formats/jsonChecks';
import { ProviderSyncCloudWriteError } from '../operations/ProviderSyncCloudAdapter';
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

/** The space of the app in a person's Drive: no other app sees it, nor does the person. */
export const APP_SPACE = 'appDataFolder';

export function filesQuery(parameters: Record<string, string>): string {
  const pairs = Object.entries({ spaces: APP_SPACE, ...parameters });
  return `${DRIVE_FILES_PATH}?${pairs.map(([name, value]) => `${name}=${encodeURIComponent(value)}`).join('&')}`;
}

/** What the upload of a JSON file consists of. A new file needs its place, one that is replaced keeps it. */
export function multipartBody(
  boundary: string,
  name: string,
  content: string,
  isNew: boolean,
): Pick<HttpRequestOptions, 'headers' | 'body'> {
  const metadata = { name, ...(isNew && { parents: [APP_SPACE] }), mimeType: JSON_TYPE };
  const start = `--${boundary}\r\nContent-Type: ${JSON_TYPE}; charset=UTF-8\r\n\r\n`;
  return {
    headers: { 'Content-Type': `multipart/related; boundary=${boundary}` },
    body: `${start}${JSON.stringify(metadata)}\r\n${start}${content}\r\n--${boundary}--\r\n`,
  };
}

/** The few files that an app keeps in a person's Drive, found by name. */
export class GoogleDriveFiles {
  readonly #request: DriveRequest;

  constructor(request: DriveRequest) {
    this.#request = request;
  }

  /** The first of the name: the service allows several. */
  async findFile(name: string): Promise<DriveFile | undefined> {
    const reply = await this.#request(
      filesQuery({ q: `name='${name}' and trashed=false`, fields: 'files(id,name,modifiedTime)' }),
    );
    // A garbled list must not pass for an empty cloud.
    const list: unknown = JSON.parse(await this.#textOf(reply));
    return isRecord(list) && Array.isArray(list.files) ? list.files[0] : undefined;
  }

  async readFile({ id }: DriveFile): Promise<string> {
    return this.#textOf(await this.#request(`${DRIVE_FILES_PATH}/${id}?alt=media`));
  }

  /** Writes over the given file, or makes a new one. */
  async saveFile(name: string, content: string, over?: DriveFile): Promise<void> {
    const boundary = `velmora-sync-${Date.now().toString(36)}`;
    const reply = await this.#request(
      `${DRIVE_UPLOAD_PATH}${over ? `/${over.id}` : ''}?uploadType=multipart`,
      {
        method: over ? 'PATCH' : 'POST',
        ...multipartBody(boundary, name, content, !over),
      },
    );
    // In the service's own words these would pass for failures that go by.
    if (reply.status === 413) {
      await reply.body?.cancel();
      throw new ProviderSyncCloudWriteError('payloadTooLarge');
    }
    await readJsonResponse(reply).catch((error) => {
      throw /storage quota/i.test(error.message) ? new ProviderSyncCloudWriteError('quotaBlocked') : error;
    });
  }

  async deleteFile({ id }: DriveFile): Promise<void> {
    await this.#textOf(await this.#request(`${DRIVE_FILES_PATH}/${id}`, { method: 'DELETE' }));
  }

  async #textOf(reply: HttpReply): Promise<string> {
    if (!reply.ok) await readJsonResponse(reply);
    return reply.text();
  }
}
