import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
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
const SEND_MS = 10_000;
/** Several browsers' worth: a stranger must not fill this device with them, */
const MOST_CONNECTIONS = 64;
/** nor take the places of all others. No browser opens more to one server. */
const MOST_FROM_ONE_DEVICE = 8;
/** The page decides on each request, and has a television to show. */
const MOST_WITH_PAGE = 2;

interface OpenRequest {
  request: EditorRequest;
  response: ServerResponse;
  /** The address that it came from. */
  device: string;
  isClaimed: boolean;
  /** Runs once the page has heard of it. */
  timer?: NodeJS.Timeout;
}

interface EditorServerOptions {
  address: string;
  /** Holds the page, its script and its style. */
  pageDirectory: string;
  /** How long a browser may take to send a request. */
  sendMs?: number;
  onRequest(request: EditorRequest): void;
  onStopped(serverId: string): void;
}

/** One server on the home network, from the moment that the person opens it until anything closes it. */
export class EditorServer {
  readonly serverId = randomUUID();
  readonly #server;
  readonly #options: EditorServerOptions;
  readonly #connections = new Set<Socket>();
  /** In the order in which they came. */
  readonly #open = new Map<string, OpenRequest>();
  #host = '';

  constructor(options: EditorServerOptions) {
    const { sendMs = SEND_MS } = options;
    this.#options = options;
    this.#server = createServer(
      { maxHeaderSize: 32_768, requestTimeout: sendMs, connectionsCheckingInterval: sendMs / 10 },
      (request, response) => {
        this.#answer(request, response).catch(() => response.destroy());
      },
    );
  }

  /** Gives the address for the browser. */
  async start(): Promise<string> {
    const { address, onStopped } = this.#options;
    this.#server.maxConnections = MOST_CONNECTIONS;
    this.#server.on('connection', (socket) => this.#admit(socket));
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
    // One by one, the page would hear of those that wait.
    for (const { timer } of this.#open.values()) clearTimeout(timer);
    this.#open.clear();
    this.#server.close();
    this.#server.closeAllConnections();
  }

  #admit(socket: Socket): void {
    const { remoteAddress } = socket;
    const own = [...this.#connections].filter((each) => each.remoteAddress === remoteAddress);
    if (own.length === MOST_FROM_ONE_DEVICE) {
      socket.destroy();
      return;
    }
    this.#connections.add(socket);
    socket.once('close', () => this.#connections.delete(socket));
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { remoteAddress: device = '' } = request.socket;
    // It waits behind another answer: no browser asks again on a connection before it has that.
    if (!response.socket) {
      request.socket.destroy();
      return;
    }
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
      request: { serverId: this.serverId, requestId, ...read },
      response,
      device,
      isClaimed: false,
    });
    response.on('close', () => this.#forget(requestId));
    this.#tellPage(device);
  }

  #tellPage(device: string): void {
    const first = [...this.#open.values()].filter((each) => each.device === device).slice(0, MOST_WITH_PAGE);
    for (const open of first) {
      if (open.timer) continue;
      open.timer = this.#expireAfter(open.request.requestId, CLAIM_MS);
      this.#options.onRequest(open.request);
    }
  }

  #expireAfter(requestId: string, ms: number): NodeJS.Timeout {
    return setTimeout(() => {
      const open = this.#open.get(requestId);
      this.#forget(requestId);
      open?.response.destroy();
    }, ms).unref();
  }

  #forget(requestId: string): void {
    const open = this.#open.get(requestId);
    if (!open) return;
    clearTimeout(open.timer);
    this.#open.delete(requestId);
    this.#tellPage(open.device);
  }
}
