import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import { createServer, get } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { startHost } from '../../host/main';

const directory = mkdtempSync(join(tmpdir(), 'velmora-page-'));
const options = {
  port: 0,
  dataDirectory: join(directory, 'data'),
  pageDirectory: join(directory, 'page'),
  device: 'tv',
  language: 'fr',
  link: null,
} as const;
let browser: Browser;

beforeAll(async () => {
  const [launched] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    build({
      configFile: false,
      logLevel: 'warn',
      build: { outDir: options.pageDirectory, emptyOutDir: true, target: 'chrome120' },
      // In place of the whole app: something that reads from the host as soon as it loads.
      plugins: [
        {
          name: 'small-app',
          load: (id) =>
            id.endsWith('/src/app/entry.ts')
              ? `import { keyValueStore } from '../native/keyValueStore';
                 document.getElementById('root').textContent = 'app with ' + (await keyValueStore.getItem('a'));`
              : null,
        },
      ],
    }),
  ]);
  browser = launched;
});

afterAll(async () => {
  await browser.close();
  rmSync(directory, { recursive: true, force: true });
});

const showsApp = (page: Page) => page.getByText('app with null').waitFor();

test('one page at a time has the app; the other says so and takes it back when asked', async () => {
  const host = await startHost(options);
  const context = await browser.newContext();
  const first = await context.newPage();
  await first.goto(host.newAddress());
  await showsApp(first);
  expect(first.url()).not.toContain('word');

  const second = await context.newPage();
  await second.goto(host.origin);
  await showsApp(second);
  await first.getByText('Velmora est ouvert dans une autre fenêtre').waitFor();
  expect(await first.getByText('app with').count()).toBe(0);

  await first.keyboard.press('Enter');
  await showsApp(first);
  await second.getByText('Velmora est ouvert dans une autre fenêtre').waitFor();
  await context.close();
  await host.close();
});

test('a page whose host ends says so, and leads whoever takes its port into no later start', async () => {
  const host = await startHost(options);
  const port = Number(new URL(host.origin).port);
  const context = await browser.newContext();
  const [page, takenOver] = [await context.newPage(), await context.newPage()];
  await takenOver.goto(host.newAddress());
  await showsApp(takenOver);
  await page.goto(host.origin);
  await showsApp(page);
  await takenOver.getByText('autre fenêtre').waitFor();
  await host.close();

  const cookies: string[] = [];
  const stranger = createServer((request, response) => {
    cookies.push(request.headers.cookie ?? '');
    response.end('<title>Enter your password</title>');
  }).listen(port, '127.0.0.1');
  const next = await startHost(options);
  const window = await context.newPage();
  await window.goto(next.newAddress());
  await showsApp(window);
  await page.getByText('ouvrez l’adresse qu’il affichera').waitFor();
  await takenOver.keyboard.press('Enter');
  await takenOver.getByText('ouvrez l’adresse qu’il affichera').waitFor();
  // Whatever an old page asks for by itself, it goes on asking of the stranger.
  await page.evaluate(() => fetch('/picture'));
  expect(await page.title()).not.toContain('password');
  expect(cookies.at(-1)).toContain('velmora=');
  const { host: nextName, port: nextPort } = new URL(next.origin);
  for (const cookie of cookies) {
    const request = get({ host: '127.0.0.1', port: nextPort, headers: { cookie, host: nextName } });
    const [reply] = await once(request, 'response');
    expect(reply.statusCode).toBe(403);
  }
  stranger.close();
  stranger.closeAllConnections();
  await context.close();
  await next.close();
});

test('a page that only its connection has left loads again', async () => {
  const host = await startHost(options);
  const page = await browser.newPage();
  let breakOff = () => {};
  await page.routeWebSocket(/./, (socket) => {
    socket.connectToServer();
    breakOff = () => void socket.close();
  });
  // After a computer's sleep the network may come and go: the first look for the host fails, too.
  let asked = 0;
  await page.route('**/sign', (route) => {
    asked += 1;
    return asked === 2 ? route.abort() : route.continue();
  });
  await page.goto(host.newAddress());
  await showsApp(page);
  breakOff();
  const notice = page.getByText('Velmora s’est arrêté');
  await notice.waitFor();
  await notice.waitFor({ state: 'detached' });
  await showsApp(page);
  await page.close();
  await host.close();
});
