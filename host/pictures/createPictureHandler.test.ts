import { mkdtempSync, readdirSync, readFileSync, statSync, utimesSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { expect, onTestFinished, test, vi } from 'vitest';
import { bitmapType } from '../../src/native/bitmapType';
import type { HttpClient } from '../../src/native/httpClient';
import { pictureAddress } from '../../src/native/pictureAddress';
import { getPosterUri } from '../../src/tv/lists/getPosterUri';
import { HOSTILE_PICTURES, RESTLESS_PICTURES, WIDEST_WEBP } from '../../tests/provider/hostilePictures';
import { createHttpClient } from '../http/createHttpClient';
import { startTestServer } from '../http/startTestServer';
import { createPictureHandler } from './createPictureHandler';
import { FolderCache } from './FolderCache';

const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAAAAAA6fptVAAAACklEQVR42mNgAAAAAgAB5Sfe/AAAAABJRU5ErkJggg==',
  'base64',
);
const SVG =
  '<?xml version="1.0"?><!-- a logo -->\n<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"/>';

async function startHost(
  maxBytes = 1_000_000,
  httpClient: Pick<HttpClient, 'getBytes'> = createHttpClient(),
) {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-pictures-'));
  // A picture is kept after it was shown, and may still come while the folder goes.
  onTestFinished(() => rm(directory, { recursive: true, maxRetries: 9 }));
  const cache = new FolderCache(directory, { maxBytes, keepFree: 0 });
  const handler = createPictureHandler({ cache, httpClient });
  const finished: Promise<void>[] = [];
  const host = await startTestServer((request, response) => void finished.push(handler(request, response)));
  const show = async (address: string, init?: RequestInit) => {
    const reply = await fetch(host + pictureAddress(address), init);
    return { reply, body: Buffer.from(await reply.arrayBuffer()) };
  };
  return { directory, cache, finished, show };
}

test('real pictures come with their own type, once from the web and then from disk', async () => {
  const bodies = new Map<string, string | Buffer>([
    ['/a.php?w=1&h=2', PNG],
    ['/drawing', SVG],
    ['/page.png', '<!doctype html><html><svg></svg></html>'],
    ['/script.png', 'fetch("/secrets")'],
  ]);
  const asked: string[] = [];
  const web = await startTestServer((request, response) => {
    asked.push(request.url ?? '');
    response.writeHead(bodies.has(request.url ?? '') ? 200 : 403, { 'Content-Type': 'text/html' });
    response.end(bodies.get(request.url ?? '') ?? PNG);
  });
  const { finished, show } = await startHost();

  for (let round = 0; round < 2; round++) {
    const png = await show(`${web}/a.php?w=1&h=2`);
    expect([png.reply.headers.get('content-type'), png.body]).toEqual(['image/png', PNG]);
    const svg = await show(`${web}/drawing`);
    expect([svg.reply.headers.get('content-type'), svg.body.readUInt32BE(16)]).toEqual(['image/png', 512]);
    for (const other of [`${web}/page.png`, `${web}/script.png`, `${web}/forbidden`, 'http://127.0.0.1:1/']) {
      expect((await show(other)).reply.status, other).toBe(404);
    }
    await Promise.all(finished);
  }
  // A second round asked for none of them again, neither for the pictures nor for the failures.
  expect(asked).toEqual(['/a.php?w=1&h=2', '/drawing', '/page.png', '/script.png', '/forbidden']);
});

test('a poster is found whose address was escaped before it came', async () => {
  const there = ['/The%20Long%20Way.png', '/of?url=http%253A%252F%252Ftv.example', '/100%2525.png'];
  const asked: string[] = [];
  const web = await startTestServer(({ url = '' }, response) => {
    asked.push(url);
    response.writeHead(there.includes(url) ? 200 : 404).end(PNG);
  });
  const { finished, show } = await startHost();
  for (let round = 0; round < 2; round++) {
    expect((await show(getPosterUri(`${web}/The%20Long%20Way.png`) ?? '')).body).toEqual(PNG);
    for (const path of there.slice(1)) expect((await show(web + path)).body).toEqual(PNG);
    await Promise.all(finished);
  }
  expect(asked).toEqual([...there.slice(0, 2), '/100%25.png', there[2]]);
});

test('a logo that has changed at its address is there after a week, and nobody waits for it', async () => {
  let logo = PNG;
  let asked = 0;
  const web = await startTestServer((_, response) => {
    asked += 1;
    response.end(logo);
  });
  const { directory, finished, show } = await startHost();
  const next = async () => {
    const { body } = await show(`${web}/logo.png`);
    await Promise.all(finished);
    return body;
  };
  await next();
  logo = Buffer.concat([PNG, Buffer.from('changed')]);
  expect(await next()).toEqual(PNG);
  const [name = ''] = readdirSync(directory);
  utimesSync(join(directory, name), new Date(), new Date(Date.now() - 8 * 86_400_000));
  expect([await next(), await next(), await next()]).toEqual([PNG, logo, logo]);
  expect(asked).toBe(2);
});

test('old pictures of a silent server keep no new one waiting', async () => {
  const getBytes: HttpClient['getBytes'] = (address) =>
    address.includes('silent')
      ? new Promise(() => {})
      : Promise.resolve({ status: 200, rawHeaders: '', body: PNG });
  const { directory, cache, show } = await startHost(undefined, { getBytes });
  const old = Array.from({ length: 20 }, (_, number) => `http://silent.example/${number}.png`);
  for (const address of old) await cache.write(address, PNG);
  for (const name of readdirSync(directory))
    utimesSync(join(directory, name), new Date(), new Date(Date.now() - 8 * 86_400_000));
  for (const address of old) expect((await show(address)).body).toEqual(PNG);
  const { body } = await show('http://tv.example/new.png', { signal: AbortSignal.timeout(5_000) });
  expect(body).toEqual(PNG);
});

test('a silent server is given up after 15 seconds, whatever memory was cleaned up meanwhile', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  setFlagsFromString('--expose-gc');
  let asked = 0;
  const getBytes: HttpClient['getBytes'] = (_, { signal }) => {
    asked += 1;
    return new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)));
  };
  const { show } = await startHost(undefined, { getBytes });
  const shown = show('http://silent.example/logo.png');
  await expect.poll(() => asked).toBe(1);
  runInNewContext('gc')();
  vi.advanceTimersByTime(15_000);
  expect((await shown).reply.status).toBe(404);
});

test('a picture that its server puts off for a moment still comes', async () => {
  const asked: string[] = [];
  const web = await startTestServer(({ url = '' }, response) => {
    asked.push(url);
    if (asked.length === 2) response.end(PNG);
    else response.writeHead(429, { 'Retry-After': url === '/soon' ? 1 : 60 }).end();
  });
  const { show } = await startHost();
  expect((await show(`${web}/soon`)).body).toEqual(PNG);
  for (let look = 0; look < 2; look++) expect((await show(`${web}/later`)).reply.status).toBe(404);
  expect(asked).toEqual(['/soon', '/soon', '/later']);
});

test('the folder stays within its bound and keeps what is in use', async () => {
  let asked = 0;
  const web = await startTestServer((_, response) => {
    asked++;
    response.end(Buffer.concat([PNG, Buffer.alloc(1_000)]));
  });
  const { directory, finished, show } = await startHost(5_500);
  for (let index = 0; index < 20; index++) {
    for (const path of [index, 0]) {
      await show(`${web}/${path}`);
      await Promise.all(finished);
    }
  }
  const size = readdirSync(directory).reduce((sum, name) => sum + statSync(join(directory, name)).size, 0);
  expect(size).toBeLessThanOrEqual(5_500);
  expect(asked).toBe(20);
});

test('a picture that the page no longer waits for is given up, and asked for again later', async () => {
  const closed = vi.fn();
  const tile = new AbortController();
  const web = await startTestServer((_, response) => {
    response.on('close', closed);
    if (tile.signal.aborted) response.end(PNG);
    else tile.abort();
  });
  const { show } = await startHost();
  await expect(show(`${web}/slow`, { signal: tile.signal })).rejects.toThrow();
  await vi.waitUntil(() => closed.mock.calls.length === 1);
  expect((await show(`${web}/slow`)).body).toEqual(PNG);
});

test('a picture that was asked for without a network comes as soon as there is one', async () => {
  const getBytes = vi.fn<HttpClient['getBytes']>(async () => ({ status: 200, rawHeaders: '', body: PNG }));
  getBytes.mockRejectedValueOnce(Object.assign(new Error('no network'), { code: 'EAI_AGAIN' }));
  const { show } = await startHost(undefined, { getBytes });
  expect((await show('http://tv.example/1.png')).reply.status).toBe(404);
  expect((await show('http://tv.example/1.png')).body).toEqual(PNG);
});

test('the login of an address stays with its own server', async () => {
  const logins: (string | undefined)[] = [];
  const other = await startTestServer((request, response) => {
    logins.push(request.headers.authorization);
    response.end(PNG);
  });
  const first = await startTestServer((request, response) => {
    logins.push(request.headers.authorization);
    response.writeHead(302, { Location: other.replace('127.0.0.1', 'localhost') }).end();
  });
  const { show } = await startHost();
  expect((await show(`${first.replace('//', '//anna:secret@')}/logo.png`)).reply.status).toBe(200);
  expect(logins).toEqual([`Basic ${btoa('anna:secret')}`, undefined]);
});

test('what no page can bear is refused, also when it was kept, and gives way to a good picture', async () => {
  const web = await startTestServer((request, response) => {
    response.end(request.url === '/mended' ? PNG : HOSTILE_PICTURES[Number(request.url?.slice(1))]);
  });
  const { directory, cache, show } = await startHost();
  for (const [index, hostile] of HOSTILE_PICTURES.entries()) {
    await cache.write(`${web}/${index}`, Buffer.from(hostile));
    expect((await show(`${web}/${index}`)).reply.status).toBe(404);
  }
  expect(readdirSync(directory)).toEqual([]);
  await cache.write(`${web}/mended`, WIDEST_WEBP);
  expect((await show(`${web}/mended`)).body).toEqual(PNG);
});

test('what would keep a page busy by moving stands still, also when it was kept', async () => {
  const { directory, cache, finished, show } = await startHost();
  const types: (string | null)[] = [];
  for (const [index, restless] of RESTLESS_PICTURES.entries()) {
    await cache.write(`http://127.0.0.1:1/${index}`, restless);
    const { reply, body } = await show(`http://127.0.0.1:1/${index}`);
    types.push(reply.headers.get('content-type'));
    expect(bitmapType(body)).toBe(types.at(-1));
  }
  // Of a GIF so large, no page can bear a single frame.
  expect(types).toEqual([null, 'image/png', 'image/webp', 'image/avif']);
  await Promise.all(finished);
  const kept = readdirSync(directory).map((name) => bitmapType(readFileSync(join(directory, name))));
  expect(kept.sort()).toEqual(['image/avif', 'image/png', 'image/webp']);
});

test('a drawing that was kept as it came is drawn, and kept as a bitmap', async () => {
  const { directory, cache, finished, show } = await startHost();
  await cache.write('http://127.0.0.1:1/logo', Buffer.from(SVG));
  const { body } = await show('http://127.0.0.1:1/logo');
  expect(bitmapType(body)).toBe('image/png');
  await Promise.all(finished);
  expect(readdirSync(directory).map((name) => readFileSync(join(directory, name)))).toEqual([body]);
});
