import type { IncomingMessage, ServerResponse } from 'node:http';

/** What the server does wrong for the requests whose address contains `match`. */
export interface Misbehaviour {
  match: string;
  method?: string;
  /** Only for addresses that are longer. */
  longerThan?: number;
  /** How many requests it holds for; without it, until it is taken back. */
  times?: number;
  delayMs?: number;
  /** Holds each reply until then. */
  until?(): Promise<void>;
  /** Accepts the request and never answers. */
  silent?: boolean;
  /** Ends the connection without an answer. */
  hangUp?: boolean;
  status?: number;
  headers?: Record<string, string>;
  body?: string;
  redirectTo?: string;
  /** Redirects to the same path of this server. */
  movedTo?: string;
  /** Sends the right reply without its length. */
  withoutLength?: boolean;
  /** Breaks the connection after so many bytes of the right reply. */
  breakAfter?: number;
  /** Ends the right reply after so many bytes as if it were whole. */
  truncateAfter?: number;
  /** Sends blanks after the right reply until so many bytes are out, without telling their number. */
  padTo?: number;
  /** Changes the value of the right JSON reply. */
  // biome-ignore lint/suspicious/noExplicitAny: each test knows the reply that it changes
  change?(reply: any, query: URLSearchParams): void;
}

/** What a server does wrong at the moment. */
export class Misbehaviours {
  #rules: Misbehaviour[] = [];

  add(rules: readonly Misbehaviour[]): void {
    this.#rules.push(...rules.map((rule) => ({ ...rule })));
  }

  clear(): void {
    this.#rules = [];
  }

  /** Follows the first rule for the request; true when that has its answer. */
  async meet(request: IncomingMessage, response: ServerResponse): Promise<boolean> {
    const { url: path = '', method } = request;
    const rule = this.#rules.find(
      (each) =>
        path.includes(each.match) &&
        path.length > (each.longerThan ?? 0) &&
        (each.method ?? method) === method,
    );
    if (!rule) return false;
    if (rule.times !== undefined) {
      rule.times -= 1;
      if (rule.times <= 0) this.#rules = this.#rules.filter((each) => each !== rule);
    }
    return misbehave(rule, request, response);
  }
}

async function misbehave(
  rule: Misbehaviour,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<boolean> {
  if (rule.delayMs) await new Promise((resolve) => setTimeout(resolve, rule.delayMs));
  await rule.until?.();
  if (rule.silent) return true;
  if (rule.hangUp) {
    request.socket.destroy();
    return true;
  }
  const target = rule.redirectTo ?? (rule.movedTo && rule.movedTo + request.url);
  if (target) {
    response.writeHead(rule.status ?? 302, { Location: target, ...rule.headers }).end();
    return true;
  }
  if (rule.status !== undefined || rule.body !== undefined) {
    response
      .writeHead(rule.status ?? 200, rule.headers)
      .end(request.method === 'HEAD' ? undefined : rule.body);
    return true;
  }
  const { change, padTo } = rule;
  if (change || padTo) {
    rewriteBody(response, (body) => {
      if (!change) return Buffer.concat([body, Buffer.alloc(Math.max(0, (padTo ?? 0) - body.length), ' ')]);
      const value = JSON.parse(body.toString());
      change(value, new URLSearchParams(request.url));
      return Buffer.from(JSON.stringify(value));
    });
  }
  const limit = rule.breakAfter ?? rule.truncateAfter;
  if (rule.withoutLength || change || padTo || limit !== undefined) withoutLength(response);
  if (limit !== undefined) cutAfter(response, limit, rule.breakAfter !== undefined);
  return false;
}

function rewriteBody(response: ServerResponse, rewrite: (body: Buffer) => Buffer): void {
  const end = response.end.bind(response) as (body?: Buffer) => ServerResponse;
  response.end = ((body?: string | Buffer) =>
    body === undefined ? end() : end(rewrite(Buffer.from(body as string)))) as typeof response.end;
}

function withoutLength(response: ServerResponse): void {
  const writeHead = response.writeHead.bind(response) as (status: number, headers?: object) => ServerResponse;
  response.writeHead = ((status: number, headers: Record<string, unknown> = {}) => {
    const { 'Content-Length': _, ...rest } = headers;
    return writeHead(status, rest);
  }) as typeof response.writeHead;
}

function cutAfter(response: ServerResponse, limit: number, breakConnection: boolean): void {
  const write = response.write.bind(response) as (piece: Buffer) => boolean;
  const end = response.end.bind(response) as () => ServerResponse;
  let left = limit;
  const take = (piece: unknown) => {
    if (response.writableEnded || response.destroyed) return true;
    const bytes = Buffer.from(piece as string);
    const part = bytes.subarray(0, left);
    left -= part.length;
    const flowing = write(part);
    if (left === 0) {
      // What was written must reach the reader before the connection goes.
      if (breakConnection) setImmediate(() => response.destroy());
      else end();
    }
    return flowing;
  };
  response.write = take as typeof response.write;
  response.end = ((piece?: unknown) => {
    if (piece) take(piece);
    if (left > 0) end();
    return response;
  }) as typeof response.end;
}
