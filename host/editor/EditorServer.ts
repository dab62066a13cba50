import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { EDITOR_SECURITY_HEADERS } from '../../src/native/editorSecurityHeaders';
import type { EditorReply, EditorRequest } from '../../src/native/libraryEditorModule';
import { readEditorRequest, refuse } from './readEditorRequest';

/** By their paths: what the browser needs before it may ask anything. */
const ASSETS: Record<string, { file: string; type: string }> = {
  '/': { file: 'index.html', type: 'text/html; charset=utf-8' },
  '/editor.js': { file: 'editor.js', type: 'text/javascript; charset=utf-8' },
  '/editor.css': { file: 'editor.css', type: 'text/css; charset=utf-8' },
};

const CLAIM_MS = 5_000;
const ANSWER_MS = 30_000;
/** Several browsers' worth: a stranger must not fill this device with them. */
const MOST_CONNECTIONS = 64;

interface OpenRequest {
  response: ServerResponse;
  isClaimed: boolean;
  timer: NodeJS.Timeout;
}

interface EditorServerOptions {
  address: string;
  /** Holds the page, its script and its style. */
  pageDirectory: string;
  onRequest(request: EditorRequest): void;
  onStopped(serverId: string): void;
}

/** One server on the home network, from the moment that the person opens it until anything closes it. */
export class EditorServer {
  readonly serverId = randomUUID();
  readonly #server = createServer({ maxHeaderSize: 32_768 }, (request, response) => {
    this.#answer(request, response).catch(() => response.destroy());
  });
  readonly #options: EditorServerOptions;
  readonly #open = new Map<string, OpenRequest>();
  #host = '';

  constructor(options: EditorServerOptions) {
    this.#options = options;
  }

  /** Gives the address for the browser. */
  async start(): Promise<string> {
    const { address, onStopped } = this.#options;
    this.#server.maxConnections = MOST_CONNECTIONS;
    this.#server.listen(0, address);
    await once(this.#server, 'listening');
    this.#server.on('error', () => this.stop());
    this.#server.once('close', () => onStopped(this.serverId));
    this.#host = `${address}:${(this.#server.address() as AddressInfo).port}`;
    return `http://${this.#host}`;
  }

  claim(requestId: string): boolean {
    const open = this.#open.get(requestId);
    if (!open || open.isClaimed) return false;
    open.isClaimed = true;
    clearTimeout(open.timer);
    open.timer = this.#expireAfter(requestId, ANSWER_MS);
    return true;
  }

  respond(requestId: string, reply: EditorReply | null): void {
    const open = this.#open.get(requestId);
    if (!open?.isClaimed) return;
    this.#forget(requestId);
    if (reply) open.response.writeHead(reply.status, reply.headers).end(reply.body);
    else open.response.destroy();
  }

  stop(): void {
    for (const [requestId, { response }] of this.#open) {
      this.#forget(requestId);
      response.destroy();
    }
    this.#server.close();
    this.#server.closeAllConnections();
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const read = await readEditorRequest(request, this.#host);
    if ('refusal' in read) return refuse(response, ...read.refusal);
    const asset = request.method === 'GET' && Object.hasOwn(ASSETS, read.path) && ASSETS[read.path];
    if (asset) {
      const bytes = await readFile(join(this.#options.pageDirectory, asset.file));
      response.writeHead(200, { ...EDITOR_SECURITY_HEADERS, 'Content-Type': asset.type }).end(bytes);
      return;
    }
    const requestId = randomUUID();
    this.#open.set(requestId, {
      response,
      isClaimed: false,
      timer: this.#expireAfter(requestId, CLAIM_MS),
    });
    response.on('close', () => this.#forget(requestId));
    this.#options.onRequest({ serverId: this.serverId, requestId, ...read });
  }

  #expireAfter(requestId: string, ms: number): NodeJS.Timeout {
    return setTimeout(() => {
      const open = this.#open.get(requestId);
      this.#forget(requestId);
      open?.response.destroy();
    }, ms).unref();
  }

  #forget(requestId: string): void {
    clearTimeout(this.#open.get(requestId)?.timer);
    this.#open.delete(requestId);
  }
}
