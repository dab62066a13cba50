import { nativeModule } from './nativeModules';

/**
 * Many servers lock out a household that asks them too often. Questions to a player API wait until their server has had
 * its rests. So does "later", behind all that somebody waits for.
 */
export type HttpTurn = 'later';

export interface HttpRequestOptions {
  method?: 'GET' | 'HEAD' | 'POST' | 'PATCH' | 'DELETE';
  headers?: Record<string, string>;
  body?: string;
  redirect?: 'follow' | 'manual';
  turn?: HttpTurn;
  signal?: AbortSignal;
}

export interface HttpReply {
  ok: boolean;
  status: number;
  /** The final address. */
  url: string;
  headers: { get(name: string): string | null };
  body: ReadableStream<Uint8Array> | null;
  text(): Promise<string>;
  json(): Promise<unknown>;
}

export interface BoundedBytesOptions {
  headers: Record<string, string>;
  signal: AbortSignal;
  /**
   * False: login and cookies stay behind when a redirect leads to another host. A portal that sends its devices on
   * to another server has their identity already.
   */
  keepsIdentity?: boolean;
  /** An exception thrown in a callback aborts the request and becomes its rejection. */
  onHeaders(status: number, contentLength: string | null): void;
  onBytes(received: number): void;
}

export interface BoundedBytesReply {
  status: number;
  /** One "name: value" a line. */
  rawHeaders: string;
  body: Uint8Array;
}

/** Every status resolves; only transport failures and aborts reject. Headers go out as they are given. */
export interface HttpClient {
  request(url: string, options?: HttpRequestOptions): Promise<HttpReply>;
  getBytes(url: string, options: BoundedBytesOptions): Promise<BoundedBytesReply>;
}

export const httpClient = nativeModule('httpClient');
