import { spawn } from 'node:child_process';
import { generateKeyPairSync } from 'node:crypto';
import { once } from 'node:events';
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  statfsSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { startUpdateServer, type UpdateServer } from '../../tests/updates/startUpdateServer';
import { bundleForNode } from '../bundleForNode.mjs';
import { createHttpClient } from '../http/createHttpClient';
import { openPageUpdates } from './openPageUpdates';
import { packUpdate } from './updateArchive.mjs';

const INSTALLED = '1.0.0';
const UPDATE = { runtimeVersion: INSTALLED, createdAt: 1_000 };

let home: string;
let server: UpdateServer;

beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'velmora-page-'));
  server = await startUpdateServer();
  writePage('built-in', 'the built-in page');
  writePage('newer', 'the newer page');
  return async () => {
    await server.close();
    rmSync(home, { recursive: true });
  };
});

function writePage(name: string, text: string): string {
  const folder = join(home, name);
  mkdirSync(join(folder, 'assets'), { recursive: true });
  writeFileSync(join(folder, 'index.html'), text);
  writeFileSync(join(folder, 'assets', 'app-1.js'), `// of ${text}`);
  writeFileSync(join(folder, 'assets', 'app-1.js.map'), 'for those who look for faults');
  return folder;
}

const settings = (runtimeVersion = INSTALLED, releasedAt = new Date(0).toISOString()) => ({
  source: { ...server.source, releasedAt },
  folder: join(home, 'pages'),
  builtIn: join(home, 'built-in'),
  runtimeVersion,
});

/** The host after a start. */
async function start(runtimeVersion?: string, releasedAt?: string, keepFree?: number) {
  const { updates, directory, routes } = await openPageUpdates({
    ...settings(runtimeVersion, releasedAt),
    keepFree,
    httpClient: createHttpClient(),
  });
  if (!updates) throw new Error('There is an update server');
  return { ...updates, routes, shown: () => readFileSync(join(directory(), 'index.html'), 'utf8') };
}

/** As the browser does by itself after a while; tells the status of the answer. */
async function lookAgain(routes: Awaited<ReturnType<typeof start>>['routes']): Promise<number> {
  const page = createServer((request, response) => void routes[request.url ?? '']?.(request, response));
  onTestFinished(() => void page.close());
  await once(page.listen(0, '127.0.0.1'), 'listening');
  const { port } = page.address() as AddressInfo;
  const { status } = await fetch(`http://127.0.0.1:${port}/look-again`, { redirect: 'manual' });
  return status;
}

async function take(): Promise<void> {
  const app = await start();
  await app.fetch();
  await app.serveFetched();
  await app.reportFirstScreen();
}

test('a newer page is offered, fetched and served, and is there after a restart once it has shown itself', async () => {
  await server.publish({ ...UPDATE, pageDirectory: join(home, 'newer') });
  const first = await start();
  await first.setExtraParam('target', 'tv');
  expect(await first.check()).toEqual({ isAvailable: true });
  expect(server.requests).toEqual(['/redizevodeziz/updates/manifest?runtimeVersion=1.0.0&target=tv']);
  await first.fetch();
  expect(first.shown(), 'the running page still loads files of its own').toBe('the built-in page');
  await first.serveFetched();
  expect(first.shown()).toBe('the newer page');
  expect(await first.check()).toEqual({ isAvailable: false });

  const afterBlackScreen = await start();
  expect(afterBlackScreen.shown()).toBe('the built-in page');
  await take();
  const again = await start();
  expect(again.shown()).toBe('the newer page');
  expect(readdirSync(join(home, 'pages', '1000'), { recursive: true }).sort()).toEqual([
    'assets',
    join('assets', 'app-1.js'),
    'index.html',
  ]);
  await expect(again.fetch()).rejects.toThrow('not for this version');
});

test('a newer page that works stays while the app runs, also where the disk does not keep it', async () => {
  await server.publish({ ...UPDATE, pageDirectory: join(home, 'newer') });
  const app = await start();
  await app.fetch();
  await app.serveFetched();
  mkdirSync(join(home, 'pages', 'kept.json'));
  await expect(app.reportFirstScreen()).rejects.toThrow();
  expect([await lookAgain(app.routes), app.shown()]).toEqual([204, 'the newer page']);
});

test('the page that works is there to go back to, also when one without a picture has fetched the next', async () => {
  await server.publish({ ...UPDATE, pageDirectory: join(home, 'newer') });
  await take();
  const app = await start();
  for (const createdAt of [2_000, 3_000]) {
    await server.publish({ ...UPDATE, createdAt, pageDirectory: writePage('black', `black ${createdAt}`) });
    await app.fetch();
    if (createdAt === 2_000) await app.serveFetched();
  }
  await lookAgain(app.routes);
  expect(app.shown()).toBe('the newer page');
});

test('the built-in page is back as soon as the newer one does not fit or is not whole', async () => {
  await server.publish({ ...UPDATE, pageDirectory: join(home, 'newer') });
  await take();
  expect((await start('1.0.1')).shown(), 'another version was installed').toBe('the built-in page');
  const spoilt: [what: string, path: string, content: string][] = [
    ['a file that ends too early', 'pages/1000/assets/app-1.js', '// of the'],
    ['a record that ends too early', 'pages/kept.json', '{"build":"1.0'],
    ['a page that was built anew', 'built-in/index.html', 'the next built-in page'],
  ];
  for (const [what, path, content] of spoilt) {
    const file = join(home, path);
    const before = readFileSync(file);
    writeFileSync(file, content);
    expect((await start()).shown(), what).toMatch(/built-in page$/);
    writeFileSync(file, before);
    expect((await start()).shown()).toBe('the newer page');
  }
});

test('nobody is offered the page that they have', async () => {
  const pages: [name: string, createdAt: number, isAvailable: boolean][] = [
    ['built-in', 1_000, false],
    ['newer', 1_000, true],
    ['built-in', 2_000, true],
  ];
  for (const [name, createdAt, isAvailable] of pages) {
    await server.publish({ ...UPDATE, createdAt, pageDirectory: join(home, name) });
    expect(await (await start()).check()).toEqual({ isAvailable });
    if (isAvailable) await take();
  }
});

test('what was signed before the release is no update of it, whatever the manifest says', async () => {
  await server.publish({ ...UPDATE, pageDirectory: join(home, 'newer') });
  for (const [releasedAt, isAvailable] of [
    [999, true],
    [1_000, false],
  ] as const) {
    const app = await start(INSTALLED, new Date(releasedAt).toISOString());
    expect(await app.check()).toEqual({ isAvailable });
    if (!isAvailable) await expect(app.fetch()).rejects.toThrow('not for this version');
  }
  await take();
  expect((await start(INSTALLED, new Date(999).toISOString())).shown()).toBe('the newer page');
  expect((await start(INSTALLED, new Date(1_000).toISOString())).shown()).toBe('the built-in page');
});

test('a newer page that does not fit leaves no part of itself, and the disk its last room', async () => {
  await server.publish({ ...UPDATE, pageDirectory: join(home, 'newer') });
  const { bavail, bsize } = statfsSync(home);
  const full = await start(INSTALLED, undefined, bavail * bsize * 2);
  await expect(full.fetch()).rejects.toThrow('no room');
  expect(readdirSync(join(home, 'pages'))).toEqual([]);

  // The name of its second file is longer than any disk takes.
  await withFile(`assets/${'a'.repeat(300)}.js`)();
  const app = await start();
  await expect(app.fetch()).rejects.toThrow('ENAMETOOLONG');
  expect(readdirSync(join(home, 'pages'))).toEqual([]);
  await expect(app.serveFetched()).rejects.toThrow('No newer page');
});

const archive = () => join(server.folder, 'redizevodeziz/updates/page-1000.update');
const sign = (update: object, key = server.privateKey) =>
  packUpdate({ ...UPDATE, files: { 'index.html': Buffer.from('bad') }, ...update }, key);
const withFile = (path: string) => async () =>
  writeFileSync(
    archive(),
    await sign({ files: { 'index.html': Buffer.from('bad'), [path]: Buffer.from('bad') } }),
  );

test.for<[what: string, spoil: () => unknown, reason: RegExp]>([
  [
    'was changed on its way',
    () => {
      const bytes = readFileSync(archive());
      bytes[bytes.length - 9]! ^= 1;
      writeFileSync(archive(), bytes);
    },
    /not signed/,
  ],
  [
    'somebody else has signed',
    async () => {
      const { privateKey } = generateKeyPairSync('ed25519');
      writeFileSync(archive(), await sign({}, privateKey.export({ type: 'pkcs8', format: 'pem' }) as string));
    },
    /not signed/,
  ],
  ['is empty', () => writeFileSync(archive(), ''), /not signed/],
  [
    'is for another version, whatever the manifest says',
    async () => writeFileSync(archive(), await sign({ runtimeVersion: '1.1.0' })),
    /not for this version/,
  ],
  ['does not arrive whole', () => Object.assign(server, { breaksOff: true }), /aborted/],
  ['is larger than any page', () => writeFileSync(archive(), Buffer.alloc(33 * 1024 * 1024)), /too large/],
  ['is missing', () => rmSync(archive()), /404/],
  ['leads up', withFile('../../stolen.js'), /the name/],
  ['leads up from a folder', withFile('assets/../../../stolen.js'), /the name/],
  ['leads to the root', withFile('/tmp/stolen.js'), /the name/],
  ['leads to another drive', withFile('C:\\stolen.js'), /the name/],
])('an archive that %s changes nothing', async ([, spoil, reason]) => {
  await server.publish({ ...UPDATE, pageDirectory: join(home, 'newer') });
  await spoil();
  const app = await start();
  await expect(app.fetch()).rejects.toThrow(reason);
  await expect(app.serveFetched()).rejects.toThrow('No newer page');
  expect(app.shown()).toBe('the built-in page');
  expect(readdirSync(home).sort()).toEqual(['built-in', 'newer']);
});

test('a host that is killed while it unpacks starts with the built-in page, and can fetch once more', async () => {
  const many = writePage('many', 'a page of many files');
  for (let index = 0; index < 2_000; index++) writeFileSync(join(many, 'assets', `part-${index}.js`), '//');
  await server.publish({ ...UPDATE, pageDirectory: many });
  const bundle = join('build', 'run', `updates-${process.pid}`);
  onTestFinished(() => rmSync(bundle, { recursive: true }));
  await bundleForNode(
    { open: 'host/updates/openPageUpdates.ts', client: 'host/http/createHttpClient.ts' },
    bundle,
  );
  const module = (name: string) => JSON.stringify(pathToFileURL(join(bundle, `${name}.js`)).href);
  const script = `
    const { createHttpClient } = await import(${module('client')});
    const { openPageUpdates } = await import(${module('open')});
    const options = { ...${JSON.stringify(settings())}, httpClient: createHttpClient() };
    await (await openPageUpdates(options)).updates.fetch();`;
  const host = spawn(process.execPath, ['--input-type=module', '-e', script], { stdio: 'inherit' });
  onTestFinished(() => void host.kill('SIGKILL'));
  const unpacked = join(home, 'pages', '1000', 'assets');
  const count = () => {
    try {
      return readdirSync(unpacked).length;
    } catch {
      return 0;
    }
  };
  while (count() < 100 && host.exitCode === null) await new Promise(setImmediate);
  host.kill('SIGKILL');
  await once(host, 'exit');
  expect(count()).toBeLessThan(2_001);

  expect((await start()).shown()).toBe('the built-in page');
  await take();
  expect((await start()).shown()).toBe('a page of many files');
  expect(count()).toBe(2_001);
});
