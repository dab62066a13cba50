/*
 * Downloads a list into a cache file and turns such a file into mapped batches. A file of known
 * size up to the limit is read and parsed in one go; a larger one, or one of unknown size, goes
 * piece by piece through the batch parser. Both ways hand records to onBatch and end in the same
 * kind of summary.
 */
import type { OpenFile } from '../../native/fileStore';
import { type CacheFile, downloadToCacheFile } from '../cacheFile';
import { toJsonList } from './toJsonList';
import {
  createXtreamJsonArrayBatchParser,
  MappedBatches,
  throwIfStopped,
  type XtreamJsonBatchOptions,
  type XtreamJsonParseSummary,
} from './xtreamJsonArrayParser';

/** 1 GiB. */
const MAX_LIST_BYTES = 1_073_741_824;
/** A longer text gets memory of its own from the system each time: on a busy computer, parsing takes twice as long. */
const READ_BYTES = 65_536;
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
    {
      folder: 'xtream-json-imports',
      prefix: 'xtream',
      extension: '.json',
      maxBytes: MAX_LIST_BYTES,
      createSizeError: () => new Error('Xtream list exceeds the byte limit'),
    },
    { headers, onProgress, signal },
  );
}

export async function parseXtreamJsonArrayFileBatched<T>(
  options: Omit<XtreamJsonBatchOptions<T>, 'totalBytes'> & FileOptions,
): Promise<XtreamJsonParseSummary> {
  const { file, fullFileParseMaxBytes = FULL_FILE_PARSE_MAX_BYTES } = options;
  const totalBytes = Math.max(0, file.size ?? 0);
  // An unknown size counts as 0 and takes the piecewise way. There an empty file gives a summary
  // of zeros, where JSON.parse would throw on the empty text.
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
  throwIfStopped(shouldContinue);
  let next = handle.read(READ_BYTES);
  for (;;) {
    const bytes = await next;
    // An empty piece marks the end of the file.
    if (bytes.length === 0) return;
    throwIfStopped(shouldContinue);
    // It is on its way while this piece is worked on; a failure shows when its turn comes.
    next = handle.read(READ_BYTES);
    // Marks a failure of this read as handled while pushBytes still runs, or when pushBytes throws
    // and the read is not awaited any more. Awaiting next still throws it.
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
  throwIfStopped(shouldContinue);
  // A message in place of a list throws here, before a record is handed on.
  const values = toJsonList(JSON.parse(text));
  const batches = new MappedBatches(options);
  await batches.addAll(values, 0);
  // Hands on the last, partly filled batch; itemsEmitted is complete only after this.
  await batches.flush();
  const progress = { bytesRead: totalBytes, totalBytes, itemsParsed: values.length };
  onProgress?.(progress);
  return { ...progress, itemsEmitted: batches.itemsEmitted };
}
