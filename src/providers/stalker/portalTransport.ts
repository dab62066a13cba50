import { type HttpClient, type HttpReply, httpClient } from '../../native/httpClient';
import { StalkerProviderError } from './StalkerProviderError';

export type PortalFetch = HttpClient['request'];

/** Sends a GET. No more than the allowed number of bytes is ever held. */
export type PortalTransport = (
  url: string,
  request: { headers: Record<string, string>; signal: AbortSignal },
) => Promise<{ status: number; readText(): Promise<string> }>;

export function createPortalTransport(maxBytes: number, fetchImpl?: PortalFetch): PortalTransport {
  const checkSize = (bytes: number) => {
    if (bytes > maxBytes) throw new StalkerProviderError('limit', 'provider response too large');
  };
  if (fetchImpl) {
    return async (url, request) => {
      const reply = await fetchImpl(url, { method: 'GET', ...request });
      return { status: reply.status, readText: () => readBounded(reply, checkSize) };
    };
  }
  return async (url, request) => {
    const { status, body } = await httpClient.getBytes(url, {
      ...request,
      onHeaders: (_status, contentLength) => checkSize(Number(contentLength)),
      onBytes: checkSize,
    });
    return { status, readText: async () => new TextDecoder().decode(body) };
  };
}

async function readBounded(reply: HttpReply, checkSize: (bytes: number) => void): Promise<string> {
  if (!reply.body) {
    checkSize(Number(reply.headers.get('Content-Length')));
    const text = await reply.text();
    checkSize(new TextEncoder().encode(text).length);
    return text;
  }
  const reader = reply.body.getReader();
  const decoder = new TextDecoder();
  let received = 0;
  let decoded = '';
  try {
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return decoded + decoder.decode();
      received += value.length;
      checkSize(received);
      decoded += decoder.decode(value, { stream: true });
    }
  } catch (error) {
    reader.cancel(error).catch(() => {});
    throw error;
  }
}
