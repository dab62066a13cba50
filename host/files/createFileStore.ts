import { constants, lstat, mkdir, open, rm, statfs } from 'node:fs/promises';
import { pathToFileURL } from 'node:url';
import type { FileStore } from '../../src/native/fileStore';
import type { HttpClient } from '../../src/native/httpClient';
import { inCallOrder } from '../inCallOrder';
import { KEPT_FREE } from '../keptFree';
import { clearPictures } from '../pictures/clearPictures';
import { createFileLocator } from './createFileLocator';

const PROGRESS_MS = 200;
/** Downloads look for so much room at a time. */
const ROOM_BYTES = 4 * 1024 * 1024;

// A link in the place of the file would lead out of the folder. Windows has no such flag.
const NO_LINK = constants.O_NOFOLLOW ?? 0;
const READ = constants.O_RDONLY | NO_LINK;
const REPLACE = constants.O_WRONLY | constants.O_CREAT | constants.O_TRUNC | NO_LINK;

export interface FileStoreOptions {
  cacheDirectory: string;
  httpClient: Pick<HttpClient, 'request'>;
  /** The folder of pictures, which make way for downloads. */
  pictures?: string;
  /** On the disk of the cache. */
  freeBytes?(): Promise<number>;
}

export function createFileStore({
  cacheDirectory,
  httpClient,
  pictures,
  freeBytes = async () => {
    const { bavail, bsize } = await statfs(cacheDirectory);
    return bavail * bsize;
  },
}: FileStoreOptions): FileStore {
  const locate = createFileLocator(cacheDirectory);
  const inOrder = inCallOrder();

  async function requireRoom(bytes: number): Promise<void> {
    const missing = KEPT_FREE + bytes - (await freeBytes());
    if (missing <= 0 || (pictures !== undefined && clearPictures(pictures, missing))) return;
    throw Object.assign(new Error('The disk is full'), { code: 'ENOSPC' });
  }

  return {
    cacheDirectory: () =>
      inOrder(async () => {
        await mkdir(cacheDirectory, { recursive: true });
        return `${pathToFileURL(cacheDirectory).href}/`;
      }),

    makeDirectory: (uri) => inOrder(async () => void (await mkdir(await locate(uri), { recursive: true }))),

    info: (uri) =>
      inOrder(async () => {
        try {
          const found = await lstat(await locate(uri));
          return { exists: true, size: found.isFile() ? found.size : null };
        } catch (error) {
          if ((error as NodeJS.ErrnoException).code === 'ENOENT') return { exists: false, size: null };
          throw error;
        }
      }),

    readText: (uri) =>
      inOrder(async () => {
        const file = await open(await locate(uri), READ);
        try {
          return new TextDecoder().decode(await file.readFile());
        } finally {
          await file.close();
        }
      }),

    writeText: (uri, text) =>
      inOrder(async () => {
        const file = await open(await locate(uri), REPLACE);
        try {
          await file.writeFile(text);
        } finally {
          await file.close();
        }
      }),

    async open(uri) {
      const file = await inOrder(async () => open(await locate(uri), READ));
      const inFileOrder = inCallOrder();
      return {
        read: (maxBytes) =>
          inFileOrder(async () => {
            const { buffer, bytesRead } = await file.read(Buffer.allocUnsafeSlow(maxBytes), 0, maxBytes);
            return buffer.subarray(0, bytesRead);
          }),
        close: () => inFileOrder(() => file.close()),
      };
    },

    delete: (uri) =>
      inOrder(async () => {
        await rm(await locate(uri), { recursive: true, force: true });
      }),

    async download(url, toUri, { headers, signal, onProgress }) {
      const path = await locate(toUri);
      const reply = await httpClient.request(url, { headers, signal });
      const reader = reply.body?.getReader();
      try {
        if (!reply.ok) {
          throw Object.assign(new Error(`The server answered with status ${reply.status}`), {
            status: reply.status,
          });
        }
        const totalBytes = Number(reply.headers.get('content-length') ?? 0) || 0;
        let bytesWritten = 0;
        let reportedAt = performance.now();
        onProgress?.({ bytesWritten, totalBytes });
        // An abort by the listener shows here, before there is a file.
        let next = await reader?.read();
        let roomFor = Math.max(totalBytes, ROOM_BYTES);
        await requireRoom(roomFor);
        const file = await open(path, REPLACE);
        try {
          for (; next && !next.done; next = await reader?.read()) {
            bytesWritten += next.value.length;
            if (bytesWritten > roomFor) {
              await requireRoom(ROOM_BYTES);
              roomFor = bytesWritten + ROOM_BYTES;
            }
            await file.writeFile(next.value);
            if (performance.now() - reportedAt >= PROGRESS_MS) {
              reportedAt = performance.now();
              onProgress?.({ bytesWritten, totalBytes });
            }
          }
        } finally {
          await file.close();
        }
        onProgress?.({ bytesWritten, totalBytes });
        return { uri: toUri, size: bytesWritten };
      } catch (error) {
        await reader?.cancel(error).catch(() => {});
        throw error;
      }
    },

    contentAddress: (uri) => inOrder(async () => pathToFileURL(await locate(uri)).href),
  };
}
