import type { HttpClient, HttpReply, HttpRequestOptions } from '../httpClient';

/** What the host keeps of a body until all of it is there. */
export interface LongBody {
  add(piece: string): Promise<void>;
  request(url: string, options: HttpRequestOptions): Promise<HttpReply>;
  close(): Promise<void>;
}

const PIECE_LENGTH = 65_536;

/** Hands a body of megabytes over in pieces: written at once, it would hold up keys and drawing. */
export function withLongBodies(client: HttpClient & { startBody(): Promise<LongBody> }): HttpClient {
  return {
    ...client,
    async request(url, options = {}) {
      const { body = '', ...others } = options;
      if (body.length <= PIECE_LENGTH) return client.request(url, options);
      const longBody = await client.startBody();
      for (let start = 0; start < body.length; start += PIECE_LENGTH) {
        await longBody.add(body.slice(start, start + PIECE_LENGTH));
      }
      return longBody.request(url, others).finally(() => {
        longBody.close().catch(() => {});
      });
    },
  };
}
