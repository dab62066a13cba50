import { mkdtempSync, rmSync } from 'node:fs';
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

test('a page whose host goes away says so, and loads again when it is back', async () => {
  const host = await startHost(options);
  const page = await browser.newPage();
  await page.goto(host.newAddress());
  await showsApp(page);
  await host.close();
  const notice = page.getByText('Velmora s’est arrêté');
  await notice.waitFor();

  const restarted = await startHost({ ...options, port: Number(new URL(host.origin).port) });
  await notice.waitFor({ state: 'detached' });
  await showsApp(page);
  await page.close();
  await restarted.close();
});
