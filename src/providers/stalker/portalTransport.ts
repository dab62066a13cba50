import { type HttpClient, httpClient } from '../../native/httpClient';
import { readTextWithin } from '../readTextWithin';
import { StalkerProviderError } from './StalkerProviderError';

export type PortalFetch = HttpClient['request'];

/** Sends a GET. No more than the allowed number of bytes is ever held. */
export type PortalTransport = (
  url: string,
  request: { headers: Record<string, string>; signal: AbortSignal; maxBytes?: number },
) => Promise<{ status: number; readText(): Promise<string> }>;

export function createPortalTransport(usualMaxBytes: number, fetchImpl?: PortalFetch): PortalTransport {
  const tooLarge = () => new StalkerProviderError('limit', 'provider response too large');
  if (fetchImpl) {
    return async (url, { maxBytes = usualMaxBytes, ...request }) => {
      const reply = await fetchImpl(url, { method: 'GET', ...request });
      return {
        status: reply.status,
        async readText() {
          const text = await readTextWithin(reply, maxBytes);
          if (text === null) throw tooLarge();
          return text;
        },
      };
    };
  }
  return async (url, { maxBytes = usualMaxBytes, ...request }) => {
    const checkSize = (bytes: number) => {
      if (bytes > maxBytes) throw tooLarge();
    };
    const { status, body } = await httpClient.getBytes(url, {
      ...request,
      onHeaders: (_status, contentLength) => checkSize(Number(contentLength)),
      onBytes: checkSize,
    });
    return { status, readText: async () => new TextDecoder().decode(body) };
  };
}
