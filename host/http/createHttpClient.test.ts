import { once } from 'node:events';
import net, { type AddressInfo } from 'node:net';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createHttpClient } from './createHttpClient';
import { startTestServer } from './startTestServer';

const client = createHttpClient();
const never = new AbortController().signal;

/** Answers with what it was asked. */
const startMirror = () =>
  startTestServer((request, response) => {
    const pieces: Buffer[] = [];
    request.on('data', (piece) => pieces.push(piece));
    request.on('end', () => {
      const { method, url, rawHeaders, headers } = request;
      response.end(
        JSON.stringify({ method, url, rawHeaders, headers, body: Buffer.concat(pieces).toString() }),
      );
    });
  });

type Mirrored = {
  method: string;
  url: string;
  rawHeaders: string[];
  headers: Record<string, string>;
  body: string;
};

test('sends the headers that it is given and adds none but the named ones', async () => {
  const origin = await startMirror();
  const get = await client.request(`${origin}/a?b=c d`, { headers: { 'X-MAC': '00:1A', Cookie: 'mac=1' } });
  expect(await get.json()).toMatchObject({
    url: '/a?b=c%20d',
    rawHeaders: [
      ...['X-MAC', '00:1A', 'Cookie', 'mac=1', 'Accept-Encoding', 'gzip, deflate, br'],
      ...['Host', new URL(origin).host, 'Connection', 'keep-alive'],
    ],
  });

  const post = await client.request(origin, { method: 'POST', headers: { 'X-Name': 'Zoë' }, body: 'Grüße' });
  const sent = (await post.json()) as Mirrored;
  expect(sent).toMatchObject({ method: 'POST', body: 'Grüße', headers: { 'content-length': '7' } });
  expect(sent.headers['x-name']).toBe('Zoë');

  const withLogin = origin.replace('//', '//al%20ice:s%25@');
  expect(((await (await client.request(withLogin)).json()) as Mirrored).headers.authorization).toBe(
    `Basic ${btoa('al ice:s%')}`,
  );
  const own = await client.request(withLogin, { headers: { authorization: 'Bearer t' } });
  expect(((await own.json()) as Mirrored).headers.authorization).toBe('Bearer t');

  await expect(client.request(origin, { headers: { 'User-Agent': 'Ω' } })).rejects.toThrow(/header/);
  await expect(client.request('file:///etc/passwd')).rejects.toThrow(/http/);
});

test('follows redirects, and hands the login of one host to no other', async () => {
  const mirror = await startMirror();
  const elsewhere = mirror.replace('127.0.0.1', 'localhost');
  const origin = await startTestServer((request, response) => {
    const [, status, target] = /^\/(\d+)\/(.*)$/.exec(request.url ?? '') ?? [];
    response.writeHead(Number(status), { Location: decodeURIComponent(target ?? '') }).end('moved');
  });
  const to = (status: number, target: string) => `${origin}/${status}/${encodeURIComponent(target)}`;
  const headers = { Cookie: 'mac=1', Authorization: 'Bearer t', 'X-Kept': 'yes' };

  const same = await client.request(to(302, `${mirror}/x`), { headers });
  expect(same).toMatchObject({ status: 200, url: `${mirror}/x` });
  expect(await same.json()).toMatchObject({ headers: { cookie: 'mac=1', authorization: 'Bearer t' } });

  const other = (await (await client.request(to(307, elsewhere), { headers })).json()) as Mirrored;
  expect(other.headers).toMatchObject({ 'x-kept': 'yes' });
  expect(Object.keys(other.headers)).not.toEqual(expect.arrayContaining(['cookie']));
  expect(Object.keys(other.headers)).not.toEqual(expect.arrayContaining(['authorization']));

  const ignore = { signal: never, onHeaders() {}, onBytes() {} };
  const bytes = await client.getBytes(to(302, elsewhere), { headers, ...ignore });
  expect(JSON.parse(Buffer.from(bytes.body).toString()).headers).toMatchObject({ cookie: 'mac=1' });

  const post = { method: 'POST', body: 'text', headers: { 'Content-Type': 'text/plain' } } as const;
  expect(await (await client.request(to(302, mirror), post)).json()).toMatchObject({
    method: 'GET',
    body: '',
  });
  expect(await (await client.request(to(307, mirror), post)).json()).toMatchObject({
    method: 'POST',
    body: 'text',
  });

  const shown = await client.request(to(301, 'weird:1'), { redirect: 'manual' });
  expect([shown.status, shown.ok, shown.headers.get('LOCATION'), await shown.text()]).toEqual([
    301,
    false,
    'weird:1',
    'moved',
  ]);
  await expect(client.request(to(301, 'file:///etc/passwd'))).rejects.toThrow(/http/);
  const loop = await startTestServer((_, response) => response.writeHead(302, { Location: '/' }).end());
  await expect(client.request(loop)).rejects.toThrow(/too many/);
});

test('a length counts the bytes that the caller reads', async () => {
  const plain = Buffer.from('<tv/>'.repeat(50_000));
  const packed = gzipSync(plain);
  const origin = await startTestServer((request, response) => {
    const compress = request.headers['accept-encoding']?.includes('gzip');
    const body = compress ? packed.subarray(0, request.url === '/cut' ? -8 : undefined) : plain;
    response.writeHead(200, {
      'Content-Length': body.length,
      ...(compress && { 'Content-Encoding': 'gzip' }),
      'Set-Cookie': ['a=1', 'b=2'],
    });
    response.end(request.method === 'HEAD' ? undefined : body);
  });

  const head = await client.request(origin, { method: 'HEAD' });
  expect([head.headers.get('content-length'), head.body]).toEqual([String(plain.length), null]);
  for (const path of ['/', '/cut']) {
    const reply = await client.request(origin + path);
    expect([reply.headers.get('content-length'), reply.headers.get('set-cookie')]).toEqual([
      null,
      'a=1, b=2',
    ]);
    expect((await reply.text()) === plain.toString()).toBe(true);
    await expect(reply.text()).rejects.toThrow();
  }

  const events: unknown[] = [];
  const { body, rawHeaders } = await client.getBytes(origin, {
    headers: {},
    signal: never,
    onHeaders: (...head) => events.push(head),
    onBytes: (received) => events.push(received),
  });
  expect([events[0], events.at(-1), body.length]).toEqual([[200, null], plain.length, plain.length]);
  expect(rawHeaders.split('\n')).toContain('content-encoding: gzip');
});

test('who ends a request decides its failure, and the server sees it end', async () => {
  let arrived = 0;
  const closed: Promise<unknown>[] = [];
  const origin = await startTestServer((request, response) => {
    arrived++;
    closed.push(once(response, 'close'));
    if (request.url === '/body') response.writeHead(200, { 'Content-Length': 100 }).write('first');
  });
  const reason = new Error('left the screen');

  await expect(client.request(origin, { signal: AbortSignal.abort(reason) })).rejects.toBe(reason);
  await expect(client.request(origin, { signal: AbortSignal.abort('word') })).rejects.toThrow(
    expect.objectContaining({ name: 'AbortError' }),
  );
  expect(arrived).toBe(0);

  const waiting = new AbortController();
  const headers = client.request(origin, { signal: waiting.signal });
  await vi.waitUntil(() => arrived === 1);
  waiting.abort(reason);
  await expect(headers).rejects.toBe(reason);

  const reading = new AbortController();
  const reader = (await client.request(`${origin}/body`, { signal: reading.signal })).body!.getReader();
  expect(Buffer.from((await reader.read()).value!).toString()).toBe('first');
  const next = reader.read();
  reading.abort(reason);
  await expect(next).rejects.toBe(reason);

  await (await client.request(`${origin}/body`)).body!.cancel();

  const tooLong = new Error('too long');
  const onHeaders = (_status: number, length: string | null) => {
    if (length === '100') throw tooLong;
  };
  const bounded = client.getBytes(`${origin}/body`, { headers: {}, signal: never, onHeaders, onBytes() {} });
  await expect(bounded).rejects.toBe(tooLong);
  await Promise.all(closed);
  expect(arrived).toBe(4);
});

test('a server that does not begin to answer is given up after 200 s, an unread reply after two minutes', async () => {
  const sockets: Promise<unknown>[] = [];
  const origin = await startTestServer((request, response) => {
    sockets.push(once(response, 'close'));
    if (request.url === '/body') response.writeHead(200, { 'Content-Length': 100 }).write('first');
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());

  const silent = client.request(origin);
  silent.catch(() => {});
  const reply = await client.request(`${origin}/body`);
  vi.advanceTimersByTime(119_000);
  const reader = reply.body!.getReader();
  await reader.read();
  vi.advanceTimersByTime(81_000);
  await expect(silent).rejects.toMatchObject({ code: 'ETIMEDOUT' });
  vi.advanceTimersByTime(39_000);
  await expect(reader.closed).rejects.toThrow(/nobody read/);
  await expect(reader.read()).rejects.toThrow(/nobody read/);
  await Promise.all(sockets);
});

test('a GET repeats itself once when its kept connection turns out to be closed, a POST is never sent twice', async () => {
  const requests: string[] = [];
  const server = net.createServer((socket) => {
    let answered = false;
    socket.on('error', () => {});
    socket.on('data', (data) => {
      const line = data.toString().split('\r\n')[0] ?? '';
      requests.push(line);
      if (answered || line.startsWith('POST')) socket.destroy();
      else socket.write('HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok');
      answered = true;
    });
  });
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
  onTestFinished(() => void server.close());
  const origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  expect(await (await client.request(`${origin}/1`)).text()).toBe('ok');
  expect(await (await client.request(`${origin}/2`)).text()).toBe('ok');
  await expect(client.request(`${origin}/3`, { method: 'POST', body: 'x' })).rejects.toMatchObject({
    code: 'ECONNRESET',
  });
  expect(requests.map((line) => line.slice(0, 6).trim())).toEqual(['GET /1', 'GET /2', 'GET /2', 'POST /']);
});

test('a body that claims to be packed over and over is refused, and its connection ends', async () => {
  const closed = vi.fn();
  const origin = await startTestServer((_request, response) => {
    response.on('close', closed);
    response.writeHead(200, { 'Content-Encoding': Array(6).fill('gzip').join(',') });
    response.write('x');
  });
  await expect(client.request(origin)).rejects.toThrow(/packed/);
  const options = { headers: {}, signal: never, onHeaders() {}, onBytes() {} };
  await expect(client.getBytes(origin, options)).rejects.toThrow(/packed/);
  await vi.waitFor(() => expect(closed).toHaveBeenCalledTimes(2));
});
