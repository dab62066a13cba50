import { once } from 'node:events';
import { mkdirSync, mkdtempSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import http from 'node:http';
import { connect, type LookupFunction } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type ClientOptions, WebSocket as Socket } from 'ws';
import { version } from '../package.json';
import { connectToHost } from '../src/native/host/connectToHost';
import type { NativeModules } from '../src/native/nativeModules';
import { startTestServer } from './http/startTestServer';
import type { RunningHost } from './launch/RunningHost';
import { startHost } from './main';

const directory = mkdtempSync(join(tmpdir(), 'velmora-host-'));
const dataDirectory = join(directory, 'data');
const options = {
  port: 0,
  dataDirectory,
  pageDirectory: directory,
  device: 'phone',
  language: 'el',
} as const;
let host: RunningHost;
let usedAddress: string;
let cookie: string;

/** Browsers need no help to find names below "localhost". */
const toThisComputer: LookupFunction = (_name, { all }, done) =>
  all ? done(null, [{ address: '127.0.0.1', family: 4 }]) : done(null, '127.0.0.1', 4);

beforeAll(async () => {
  writeFileSync(join(directory, 'index.html'), 'the page');
  host = await startHost({ ...options, link: 'velmora://first' });
  usedAddress = host.newAddress();
  const reply = await get(usedAddress);
  cookie = reply.headers['set-cookie']?.[0] ?? '';
});

afterAll(async () => {
  await host.close();
  rmSync(directory, { recursive: true });
});

async function get(path: string, headers: Record<string, string> = {}) {
  const request = http.get(new URL(path, host.origin), { headers, lookup: toThisComputer });
  const [reply] = (await once(request, 'response')) as [http.IncomingMessage];
  const body = Buffer.concat(await reply.toArray()).toString();
  return { status: reply.statusCode, headers: reply.headers, body };
}

function openSocket(headers: Record<string, string> = {}): Socket {
  const { origin } = host;
  return new Socket(origin.replace('http', 'ws'), {
    headers: { cookie, origin, ...headers },
    lookup: toThisComputer,
  } as ClientOptions);
}

async function openPage() {
  const socket = openSocket();
  const connection = await connectToHost(socket as unknown as WebSocket);
  const { modules, lost, damaged } = connection ?? {};
  return { ...(modules as NativeModules), socket, lost, damaged };
}

test('only its own page is served, with no script but its own', async () => {
  const page = await get('/', { cookie });
  expect(page).toMatchObject({ status: 200, body: 'the page' });
  expect(page.headers['content-security-policy']).toMatch(/default-src 'self'(?!.*script-src)/);
  expect(cookie).toMatch(/HttpOnly; SameSite=Strict/);

  const pictures = `pictures.${new URL(host.origin).host}`;
  const fromOurPage = { cookie, origin: host.origin, 'sec-fetch-site': 'same-site' };
  expect((await get('/picture', { ...fromOurPage, host: pictures })).status).toBe(404);

  const refused: [path: string, headers: Record<string, string>][] = [
    ['/', {}],
    ['/', { cookie: cookie.replace(/=.{5}/, '=wrong') }],
    ['/', { cookie, host: 'localhost.example.com' }],
    ['/', { cookie, origin: 'http://example.com' }],
    ['/', { cookie, 'sec-fetch-site': 'same-site' }],
    ['/picture', { cookie, host: pictures, 'sec-fetch-site': 'same-site' }],
    ['/picture', { cookie, host: pictures, origin: 'http://velmora.localhost:1' }],
    ['/open?word=wrong', {}],
    [host.newAddress(), { host: 'rebound.example.com' }],
    [usedAddress, {}],
  ];
  for (const [path, headers] of refused) expect((await get(path, headers)).status).toBe(403);
  for (const path of ['/..%2fdata%2fvelmora.db', '/%00']) {
    expect((await get(path, { cookie })).status).toBe(404);
  }
  const strangers: Record<string, string>[] = [
    { cookie: '' },
    { host: 'example.com' },
    { origin: 'http://example.com' },
    { origin: '' },
  ];
  for (const headers of strangers) {
    const [, reply] = await once(openSocket(headers), 'unexpected-response');
    expect(reply.statusCode).toBe(403);
  }
});

test('a stranger who hangs up before the refusal does no harm', async () => {
  for (let index = 0; index < 20; index++) {
    const socket = connect(Number(new URL(host.origin).port), '127.0.0.1');
    await once(socket, 'connect');
    socket.write('GET / HTTP/1.1\r\nHost: x\r\nUpgrade: websocket\r\nConnection: Upgrade\r\n\r\n', () =>
      socket.resetAndDestroy(),
    );
    await once(socket, 'close');
  }
  expect((await get('/', { cookie })).status).toBe(200);
});

test('what the host keeps is for its owner alone', async () => {
  const page = await openPage();
  await page.sqlEngine.open('library.db').then((db) => db.exec('CREATE TABLE t (a)'));
  await page.keyValueStore.setItem('a', '1');
  const names = readdirSync(dataDirectory, { recursive: true, encoding: 'utf8' });
  expect(names).toEqual(expect.arrayContaining(['velmora.db', join('databases', 'library.db')]));
  for (const name of names)
    expect([name, statSync(join(dataDirectory, name)).mode & 0o077]).toEqual([name, 0]);
});

test('a page learns of its device and reaches every service', async () => {
  const { deviceFacts, links, keyValueStore, secureStore, fileStore, networkState, ...others } =
    await openPage();
  expect(others, 'nothing is newer without an update server').toMatchObject({
    apkInstaller: { isPlayDistribution: true },
    pageUpdates: null,
  });
  expect(deviceFacts).toMatchObject({ isTV: false, raw: { platformIsTV: false }, app: { version } });
  expect(deviceFacts.locales()).toEqual([{ languageCode: 'el', languageTag: 'el' }]);
  expect(await links.getInitialUrl()).toBe('velmora://first');
  expect(await links.getInitialUrl()).toBeNull();
  const heard = new Promise((resolve) => {
    links.subscribe(resolve);
  });
  const reported = new Promise((resolve) => {
    networkState.subscribe(resolve);
  });
  expect(await reported).toHaveProperty('isConnected');
  host.openLink('velmora://second');
  expect(await heard).toBe('velmora://second');

  await keyValueStore.setMany({ a: '', b: 'β' });
  const texts = await keyValueStore.getMany(['a', 'b', 'toString']);
  expect(Object.getPrototypeOf(texts)).toBeNull();
  expect({ ...texts }).toEqual({ a: '', b: 'β', toString: null });
  await secureStore.setItem('key', 'secret', 'afterFirstUnlock');
  expect(await secureStore.getItem('key')).toBe('secret');

  const uri = `${await fileStore.cacheDirectory()}text`;
  await fileStore.writeText(uri, 'abcde');
  const file = await fileStore.open(uri);
  const pieces = await Promise.all([file.read(3), file.read(3), file.read(3)]);
  expect(pieces).toEqual([new Uint8Array([97, 98, 99]), new Uint8Array([100, 101]), new Uint8Array()]);
  await file.close();
  await expect(fileStore.readText(`${uri}/none`)).rejects.toMatchObject({ code: 'ENOTDIR' });
});

test('a text that travels in several messages comes whole, and what follows it, too', async () => {
  const { keyValueStore, sqlEngine } = await openPage();
  const long = `x${'😀'.repeat(100_000)}`;
  await keyValueStore.setMany({ long, short: '+2' });
  expect(await Promise.all(['long', 'short', 'long'].map(keyValueStore.getItem))).toEqual([long, '+2', long]);
  // On its way to a thread the host does not read it.
  const db = await sqlEngine.open('long text.db');
  expect(await db.all('SELECT ? AS text', [long])).toEqual([{ text: long }]);
  await db.close();
});

test('a request of megabytes arrives whole, or ends with its signal', async () => {
  const { httpClient } = await openPage();
  const origin = await startTestServer((request, response) => request.pipe(response));
  const body = `x${'😀'.repeat(500_000)}`;
  const reply = await httpClient.request(origin, { method: 'POST', body });
  expect((await reply.text()) === body).toBe(true);
  const reason = new Error('changed my mind');
  const signal = AbortSignal.abort(reason);
  await expect(httpClient.request(origin, { method: 'POST', body, signal })).rejects.toBe(reason);
});

test('a reply is pulled by the page, and ends as its signal or its listener says', async () => {
  const { httpClient } = await openPage();
  const closed = vi.fn();
  const origin = await startTestServer((request, response) => {
    response.on('close', () => closed(request.url));
    response.writeHead(404, { 'X-Name': 'Ä' });
    response.write('first');
    if (request.url === '/whole') response.end(' and last');
  });
  const whole = await httpClient.request(`${origin}/whole`);
  expect([whole.status, whole.ok, whole.headers.get('x-name')]).toEqual([404, false, 'Ä']);
  expect(await whole.text()).toBe('first and last');

  const controller = new AbortController();
  const reply = await httpClient.request(`${origin}/aborted`, { signal: controller.signal });
  const reader = reply.body!.getReader();
  expect(new TextDecoder().decode((await reader.read()).value)).toBe('first');
  const reason = new Error('changed my mind');
  const next = reader.read();
  controller.abort(reason);
  await expect(next).rejects.toBe(reason);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledWith('/aborted'));

  const tooLong = new Error('too long');
  const bounded = httpClient.getBytes(`${origin}/bounded`, {
    headers: {},
    signal: new AbortController().signal,
    onHeaders() {},
    onBytes() {
      throw tooLong;
    },
  });
  await expect(bounded).rejects.toBe(tooLong);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledWith('/bounded'));
});

test('calls on a closed connection reject', async () => {
  const { sqlEngine } = await openPage();
  const db = await sqlEngine.open('closed.db', { newConnection: true });
  db.close();
  await expect(db.all('SELECT 1')).rejects.toThrow();
  await expect(db.all('SELECT 1')).rejects.toThrow();
});

test('what a page left open ends when it goes', async () => {
  const page = await openPage();
  const closed = vi.fn();
  const origin = await startTestServer((_request, response) => {
    response.on('close', closed);
    response.write('for ever');
  });
  await page.httpClient.request(origin);
  const db = await page.sqlEngine.open('left.db');
  await db.exec('CREATE TABLE t (a); BEGIN IMMEDIATE; INSERT INTO t VALUES (1)');
  page.socket.terminate();
  await expect(db.run('COMMIT')).rejects.toMatchObject({ name: 'HostLostError' });
  expect(await page.lost).toBe('gone');

  const next = await (await openPage()).sqlEngine.open('left.db');
  await next.run('INSERT INTO t VALUES (2)');
  expect(await next.all('SELECT a FROM t')).toEqual([{ a: 2 }]);
  await vi.waitFor(() => expect(closed).toHaveBeenCalled());
});

test('a page that comes while the last one is still writing finds what it has written', async () => {
  const last = await openPage();
  const db = await last.sqlEngine.open('long.db');
  await db.exec('CREATE TABLE t (i)');
  const writing = db.run(
    'WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1e6) INSERT INTO t SELECT i FROM n',
  );
  writing.catch(() => {});
  // Behind it on the way to the host.
  await last.keyValueStore.getItem('a');
  last.socket.terminate();
  const next = await openPage();
  const found = await next.sqlEngine
    .open('long.db')
    .then((same) => same.first('SELECT count(*) AS n FROM t'));
  expect(found).toEqual({ n: 1e6 });
});

interface Reader {
  read(database: string, times: number): Promise<string>;
  stop(): Promise<void>;
}

const READER = `export const start = async ({ sqlEngine }) => {
  let isStopped = false;
  return {
    async read(database, times) {
      const db = await sqlEngine.open(database);
      for (let time = 0; time < times; time++) {
        if (isStopped) return 'stopped';
        await db.all('SELECT * FROM sqlite_master');
      }
      return 'read';
    },
    stop() {
      isStopped = true;
    },
  };
};`;

test('a script hears its page between two statements, and the page of the damage that it meets', async () => {
  mkdirSync(join(directory, 'scripts'));
  writeFileSync(join(directory, 'scripts', 'reader.js'), READER);
  mkdirSync(join(dataDirectory, 'databases'), { recursive: true });
  writeFileSync(join(dataDirectory, 'databases', 'noise.db'), 'noise'.repeat(10_000));
  const { scriptThreads, damaged } = await openPage();
  const reader = await scriptThreads?.start<Reader>('reader');
  const reading = reader?.read('sound.db', 300_000);
  await reader?.stop();
  expect(await reading).toBe('stopped');

  const other = await scriptThreads?.start<Reader>('reader');
  await expect(other?.read('noise.db', 1)).rejects.toMatchObject({ code: 'SQLITE_NOTADB' });
  await damaged;
});

test('a script that ends before it has begun keeps nobody waiting', async () => {
  writeFileSync(join(directory, 'scripts', 'stuck.js'), 'export const start = () => new Promise(() => {});');
  const page = await openPage();
  await expect(page.scriptThreads?.start('stuck')).rejects.toThrow('ended');
  expect(await (await openPage()).keyValueStore.getItem('none')).toBeNull();
});

test('a second page takes the app over, and the first touches nothing any more', async () => {
  const first = await openPage();
  await first.keyValueStore.setItem('owner', 'first');
  const second = await openPage();
  const late = first.keyValueStore.setItem('owner', 'late');
  await expect(late).rejects.toMatchObject({ name: 'HostLostError' });
  expect(await first.lost).toBe('takenOver');
  expect(await second.keyValueStore.getItem('owner')).toBe('first');
});

test('a page that hangs keeps nothing locked from the one that takes over', async () => {
  const first = await openPage();
  const held = await first.sqlEngine.open('held.db');
  await held.exec('CREATE TABLE t (a); BEGIN IMMEDIATE; INSERT INTO t VALUES (1)');
  first.socket.pause();
  const next = await (await openPage()).sqlEngine.open('held.db');
  await next.run('INSERT INTO t VALUES (2)');
  expect(await next.all('SELECT a FROM t')).toEqual([{ a: 2 }]);
  first.socket.terminate();
});

test('a host that could save nothing does not start', async () => {
  const broken = join(directory, 'broken');
  mkdirSync(join(broken, 'velmora.db'), { recursive: true });
  await expect(startHost({ ...options, dataDirectory: broken, link: null })).rejects.toMatchObject({
    code: 'SQLITE_CANTOPEN',
  });
});
