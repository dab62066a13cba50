import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeEach, expect, test, vi } from 'vitest';
import type { FileStore } from '../../src/native/fileStore';
import { createHttpClient } from '../http/createHttpClient';
import { startTestServer } from '../http/startTestServer';
import { KEPT_FREE } from '../keptFree';
import { createFileStore } from './createFileStore';

let folder: string;
let store: FileStore;
let root: string;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), 'velmora-files-'));
  store = createFileStore({ cacheDirectory: join(folder, 'cache'), httpClient: createHttpClient() });
  root = (await store.cacheDirectory())!;
  return () => rmSync(folder, { recursive: true });
});

test('files are written, read in pieces and deleted in the order of the calls', async () => {
  const uri = `${root}m3u-imports/a%20b/list.m3u`;
  const results = await Promise.all([
    store.makeDirectory(`${root}m3u-imports/a%20b`),
    store.writeText(uri, 'a longer text that is replaced'),
    store.writeText(uri, '\uFEFFGrüße'),
    store.info(uri),
    store.readText(uri),
  ]);
  expect(results.slice(3)).toEqual([{ exists: true, size: 10 }, 'Grüße']);

  const file = await store.open(uri);
  const pieces = await Promise.all([file.read(4), file.read(100), file.read(100)]);
  expect(pieces.map((piece) => Buffer.from(piece).toString())).toEqual(['\uFEFFG', 'rüße', '']);
  await file.close();

  await Promise.all([store.delete(`${root}m3u-imports`), store.delete(`${root}m3u-imports`)]);
  expect(await store.info(uri)).toEqual({ exists: false, size: null });
});

test('a download stops before it takes the room on the disk that others need', async () => {
  const origin = await startTestServer((request, response) => {
    // Not every server says how long a list is.
    if (request.url === '/announced') response.setHeader('Content-Length', 20_000_000);
    response.write(Buffer.alloc(10_000_000));
    response.end(Buffer.alloc(10_000_000));
  });
  let free = 0;
  const pictures = join(folder, 'pictures');
  const filling = createFileStore({
    pictures,
    cacheDirectory: join(folder, 'cache'),
    httpClient: createHttpClient(),
    freeBytes: async () => {
      free -= 4_500_000;
      return free;
    },
  });
  const uri = `${root}list`;
  const sizes: number[] = [];
  for (const list of ['announced', 'endless']) {
    free = KEPT_FREE + 15_000_000;
    await expect(filling.download(`${origin}/${list}`, uri, {})).rejects.toMatchObject({ code: 'ENOSPC' });
    sizes.push((await store.info(uri)).size ?? 0);
  }
  expect(sizes[0]).toBe(0);
  expect(sizes[1]).toBeGreaterThan(4_000_000);
  expect(sizes[1]).toBeLessThan(12_000_000);

  // They can be fetched again.
  mkdirSync(pictures);
  writeFileSync(join(pictures, 'poster'), Buffer.alloc(12_000_000));
  free = KEPT_FREE + 15_000_000;
  expect(await filling.download(`${origin}/announced`, uri, {})).toMatchObject({ size: 20_000_000 });
  expect(readdirSync(pictures)).toEqual([]);
});

test('nothing outside the cache folder can be reached', async () => {
  const outside = join(folder, 'outside');
  const precious = join(outside, 'precious.txt');
  mkdirSync(outside);
  mkdirSync(join(folder, 'cache-other'));
  writeFileSync(precious, 'precious');
  symlinkSync(outside, join(folder, 'cache/folder-link'));
  symlinkSync(precious, join(folder, 'cache/file-link'));
  const server = await startTestServer((_, response) => response.end('overwritten'));

  const addresses = [
    pathToFileURL(precious).href,
    `${root}../outside/precious.txt`,
    `${root}%2e%2e/outside/precious.txt`,
    `${root}..%2Foutside%2Fprecious.txt`,
    `${root}folder-link/precious.txt`,
    `${root}folder-link/new/deep.txt`,
    `${root.slice(0, -1)}-other/new.txt`,
    'https://example.com/precious.txt',
  ];
  for (const uri of addresses) {
    const attempts = await Promise.allSettled([
      store.writeText(uri, 'overwritten'),
      store.readText(uri),
      store.makeDirectory(uri),
      store.delete(uri),
      store.download(server, uri, {}),
    ]);
    expect(
      attempts.map((attempt) => attempt.status),
      uri,
    ).toEqual(Array(5).fill('rejected'));
  }
  await expect(store.writeText(`${root}file-link`, 'overwritten')).rejects.toThrow();
  await expect(store.download(server, `${root}file-link`, {})).rejects.toThrow();
  await store.delete(`${root}file-link`);
  await store.delete(root);
  expect(readFileSync(precious, 'utf8')).toBe('precious');
  expect(existsSync(join(outside, 'new'))).toBe(false);
});

test('a download reports its size first, replaces the file, and keeps no error page', async () => {
  let release = () => {};
  const origin = await startTestServer((request, response) => {
    const { 'x-name': name } = request.headers;
    response.writeHead(request.url === '/gone' ? 404 : 200, { 'Content-Length': 8 }).write(`${name}`);
    if (request.url === '/gone') response.end('gone');
    else release = () => response.end('tail');
  });
  const uri = `${root}list.json`;
  await store.writeText(uri, 'an older and longer file');
  const options = { headers: { 'X-Name': 'head' } };

  const onProgress = vi.fn(() => release());
  expect(await store.download(`${origin}/a`, uri, { ...options, onProgress })).toEqual({ uri, size: 8 });
  expect(onProgress.mock.calls).toEqual([
    [{ bytesWritten: 0, totalBytes: 8 }],
    [{ bytesWritten: 8, totalBytes: 8 }],
  ]);
  expect(await store.readText(uri)).toBe('headtail');

  await expect(store.download(`${origin}/gone`, `${root}other`, options)).rejects.toMatchObject({
    status: 404,
  });
  const overrun = new AbortController();
  const stopped = store.download(`${origin}/a`, `${root}other`, {
    ...options,
    signal: overrun.signal,
    onProgress: () => overrun.abort(new Error('too large')),
  });
  await expect(stopped).rejects.toThrow('too large');
  expect((await store.info(`${root}other`)).exists).toBe(false);
});
