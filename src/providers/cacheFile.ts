import { cryptoService } from '../native/crypto';
import { type DownloadOptions, fileStore, type OpenFile } from '../native/fileStore';

/** A downloaded list that is imported and then deleted. */
export interface CacheFile {
  uri: string;
  size: number | null;
  /** The server has told its length: all that it meant to send is there. */
  isAnnounced: boolean;
  open(): Promise<OpenFile>;
  readText(): Promise<string>;
  delete(): Promise<void>;
}

function randomDigits(): string {
  return Array.from(cryptoService.randomBytes(8), (byte) => (byte % 36).toString(36)).join('');
}

export interface CacheFilePlan {
  folder: string;
  prefix: string;
  extension: string;
  /** A list without an end would fill the disk. */
  maxBytes: number;
  createSizeError(): Error;
}

/** Downloads into a new file of the folder; a partial file does not outlive a failure. */
export async function downloadToCacheFile(
  url: string,
  { folder, prefix, extension, maxBytes, createSizeError }: CacheFilePlan,
  options: DownloadOptions,
): Promise<CacheFile> {
  const tooLong = new AbortController();
  const checkSize = (bytes: number) => {
    if (bytes > maxBytes) tooLong.abort(createSizeError());
  };
  const cacheDirectory = await fileStore.cacheDirectory();
  if (!cacheDirectory) throw new Error('No cache directory available');
  const directory = `${cacheDirectory}${folder}/`;
  await fileStore.makeDirectory(directory);
  const target = `${directory}${prefix}-${Date.now()}-${randomDigits()}${extension}`;
  let isAnnounced = false;
  try {
    const { uri, size } = await fileStore.download(url, target, {
      ...options,
      signal: options.signal ? AbortSignal.any([options.signal, tooLong.signal]) : tooLong.signal,
      onProgress(progress) {
        isAnnounced = progress.totalBytes > 0;
        checkSize(Math.max(progress.bytesWritten, progress.totalBytes));
        options.onProgress?.(progress);
      },
    });
    checkSize(size);
    tooLong.signal.throwIfAborted();
    return {
      uri,
      size,
      isAnnounced,
      open: () => fileStore.open(uri),
      readText: () => fileStore.readText(uri),
      delete: () => fileStore.delete(uri),
    };
  } catch (error) {
    // Lists hold credentials.
    await fileStore.delete(target).catch(() => {});
    throw error;
  }
}
