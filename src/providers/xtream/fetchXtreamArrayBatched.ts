import { parseContentLengthBytes } from '../../core/http/epgDownloadLimits';
import { getProviderRequestHeaders } from '../../core/http/fetchProviderUrl';
import {
  type FetchWithProxyOptions,
  fetchWithProxy,
  MEDIUM_PROVIDER_FETCH_TIMEOUT_MS,
} from '../../core/http/fetchWithProxy';
import { translationService } from '../../core/i18n/translationService';
import { logger } from '../../core/logging/logger';
import { createShouldContinue } from '../../core/timing/createShouldContinue';
import { delay } from '../../core/timing/delay';
import type { LibrarySection } from '../../library/libraryTypes';
import {
  downloadXtreamJsonToTempFile,
  parseXtreamJsonArrayFileBatched,
} from '../json/parseXtreamJsonArrayFile';
import { toJsonList } from '../json/toJsonList';
import { type MapJsonItem, MappedBatches } from '../json/xtreamJsonArrayParser';
import { isJsonObject } from '../jsonObject';
import { readTextWithin } from '../readTextWithin';
import { buildXtreamCategorySlicePlan, XTREAM_CATEGORY_FETCH_SLICE_SIZE } from './categorySlicePlan';
import type { ListSizeProbe } from './ListSizeProbe';
import type { EmitXtreamProgress, XtreamSectionProgress } from './xtreamProgress';

/** 24 MiB: a reply up to this size is parsed in one go. */
const WHOLE_LIST_MAX_BYTES = 25_165_824;
/**
 * Only a whole text tells an empty list from a message in its place, and both are short. A longer file is parsed piece by
 * piece, which takes half of the memory.
 */
const WHOLE_FILE_MAX_BYTES = 1_048_576;
const BATCH_SIZE = 5000;
const CATEGORY_WORKERS = 4;
/** Many small requests at once look like an attack to some servers. */
const CATEGORY_PAUSE_MS = 100;
const SLICE_PAUSE_MS = 250;
const FILTERED_SHARE = 0.8;
/** Leaves room for the records of each category between two category positions. */
const ORDER_STEP = 1_000_000;
const USUAL_BYTES: Record<LibrarySection, number> = {
  live: 25_165_824,
  vod: 100_663_296,
  series: 50_331_648,
};

export interface XtreamArrayFetch<T> {
  url: string;
  label: LibrarySection;
  mapItem: MapJsonItem<T>;
  onBatch(records: T[]): Promise<unknown>;
  categoryIds?: readonly string[];
  fetchOptions?: FetchWithProxyOptions;
  /** One for all lists of a load. */
  sizeProbe: ListSizeProbe;
  section: XtreamSectionProgress;
  emitXtreamProgress: EmitXtreamProgress;
}

/** Gives the number of records handed on. */
export async function emitMappedJsonArrayBatches<T>(
  values: readonly unknown[],
  mapItem: MapJsonItem<T>,
  onBatch: (records: T[]) => Promise<unknown>,
  firstIndex = 0,
  signal?: AbortSignal,
): Promise<number> {
  const shouldContinue = createShouldContinue({ signal });
  const batches = new MappedBatches({ mapItem, onBatch, shouldContinue, batchSize: BATCH_SIZE });
  await batches.addAll(values, firstIndex);
  await batches.flush();
  return batches.itemsEmitted;
}

/** Writes one batch at a time, in the order of the calls; a failed write holds up no later one. */
function createOrderedWriter<T>(write: (records: T[]) => Promise<unknown>) {
  let last: Promise<unknown> = Promise.resolve();
  return (records: T[]) => {
    const written = last.then(() => write(records));
    last = written.catch(() => {});
    return written;
  };
}

async function requestList(
  url: string,
  fetchOptions: FetchWithProxyOptions | undefined,
  operationName: string,
) {
  const reply = await fetchWithProxy(url, {
    ...fetchOptions,
    timeoutMs: MEDIUM_PROVIDER_FETCH_TIMEOUT_MS,
    operationName,
  });
  if (reply.ok) return reply;
  reply.body?.cancel().catch(() => {});
  throw new Error(translationService.t('serverError', { status: reply.status }));
}

/** A server that ignores the filter sends its whole list for every category. */
function checkFilter(values: readonly unknown[], categoryId: string, label: string): void {
  const named = values.filter((value) => isJsonObject(value) && (value.category_id ?? null) !== null);
  const matching = named.filter(
    (value) => String((value as { category_id: unknown }).category_id) === categoryId,
  );
  if (matching.length < named.length * FILTERED_SHARE) {
    throw new Error(`Xtream category filter ignored for ${label}`);
  }
}

/** Asks for each category on its own, four at a time. A failure ends them all: the whole list is asked for then. */
async function fetchByCategory<T>(
  fetch: XtreamArrayFetch<T>,
  categoryIds: readonly string[],
  write: (records: T[]) => Promise<unknown>,
): Promise<number> {
  const { url, label, mapItem, section, emitXtreamProgress } = fetch;
  const stop = new AbortController();
  const ofLoad = fetch.fetchOptions?.signal;
  const signal = ofLoad ? AbortSignal.any([ofLoad, stop.signal]) : stop.signal;
  const fetchOptions: FetchWithProxyOptions = { ...fetch.fetchOptions, signal, turn: 'later' };
  let next = 1;
  let done = 0;
  let bytes = 0;
  let records = 0;
  const shouldContinue = createShouldContinue({ signal });
  const batches = new MappedBatches({ mapItem, onBatch: write, shouldContinue, batchSize: BATCH_SIZE });

  async function takeCategory(position: number): Promise<void> {
    const categoryId = categoryIds[position]!;
    if (position > 0) {
      const isSliceStart = position % XTREAM_CATEGORY_FETCH_SLICE_SIZE === 0;
      await delay(CATEGORY_PAUSE_MS + (isSliceStart ? SLICE_PAUSE_MS : 0), signal);
    }
    const address = `${url}${url.includes('?') ? '&' : '?'}category_id=${encodeURIComponent(categoryId)}`;
    const reply = await requestList(address, fetchOptions, `xtream-${label}-category`);
    const text = await readTextWithin(reply, WHOLE_LIST_MAX_BYTES);
    if (text === null) throw new Error(`Xtream category reply too large for ${label}`);
    const values = toJsonList(JSON.parse(text));
    checkFilter(values, categoryId, label);
    bytes += parseContentLengthBytes(reply.headers.get('content-length')) ?? 0;
    await batches.addAll(values, position * ORDER_STEP);
    signal.throwIfAborted();
    done += 1;
    records += values.length;
    emitXtreamProgress(section, 'parse', done / categoryIds.length, bytes, undefined, records);
  }

  async function work(): Promise<void> {
    while (next < categoryIds.length) {
      next += 1;
      await takeCategory(next - 1);
    }
  }

  try {
    // A server that refuses the first would refuse the others as well.
    await takeCategory(0);
    await Promise.all(Array.from({ length: CATEGORY_WORKERS }, work));
  } catch (error) {
    stop.abort();
    throw error;
  }
  await batches.flush();
  return batches.itemsEmitted;
}

/** A long list goes through a file, so that it is never in memory as a whole. */
async function fetchThroughFile<T>(
  fetch: XtreamArrayFetch<T>,
  write: (records: T[]) => Promise<unknown>,
): Promise<number> {
  const { url, label, mapItem, fetchOptions, section, emitXtreamProgress } = fetch;
  const headers = getProviderRequestHeaders(fetchOptions);
  const onProgress = ({ bytesWritten, totalBytes }: { bytesWritten: number; totalBytes: number }) => {
    const fraction =
      totalBytes > 0
        ? Math.min(0.5, (0.5 * bytesWritten) / totalBytes)
        : Math.min(0.45, 0.5 * Math.min(0.98, 1 - Math.exp(-bytesWritten / USUAL_BYTES[label])));
    emitXtreamProgress(section, 'download', fraction, bytesWritten, totalBytes > 0 ? totalBytes : undefined);
  };
  const file = await downloadXtreamJsonToTempFile(url, headers, onProgress, fetchOptions?.signal);
  try {
    // No list is something else than an empty one, which would take the place of the stored items.
    if (file.size === 0) throw new Error(`Xtream server sent nothing for ${label}`);
    emitXtreamProgress(section, 'download', 0.5, file.size ?? 0, file.size ?? 0);
    const summary = await parseXtreamJsonArrayFileBatched({
      file,
      mapItem,
      onBatch: write,
      shouldContinue: createShouldContinue({ signal: fetchOptions?.signal }),
      batchSize: BATCH_SIZE,
      fullFileParseMaxBytes: WHOLE_FILE_MAX_BYTES,
      onProgress: ({ bytesRead, totalBytes, itemsParsed }) => {
        const fraction = totalBytes > 0 ? 0.5 + Math.min(0.5, (0.5 * bytesRead) / totalBytes) : 0.5;
        emitXtreamProgress(section, 'parse', fraction, bytesRead, totalBytes, itemsParsed);
      },
    });
    return summary.itemsEmitted;
  } finally {
    await file.delete().catch(() => {});
  }
}

/** Reads a stream list the way its size asks for and gives the number of records handed on. */
export async function fetchXtreamArrayBatched<T>(fetch: XtreamArrayFetch<T>): Promise<number> {
  const { url, label, mapItem, fetchOptions, section, emitXtreamProgress, sizeProbe } = fetch;
  const write = createOrderedWriter(fetch.onBatch);
  const size = await sizeProbe.read(url, label, fetchOptions);

  // Most servers answer the question for the size with nothing at all, and take minutes to write a long list.
  if (size && size <= WHOLE_LIST_MAX_BYTES) {
    const reply = await requestList(url, fetchOptions, `xtream-${label}`);
    emitXtreamProgress(section, 'download', 0.5, size, size);
    const text = await readTextWithin(reply, WHOLE_LIST_MAX_BYTES);
    // Many servers tell a length without having written the list.
    if (text !== null) {
      const values = toJsonList(JSON.parse(text));
      const records = await emitMappedJsonArrayBatches(values, mapItem, write, 0, fetchOptions?.signal);
      emitXtreamProgress(section, 'parse', 1, size, size, records);
      return records;
    }
  }

  const plan = buildXtreamCategorySlicePlan(fetch.categoryIds ?? []);
  if (size === undefined && plan.slices.length > 0 && label !== 'live') {
    try {
      return await fetchByCategory(fetch, plan.categoryIds, write);
    } catch (error) {
      fetchOptions?.signal?.throwIfAborted();
      logger.warn(`[Xtream] Category import failed for ${label}; retrying full list parser`, error);
    }
  }
  return fetchThroughFile(fetch, write);
}
