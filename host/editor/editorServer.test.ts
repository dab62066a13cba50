import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { type IncomingMessage, request } from 'node:http';
import { connect, type Socket } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { EditorRequest, LibraryEditorModule } from '../../src/native/libraryEditorModule';
import { createLibraryEditorModule } from './createLibraryEditorModule';
import { findPrivateAddress } from './findPrivateAddress';

let folder: string;
let gone: AbortController;
let module: LibraryEditorModule;
let requests: EditorRequest[];
let stops: string[];
let serverId: string;
let address: URL;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-editor-'));
  writeFileSync(join(folder, 'index.html'), '<p>Editor</p>');
  gone = new AbortController();
  requests = [];
  stops = [];
  await startServer();
});
afterEach(() => {
  gone.abort();
  rmSync(folder, { recursive: true });
});

async function startServer(options: { sendMs?: number } = {}): Promise<void> {
  module = createLibraryEditorModule({
    pageDirectory: () => folder,
    gone: gone.signal,
    findAddress: () => '127.0.0.1',
    ...options,
  });
  module.subscribe((event) => {
    if (event.name === 'onLibraryEditorRequest') requests.push(event.request);
    else stops.push(event.serverId);
  });
  const started = await module.start();
  serverId = started.serverId;
  address = new URL(started.baseUrl);
}

async function answer({ requestId }: EditorRequest, body: string): Promise<void> {
  await module.claimRequest(serverId, requestId);
  await module.respond(serverId, requestId, { serverId, requestId, status: 200, headers: {}, body });
}

/** Header lines as given, also those that a browser would not send. */
function send(
  path: string,
  headers: string[] = [],
  body?: string,
): Promise<{ status: number; text: string }> {
  return new Promise((resolve, reject) => {
    const lines = ['Host', address.host, ...headers];
    const { hostname, port } = address;
    const sent = request({
      hostname,
      port,
      path,
      method: body === undefined ? 'GET' : 'POST',
      headers: lines,
    });
    sent.on('response', async (reply: IncomingMessage) =>
      resolve({ status: reply.statusCode!, text: await text(reply) }),
    );
    sent.on('error', reject);
    sent.end(body);
  });
}

test('the page comes from the server itself, everything else from the app', async () => {
  expect(await send('/')).toEqual({ status: 200, text: '<p>Editor</p>' });
  expect(requests).toEqual([]);

  const answered = send('/pair?x', ['Content-Type', 'application/json'], '{"ü":1}');
  await expect.poll(() => requests).toHaveLength(1);
  const { requestId, ...rest } = requests[0]!;
  expect(rest).toMatchObject({ serverId, method: 'POST', path: '/pair?x', body: '{"ü":1}' });
  expect(rest.headers).toMatchObject({ host: address.host, 'content-type': 'application/json' });
  expect(await module.claimRequest(serverId, requestId)).toBe(true);
  expect(await module.claimRequest(serverId, requestId)).toBe(false);
  const reply = { serverId, requestId, status: 202, headers: {}, body: 'wait' };
  await module.respond(serverId, requestId, reply);
  expect(await answered).toEqual({ status: 202, text: 'wait' });
});

test.each<[what: string, headers: string[], body: string | undefined, status: number]>([
  // A page that made its own name lead here would send that name.
  ['another origin', ['Origin', 'http://evil.example'], undefined, 403],
  ['a second Host line', ['host', 'evil.example'], undefined, 400],
  ['too many headers', ['X-Long', 'x'.repeat(8_192)], undefined, 413],
  ['too long a body', [], 'x'.repeat(32_769), 413],
])('%s is refused before the app hears of it', async (_what, headers, body, status) => {
  expect((await send('/', headers, body)).status).toBe(status);
  expect(requests).toEqual([]);
});

test('a request for another host name gets nothing, not even the page', async () => {
  const { hostname, port } = address;
  const status = await new Promise((resolve) => {
    request({ hostname, port, headers: ['Host', 'evil.example'] }, (answer) =>
      resolve(answer.statusCode),
    ).end();
  });
  expect(status).toBe(403);
});

test.each([
  ['an answer of nothing', (id: string) => module.respond(serverId, id, null)],
  ['the end of the session', () => module.stop(serverId)],
  ['a page that is gone', () => gone.abort()],
])('%s closes the connection', async (_what, act) => {
  const answered = send('/api/stop', [], '{}');
  const failed = expect(answered).rejects.toThrow();
  await expect.poll(() => requests).toHaveLength(1);
  const { requestId } = requests[0]!;
  await module.claimRequest(serverId, requestId);
  await act(requestId);
  await failed;
});

test('every end is told once, and then nobody answers', async () => {
  await Promise.all([module.stop(serverId), module.stop(serverId)]);
  await expect.poll(() => stops).toContain(serverId);
  await expect(send('/')).rejects.toThrow();
  expect(stops).toEqual([serverId]);
});

/** A connection from another device: on Linux, all of 127/8 is this computer. */
function connectFrom(localAddress: string): Promise<Socket> {
  const { hostname, port } = address;
  return new Promise((resolve) => {
    const socket = connect({ host: hostname, port: Number(port), localAddress }, () => resolve(socket));
    socket.on('error', () => {}).resume();
  });
}

test('a stranger who opens one connection after the other is cut off, and keeps no server open', async () => {
  const isOpen = ({ closed }: Socket) => !closed;
  const sockets = await Promise.all(Array.from({ length: 80 }, () => connectFrom('127.0.0.9')));
  await expect.poll(() => sockets.filter(isOpen).length).toBe(8);
  expect((await send('/')).status).toBe(200);

  const devices = Array.from({ length: 10 }, (_, index) => `127.0.1.${index + 1}`);
  const others = devices.flatMap((device) => Array.from({ length: 8 }, () => connectFrom(device)));
  sockets.push(...(await Promise.all(others)));
  await expect.poll(() => sockets.filter(isOpen).length).toBeLessThanOrEqual(64);
  await module.stop(serverId);
  await expect.poll(() => stops).toEqual([serverId]);
});

test('who sends a request byte by byte is cut off, and who waits for an answer is not', async () => {
  await startServer({ sendMs: 1_000 });
  const answered = send('/api/revision');
  await expect.poll(() => requests).toHaveLength(1);

  const slow = await connectFrom('127.0.0.9');
  slow.write('GET / HTTP/1.1\r\nX-Slow: ');
  const drip = setInterval(() => slow.write('x'), 20);
  await expect.poll(() => slow.closed).toBe(true);
  clearInterval(drip);
  await answer(requests[0]!, 'late');
  expect(await answered).toEqual({ status: 200, text: 'late' });
});

test('a device that asks without a pause has two requests with the app, and no other waits for it', async () => {
  const answers = Array.from({ length: 5 }, () => send('/api/revision'));
  await expect.poll(() => requests).toHaveLength(2);
  const other = await connectFrom('127.0.0.9');
  other.write(`GET /other HTTP/1.1\r\nHost: ${address.host}\r\n\r\n`);
  await expect.poll(() => requests.map(({ path }) => path)).toContain('/other');
  expect(requests).toHaveLength(3);

  for (let index = 0; index < 6; index += 1) {
    await expect.poll(() => requests.length).toBeGreaterThan(index);
    await answer(requests[index]!, 'done');
  }
  expect(await Promise.all(answers)).toEqual(Array(5).fill({ status: 200, text: 'done' }));
});

test('a connection has one request at a time', async () => {
  const socket = await connectFrom('127.0.0.9');
  socket.write(`GET /api/revision HTTP/1.1\r\nHost: ${address.host}\r\n\r\n`.repeat(1_000));
  await expect.poll(() => socket.closed).toBe(true);
  expect(requests.length).toBeLessThan(3);
});

test('only an address that belongs to a home is used', () => {
  const on = (name: string, address: string, mac = '3c:52:82:4a:19:7e') => ({
    [name]: [{ address, family: 'IPv4' as const, internal: false, netmask: '', mac, cidr: null }],
  });
  const find = (interfaces: object) => findPrivateAddress(interfaces as never, '');
  expect(find(on('eth0', '203.0.113.9'))).toBeNull();
  expect(find(on('docker0', '172.17.0.1'))).toBeNull();
  expect(find({ ...on('wlan0', '172.32.0.1'), ...on('eth0', '172.31.0.1') })).toBe('172.31.0.1');

  const others = {
    ...on('NordLynx', '10.5.0.2', '00:00:00:00:00:00'),
    ...on('Ethernet 2', '192.168.56.1', '0a:00:27:00:00:12'),
    ...on('VMware Network Adapter VMnet8', '192.168.91.1', '00:50:56:c0:00:08'),
  };
  const atHome = (mac: string) => find({ ...others, ...on('WLAN', '192.168.0.29', mac) });
  // The second one is made up for each network.
  expect(['3c:52:82:4a:19:7e', '9a:52:82:4a:19:7e'].map(atHome)).toEqual(['192.168.0.29', '192.168.0.29']);
  const bridge = on('bridge100', '192.168.64.1', 'f2:18:98:a1:b2:64');
  expect(find({ ...bridge, ...on('en0', '10.0.0.4') })).toBe('10.0.0.4');
  expect(find(on('eth0', '172.20.3.4', '00:15:5d:00:00:01'))).toBe('172.20.3.4');

  const choose = (chosen: string) => findPrivateAddress(on('eth0', '192.168.1.2') as never, chosen);
  expect(choose('10.0.0.7')).toBe('10.0.0.7');
  expect(['0.0.0.0', '203.0.113.9', '10.evil.example', '::'].map(choose)).toEqual([null, null, null, null]);
});
