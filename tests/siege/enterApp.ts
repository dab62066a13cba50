import { once } from 'node:events';
import { get, type IncomingMessage } from 'node:http';
import { WebSocket as Socket } from 'ws';
import { connectToHost } from '../../src/native/host/connectToHost';
import type { NativeModules } from '../../src/native/nativeModules';

export interface EnteredApp {
  modules: Partial<NativeModules>;
  /** What the host sends to the page's players. */
  request(path: string): Promise<IncomingMessage>;
}

/** Takes the place of the app's page at the address that "npm start" has shown. */
export async function enterApp(address: string, onLost: (reason: string) => void): Promise<EnteredApp> {
  const { host, port, origin, pathname, search } = new URL(address);
  const headers: Record<string, string> = { host };
  async function request(path: string): Promise<IncomingMessage> {
    // Only browsers know that names below "localhost" lead to this computer.
    const sent = get({ host: '127.0.0.1', port, path, headers });
    const [reply] = (await once(sent, 'response')) as [IncomingMessage];
    return reply;
  }
  const opening = await request(pathname + search);
  opening.resume();
  const [cookie = ''] = opening.headers['set-cookie'] ?? [];
  headers.cookie = cookie.split(';', 1)[0] ?? '';

  const socket = new Socket(`ws://127.0.0.1:${port}`, { headers: { ...headers, origin } });
  // Before any call rejects: what comes of that is nothing that people see.
  socket.once('close', () => onLost('the host has gone'));
  const connection = await connectToHost(socket as unknown as WebSocket);
  if (!connection) throw new Error('The host lets nobody in');
  connection.damaged.then(() => onLost('a database is damaged'));
  return { modules: connection.modules, request };
}
