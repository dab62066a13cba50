import type { HttpReply } from './httpClient';

export interface HttpReplyHead {
  status: number;
  url: string;
  /** Each name once. */
  headers: Iterable<readonly [name: string, value: string]>;
}

/** A reply with all its headers, for whoever passes it on. */
export interface StreamedHttpReply extends HttpReply {
  headers: HttpReply['headers'] & Iterable<[name: string, value: string]>;
}

/** The reply as callers read it, over a stream that is pulled piece by piece. */
export function createHttpReply(
  head: HttpReplyHead,
  body: ReadableStream<Uint8Array> | null,
): StreamedHttpReply {
  const headers = new Map(Array.from(head.headers, ([name, value]) => [name.toLowerCase(), value]));

  // The reader is never released: a second reading rejects instead of finding an empty text.
  async function text(): Promise<string> {
    if (!body) return '';
    const decoder = new TextDecoder();
    const reader = body.getReader();
    let result = '';
    for (;;) {
      const { done, value } = await reader.read();
      if (done) return result + decoder.decode();
      result += decoder.decode(value, { stream: true });
    }
  }

  return {
    ok: head.status >= 200 && head.status <= 299,
    status: head.status,
    url: head.url,
    headers: {
      get: (name) => headers.get(name.toLowerCase()) ?? null,
      [Symbol.iterator]: () => headers[Symbol.iterator](),
    },
    body,
    text,
    json: async () => JSON.parse(await text()),
  };
}
