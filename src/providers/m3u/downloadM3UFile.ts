import { getProviderRequestHeaders } from '../../core/http/fetchProviderUrl';
import { FIRST_BYTE_TIMEOUT_MS, LARGE_PROVIDER_FETCH_TIMEOUT_MS } from '../../core/http/fetchWithProxy';
import { FetchWithProxyTimeoutError } from '../../core/http/fetchWithProxyErrors';
import { translationService } from '../../core/i18n/translationService';
import { clock } from '../../native/clock';
import { type CacheFile, downloadToCacheFile } from '../cacheFile';
import { M3UResponseStreamError } from './M3UResponseStreamError';

/** 128 MiB. */
export const MAX_M3U_BYTES = 134_217_728;

/** Downloads a playlist into the cache directory. Once it has begun, it may take its time, but not stand still for a minute. */
export async function downloadNativeM3UFile(
  url: string,
  request: { headers?: Record<string, string> },
  signal?: AbortSignal,
): Promise<CacheFile> {
  const stop = new AbortController();
  let stopTimer = () => {};
  const awaitBytes = (limitMs: number, failure: Error) => {
    stopTimer();
    stopTimer = clock.setTimer(() => stop.abort(failure), limitMs);
  };
  awaitBytes(FIRST_BYTE_TIMEOUT_MS, new FetchWithProxyTimeoutError(FIRST_BYTE_TIMEOUT_MS, 'm3u', undefined));
  try {
    return await downloadToCacheFile(
      url,
      {
        folder: 'm3u-imports',
        prefix: 'm3u',
        extension: '.playlist',
        maxBytes: MAX_M3U_BYTES,
        createSizeError: () => new M3UResponseStreamError('response-too-large'),
      },
      {
        headers: getProviderRequestHeaders(request),
        signal: signal ? AbortSignal.any([signal, stop.signal]) : stop.signal,
        onProgress: () =>
          awaitBytes(LARGE_PROVIDER_FETCH_TIMEOUT_MS, new Error(translationService.t('m3uDownloadError'))),
      },
    );
  } finally {
    stopTimer();
  }
}
