import { once } from 'node:events';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type WebSocket, WebSocketServer } from 'ws';
import { SIGN_PATH } from '../../src/native/host/greeting';
import { createGate } from './createGate';
import { servePage } from './servePage';

type Answer = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

export interface ServerOptions {
  port: number;
  /** Another one after an update. */
  pageDirectory(): string;
  /** Answers by the first part of the path, for what is no file of the page. */
  routes: Record<string, Answer>;
  onPage(socket: WebSocket): void;
}

const OPENING_PATH = '/open';

// Players fetch scripts of their own as blobs; everything else comes from this host. react-native-web writes its
// style sheet into the page.
const contentSecurityPolicy = (pictureOrigin: string) =>
  [
    "default-src 'self'",
    "style-src 'self' 'unsafe-inline'",
    `img-src 'self' ${pictureOrigin} data: blob:`,
    // Players make an empty text track of an address that holds it.
    "media-src 'self' blob: data:",
    "worker-src 'self' blob:",
    "object-src 'none'",
    "base-uri 'none'",
    "form-action 'none'",
    "frame-ancestors 'none'",
  ].join('; ');

export async function startServer({ port, pageDirectory, routes, onPage }: ServerOptions) {
  const server = createServer((request, response) => {
    answer(request, response).catch(() => response.destroy());
  });
  server.listen(port, '127.0.0.1');
  await once(server, 'listening');
  const { port: ownPort } = server.address() as AddressInfo;
  const gate = createGate(ownPort);
  const securityPolicy = contentSecurityPolicy(gate.pictureOrigin);
  // A value of the key-value store or a text file travels in one message.
  const sockets = new WebSocketServer({
    noServer: true,
    skipUTF8Validation: true,
    maxPayload: 512 * 1024 * 1024,
  });

  server.on('upgrade', (request, socket, head) => {
    // Whoever asks may be gone before the answer, and an error that nobody hears of would end the host.
    socket.on('error', () => {});
    if (request.headers.origin === undefined || !gate.admits(request)) {
      socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n');
      return;
    }
    sockets.handleUpgrade(request, socket, head, onPage);
  });

  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://host');
    response.setHeader('Content-Security-Policy', securityPolicy);
    response.setHeader('X-Content-Type-Options', 'nosniff');
    response.setHeader('Referrer-Policy', 'no-referrer');
    response.setHeader('Cross-Origin-Resource-Policy', 'same-origin');
    // Lets our page ask under the name for pictures, and no other page.
    response.setHeader('Access-Control-Allow-Origin', gate.origin);
    response.setHeader('Access-Control-Allow-Credentials', 'true');
    if (pathname === OPENING_PATH && gate.isOurs(request) && gate.takesWord(searchParams.get('word') ?? '')) {
      // The page opens from here and not by a redirect: after a click in another site's page, the browser would
      // hold the new cookie back.
      response.writeHead(200, {
        'Set-Cookie': gate.cookie,
        'Content-Type': 'text/html',
        'Cache-Control': 'no-store',
      });
      response.end(
        // The browser would ask for an icon of this page, too, and complain that there is none.
        '<!doctype html><link rel="icon" href="data:,"><meta http-equiv="refresh" content="0;url=/"><body style="background:#000">',
      );
    } else if (!gate.admits(request)) {
      response.writeHead(403, { 'Content-Type': 'text/plain; charset=utf-8' });
      response.end('This page opens by the address that "npm start" shows.');
    } else if (request.method !== 'GET' && request.method !== 'HEAD') {
      response.writeHead(405).end();
    } else if (pathname === SIGN_PATH) {
      response.writeHead(200, { 'Content-Type': 'text/plain', 'Cache-Control': 'no-store' }).end(gate.sign);
    } else {
      const [area = ''] = /^\/[^/]*/.exec(pathname) ?? [];
      const route = Object.hasOwn(routes, area) ? routes[area] : undefined;
      await (route
        ? route(request, response)
        : servePage(pageDirectory(), decodeURIComponent(pathname), response));
    }
  }

  return {
    origin: gate.origin,
    newOpeningAddress: (onUse?: () => void) => `${gate.origin}${OPENING_PATH}?word=${gate.newWord(onUse)}`,
    async close() {
      for (const socket of sockets.clients) socket.terminate();
      server.closeAllConnections();
      server.close();
      await once(server, 'close');
    },
  };
}
