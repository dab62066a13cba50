import { nativeModule } from './nativeModules';

export interface DownloadProgress {
  bytesWritten: number;
  /** 0 when unknown, also for a compressed body. */
  totalBytes: number;
}

export interface DownloadOptions {
  headers?: Record<string, string>;
  signal?: AbortSignal;
  onProgress?(progress: DownloadProgress): void;
}

export interface OpenFile {
  /** An empty array at the end of the file. */
  read(maxBytes: number): Promise<Uint8Array>;
  close(): Promise<void>;
}

/** Files below the cache directory; nothing outside it can be written or deleted. */
export interface FileStore {
  /** A "file://" address that ends in "/". */
  cacheDirectory(): Promise<string | null>;
  makeDirectory(uri: string): Promise<void>;
  info(uri: string): Promise<{ exists: boolean; size: number | null }>;
  readText(uri: string): Promise<string>;
  writeText(uri: string, text: string): Promise<void>;
  open(uri: string): Promise<OpenFile>;
  /** Deletes a file or a folder; a missing one is success. */
  delete(uri: string): Promise<void>;
  /** A status outside 200 to 299 rejects with that `status` and leaves no file. */
  download(url: string, toUri: string, options: DownloadOptions): Promise<{ uri: string; size: number }>;
  contentAddress(uri: string): Promise<string>;
}

export const fileStore = nativeModule('fileStore');
