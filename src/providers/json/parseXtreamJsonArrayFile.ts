import type { OpenFile } from '../../native/fileStore';
import { type CacheFile, downloadToCacheFile } from '../cacheFile';
import {
  checkWanted,
  createXtreamJsonArrayBatchParser,
  createXtreamJsonArrayParser,
  MappedBatches,
  type XtreamJsonBatchOptions,
  type XtreamJsonParseOptions,
  type XtreamJsonParseSummary,
} from './xtreamJsonArrayParser';

const READ_BYTES = 1_048_576;
const FULL_FILE_PARSE_MAX_BYTES = 8_388_608;

type ReadableCacheFile = Pick<CacheFile, 'size' | 'open' | 'readText'>;

interface FileOptions {
  file: ReadableCacheFile;
  /** Files up to this size are parsed in one go. */
  fullFileParseMaxBytes?: number;
}

export function downloadXtreamJsonToTempFile(
  url: string,
  headers: Record<string, string>,
  onProgress: (progress: { bytesWritten: number; totalBytes: number }) => void,
  signal?: AbortSignal,
): Promise<CacheFile> {
  return downloadToCacheFile(
    url,
    { folder: 'xtream-json-imports', prefix: 'xtream', extension: '.json' },
    { headers, onProgress, signal },
  );
}

export async function parseXtreamJsonArrayFileBatched<T>(
  options: Omit<XtreamJsonBatchOptions<T>, 'totalBytes'> & FileOptions,
): Promise<XtreamJsonParseSummary> {
  const { file, fullFileParseMaxBytes = FULL_FILE_PARSE_MAX_BYTES } = options;
  const totalBytes = Math.max(0, file.size ?? 0);
  if (totalBytes > 0 && totalBytes <= fullFileParseMaxBytes) return parseWhole(options, totalBytes);

  const parser = createXtreamJsonArrayBatchParser({ ...options, totalBytes });
  const handle = await file.open();
  try {
    await feed(handle, options.shouldContinue, parser.pushBytes);
  } finally {
    await handle.close();
  }
  return parser.finish();
}

async function feed(
  handle: OpenFile,
  shouldContinue: (() => boolean) | undefined,
  pushBytes: (bytes: Uint8Array) => Promise<void>,
): Promise<void> {
  checkWanted(shouldContinue);
  let next = handle.read(READ_BYTES);
  for (;;) {
    const bytes = await next;
    if (bytes.length === 0) return;
    checkWanted(shouldContinue);
    // It is on its way while this piece is worked on; a failure shows when its turn comes.
    next = handle.read(READ_BYTES);
    next.catch(() => {});
    await pushBytes(bytes);
  }
}

async function parseWhole<T>(
  options: Omit<XtreamJsonBatchOptions<T>, 'totalBytes'> & FileOptions,
  totalBytes: number,
): Promise<XtreamJsonParseSummary> {
  const { file, shouldContinue, onProgress } = options;
  onProgress?.({ bytesRead: 0, totalBytes, itemsParsed: 0 });
  const text = await file.readText();
  checkWanted(shouldContinue);
  const parsed: unknown = JSON.parse(text);
  const values = Array.isArray(parsed) ? parsed : [];
  const batches = new MappedBatches(options);
  await batches.addAll(values, 0, () => checkWanted(shouldContinue));
  await batches.flush();
  const progress = { bytesRead: totalBytes, totalBytes, itemsParsed: values.length };
  onProgress?.(progress);
  return { ...progress, itemsEmitted: batches.itemsEmitted };
}

export async function parseXtreamJsonArrayFile<T>(
  options: Omit<XtreamJsonParseOptions<T>, 'totalBytes'> & FileOptions,
): Promise<T[]> {
  const records: T[] = [];
  await parseXtreamJsonArrayFileBatched({
    ...options,
    onBatch: async (batch) => {
      for (const record of batch) records.push(record);
    },
  });
  return records;
}

export async function parseXtreamJsonArrayBytes<T>(
  options: Omit<XtreamJsonParseOptions<T>, 'totalBytes'> & { bytes: Uint8Array },
): Promise<T[]> {
  const { bytes } = options;
  const parser = createXtreamJsonArrayParser({ ...options, totalBytes: bytes.length });
  for (let start = 0; start < bytes.length; start += READ_BYTES) {
    await parser.pushBytes(bytes.subarray(start, start + READ_BYTES));
  }
  return parser.finish();
}

export async function parseXtreamJsonArrayReadableStream<T>(
  options: XtreamJsonParseOptions<T> & { stream: ReadableStream<Uint8Array> },
): Promise<T[]> {
  const parser = createXtreamJsonArrayParser(options);
  const reader = options.stream.getReader();
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return await parser.finish();
      if (value.length > 0) await parser.pushBytes(value);
    }
  } finally {
    reader.releaseLock();
  }
}
