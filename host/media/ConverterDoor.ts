import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { answerPlayer } from './answerPlayer';
import { answerPieces } from './hls/answerPieces';
import { PieceTimes } from './hls/PieceTimes';
import type { RelayedSource } from './RelayedSource';
import type { ProcessAccess } from './RelaySource';

/** No such computer exists: only this door leads there. */
const HOST = 'relay';
const USER = 'converter';
const LIST = /\.m3u8(\?|$)/;

/** Where processes of our own read what the relay has opened. They come with a word that their environment holds. */
export class ConverterDoor {
  readonly #guests = new Map<string, { source: RelayedSource; times: PieceTimes }>();
  #server: Promise<Server> | null = null;

  async letIn(source: RelayedSource, name: string): Promise<ProcessAccess> {
    this.#server ??= this.#open();
    const { port } = (await this.#server).address() as AddressInfo;
    const word = randomBytes(24).toString('hex');
    const times = new PieceTimes();
    this.#guests.set(word, { source, times });
    const end = () => {
      this.#guests.delete(word);
      source.ended.removeEventListener('abort', end);
    };
    source.ended.addEventListener('abort', end);
    return {
      address: `http://${HOST}/${name}`,
      // What speaks to a proxy sends it every address.
      environment: { http_proxy: `http://${USER}:${word}@127.0.0.1:${port}`, no_proxy: '' },
      times,
      end,
    };
  }

  async close(): Promise<void> {
    const server = await this.#server;
    server?.closeAllConnections();
    server?.close();
  }

  async #open(): Promise<Server> {
    const server = createServer((request, response) => {
      this.#answer(request, response).catch(() => response.destroy());
    });
    server.listen(0, '127.0.0.1');
    await once(server, 'listening');
    return server;
  }

  async #answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const login = request.headers['proxy-authorization']?.replace(/^Basic /, '') ?? '';
    const guest = this.#guests.get(
      Buffer.from(login, 'base64')
        .toString()
        .slice(USER.length + 1),
    );
    guest?.source.converterPace.follow(response, LIST.test(request.url ?? ''));
    if (!guest) response.writeHead(407, { 'Proxy-Authenticate': 'Basic realm="relay"' }).end();
    else if (new URL(request.url ?? '', 'http://nobody').hostname !== HOST) response.writeHead(403).end();
    else if (guest.source.media.form === 'hls')
      await answerPieces(guest.source, guest.times, request, response);
    else await answerPlayer(guest.source, '/', request, response);
  }
}
