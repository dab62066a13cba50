import { generateKeyPairSync } from 'node:crypto';
import { mkdtempSync, readFileSync, rmSync, statSync } from 'node:fs';
import http from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { publishUpdate } from '../../host/updates/publishUpdate.mjs';
import type { UpdateSource } from '../../release.mjs';

export interface UpdateServer {
  /** What an app that looks for updates here is built with. */
  source: UpdateSource;
  /** Whatever lies in here is served. */
  folder: string;
  /** Path and query of all that was asked for. */
  requests: string[];
  /** Breaks the connection before the last byte of an archive. */
  breaksOff: boolean;
  privateKey: string;
  publish(update: { pageDirectory: string; runtimeVersion: string; createdAt: number }): Promise<void>;
  close(): Promise<void>;
}

/** The server of the app's maker: any web server over a folder, and the key of the updates in it. */
export async function startUpdateServer(): Promise<UpdateServer> {
  const folder = mkdtempSync(join(tmpdir(), 'velmora-updates-'));
  const keys = generateKeyPairSync('ed25519', {
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
  const server = http.createServer(({ url = '' }, response) => {
    updates.requests.push(url);
    const file = join(folder, new URL(url, 'http://updates').pathname);
    if (!statSync(file, { throwIfNoEntry: false })?.isFile()) {
      response.writeHead(404).end();
      return;
    }
    const content = readFileSync(file);
    response.writeHead(200, { 'Content-Length': content.length });
    if (updates.breaksOff && file.endsWith('.update'))
      response.write(content.subarray(0, -1), () => response.destroy());
    else response.end(content);
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const updates: UpdateServer = {
    source: {
      server: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
      publicKey: keys.publicKey.toString('base64'),
      releasedAt: '1970-01-01T00:00Z',
    },
    folder,
    requests: [],
    breaksOff: false,
    privateKey: keys.privateKey,
    publish: (update) => publishUpdate({ ...update, privateKey: keys.privateKey, folder }),
    async close() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
      rmSync(folder, { recursive: true });
    },
  };
  return updates;
}
