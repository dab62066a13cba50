import { parseContentLengthBytes } from '../../core/http/epgDownloadLimits';
import {
  type FetchWithProxyOptions,
  fetchWithProxy,
  MEDIUM_PROVIDER_FETCH_TIMEOUT_MS,
} from '../../core/http/fetchWithProxy';
import { logger } from '../../core/logging/logger';

/** Asks a server how long its lists are. One that does not answer such questions is asked once: each takes half a minute. */
export class ListSizeProbe {
  #hasFailed = false;

  async read(url: string, label: string, fetchOptions?: FetchWithProxyOptions): Promise<number | undefined> {
    if (this.#hasFailed) return undefined;
    try {
      const reply = await fetchWithProxy(url, {
        ...fetchOptions,
        method: 'HEAD',
        retries: 0,
        timeoutMs: MEDIUM_PROVIDER_FETCH_TIMEOUT_MS,
        operationName: `xtream-${label}-head`,
      });
      return reply.ok ? parseContentLengthBytes(reply.headers.get('content-length')) : undefined;
    } catch (error) {
      fetchOptions?.signal?.throwIfAborted();
      this.#hasFailed = true;
      logger.warn(`[Xtream] Failed to check ${label} stream list size before native JSON import`, error);
      return undefined;
    }
  }
}
