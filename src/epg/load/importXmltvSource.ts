import {
  isNativeXmltvPayloadTooLarge,
  MAX_NATIVE_XMLTV_STREAM_BYTES,
  parseContentLengthBytes,
} from '../../core/http/epgDownloadLimits';
import { fetchWithProxy, LARGE_PROVIDER_FETCH_TIMEOUT_MS } from '../../core/http/fetchWithProxy';
import { translationService } from '../../core/i18n/translationService';
import { logger } from '../../core/logging/logger';
import { type EpgSourceCache, getEpgSourceCache } from '../../library/guide/epgFreshness';
import type { HttpReply } from '../../native/httpClient';
import type { SqlDatabase } from '../../native/sqlEngine';
import { formatLibraryLoadByteCount } from '../../providers/formatLibraryLoadByteCount';
import type { LibraryLoadProgress } from '../../providers/libraryLoadTypes';
import { EpgHttpError } from '../EpgHttpError';
import { noCacheHeaders } from '../noCacheHeaders';
import {
  importXmltvStreamToEpgDatabase,
  type XmltvImportStats,
} from '../xmltv/importXmltvStreamToEpgDatabase';
import { isXtreamBatchIdentity } from '../xtream/xtreamBatchIdentity';
import type { EpgChannelScope } from './resolveNativeEpgSourceChannels';

export interface XmltvSource {
  url: string;
  /** Under this id lies the imported copy. */
  id: string;
  /** Its part of the whole load's progress. */
  baseProgress: number;
  progressSpan: number;
}

export interface XmltvSourceLoad {
  db: SqlDatabase;
  scope: EpgChannelScope;
  forceUpdate?: boolean;
  signal?: AbortSignal;
  shouldContinue(): boolean;
  report(progress: LibraryLoadProgress): void;
}

function conditionalHeaders(stored: EpgSourceCache): Record<string, string> {
  const { etag, lastModified } = stored;
  if (etag && !isXtreamBatchIdentity(etag)) return { 'If-None-Match': etag };
  return lastModified ? { 'If-Modified-Since': lastModified } : {};
}

/**
 * Unless they are asked for more, many servers of accounts tell of one day ahead: it would be over just before the next
 * load is due.
 */
const withAnotherDay = (url: string) =>
  /\/xmltv\.php\?username=/.test(url) && !url.includes('next_days=') ? `${url}&next_days=2` : url;

/** Gives the new document, or `null` when the imported copy is still good. */
async function requestDocument(source: XmltvSource, load: XmltvSourceLoad): Promise<HttpReply | null> {
  const { forceUpdate, signal } = load;
  const stored = await getEpgSourceCache(load.db, source.id);
  const request = (operationName: string, headers: Record<string, string>) =>
    fetchWithProxy(withAnotherDay(source.url), {
      headers,
      signal,
      timeoutMs: LARGE_PROVIDER_FETCH_TIMEOUT_MS,
      operationName,
    });

  let reply = await request('xmltv-stream', {
    ...noCacheHeaders(forceUpdate),
    ...(stored?.usable && !forceUpdate && conditionalHeaders(stored)),
  });
  if (reply.status === 304) {
    if (stored?.usable) return null;
    // A cache on the way knows the document; the guide here does not have it any more.
    reply = await request('xmltv-recover-cache', { 'Cache-Control': 'no-cache' });
  }
  if (!reply.ok) throw EpgHttpError.of(reply, translationService.t('serverError', { status: reply.status }));
  return reply;
}

/**
 * Brings the imported copy of one guide document up to date. The copy before makes room for the new one: when that fails, the
 * document is asked for whole the next time. What people see changes only when the profile's sources are published together.
 */
export async function importXmltvSource(
  source: XmltvSource,
  load: XmltvSourceLoad,
): Promise<'imported' | 'unchanged' | 'too-large'> {
  const reply = await requestDocument(source, load);
  if (!reply) return 'unchanged';
  const { baseProgress, progressSpan } = source;
  const { body, headers } = reply;
  const size = parseContentLengthBytes(headers.get('content-length'));
  const total = formatLibraryLoadByteCount(size ?? 0);
  try {
    if (isNativeXmltvPayloadTooLarge(size)) {
      const sizes = { bytes: size, maxBytes: MAX_NATIVE_XMLTV_STREAM_BYTES };
      logger.warn('[EPG] XMLTV payload is too large to stream safely; skipping EPG source', sizes);
      load.report({
        progress: baseProgress,
        stepProgress: 0,
        detailKey: 'libraryLoad.epgTooLarge',
        detailParams: { bytes: total, total: formatLibraryLoadByteCount(MAX_NATIVE_XMLTV_STREAM_BYTES) },
      });
      return 'too-large';
    }
    if (!body) throw new Error('XMLTV streaming response body is unavailable');
    load.report({
      progress: baseProgress,
      stepProgress: 0,
      detailKey: size ? 'libraryLoad.epgDownloadWithTotal' : 'libraryLoad.epgDownload',
      detailParams: { bytes: formatLibraryLoadByteCount(0), total },
    });

    const reportImport = (stats: XmltvImportStats, stepProgress: number, withBytes: boolean) =>
      load.report({
        progress: baseProgress + progressSpan * stepProgress,
        stepProgress,
        detailKey: withBytes ? 'libraryLoad.epgImportWithBytes' : 'libraryLoad.epgImport',
        detailParams: {
          programs: stats.importedPrograms,
          parsed: stats.parsedPrograms,
          bytes: formatLibraryLoadByteCount(stats.bytesRead),
          total: formatLibraryLoadByteCount(stats.totalBytes),
        },
      });
    const stats = await importXmltvStreamToEpgDatabase({
      db: load.db,
      providerId: source.id,
      stream: body,
      totalBytes: size ?? 0,
      // The whole library is the scope: the filter would only cost time and drop channels matched by hand.
      channels: load.scope.bootstrapped ? [] : load.scope.channels,
      clearExisting: true,
      signal: load.signal,
      shouldContinue: load.shouldContinue,
      validators: { etag: headers.get('etag'), lastModified: headers.get('last-modified') },
      onProgress: (each) =>
        reportImport(
          each,
          Math.min(1, each.bytesRead / (each.totalBytes || MAX_NATIVE_XMLTV_STREAM_BYTES)),
          each.totalBytes > 0,
        ),
    });
    reportImport(stats, 1, true);
    return 'imported';
  } finally {
    body?.cancel().catch(() => {});
  }
}
