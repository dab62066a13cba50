import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { type Browser, chromium, type Page } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { version } from '../../package.json';
import { startUpdateServer, type UpdateServer } from '../updates/startUpdateServer';
import { createHousehold } from './createHousehold';

let browser: Browser;
let server: UpdateServer;
/** Beside the build, so that the host finds its packages. */
const folder = mkdtempSync(resolve('build', 'updates-'));

beforeAll(async () => {
  [browser, server] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startUpdateServer(),
  ]);
});
afterAll(async () => {
  await Promise.all([browser.close(), server.close()]);
  rmSync(folder, { recursive: true });
});

/** A copy of a built folder in which one text of one file is another. */
function rebuild(name: 'page' | 'host', file: string, text: string, replacement: string): string {
  const copy = join(folder, name);
  cpSync(resolve('build', name), copy, { recursive: true });
  const before = readFileSync(join(copy, file), 'utf8');
  expect(before).toContain(text);
  writeFileSync(join(copy, file), before.replace(text, replacement));
  return copy;
}

test('an update is offered at the start, taken, and there until the next version is installed', async (context) => {
  let data = '';
  const start = createHousehold(browser, context, (dataFolder) => {
    data = dataFolder;
  });
  const pageDirectory = rebuild('page', 'index.html', '<title>Velmora', '<title>Newer Velmora');
  await server.publish({ pageDirectory, runtimeVersion: version, createdAt: Date.now() });
  const first = await start('tv', { updates: server.source });
  await first.remote.waitFor('Later');
  expect(await first.page.title()).toBe('Velmora');
  await first.remote.moveTo('Right', 'Update now');
  await first.remote.press('Enter');
  await expect.poll(() => first.page.title()).toBe('Newer Velmora');
  await first.remote.waitFor('Add New Provider');
  await expect
    .poll(() => existsSync(join(data, 'pages', 'kept.json')), { message: 'it works, and may stay' })
    .toBe(true);
  expect(first.complaints).toEqual([]);

  const second = await start('tv', { updates: server.source });
  await second.remote.waitFor('Add New Provider');
  expect(await second.page.title()).toBe('Newer Velmora');

  const hostFolder = rebuild('host', 'main.js', `version = "${version}"`, 'version = "99.0.0"');
  const third = await start('tv', { updates: server.source, hostFolder });
  await third.remote.waitFor('Add New Provider');
  expect(await third.page.title()).toBe('Velmora');
});

/** The browser looks after a second where the host asks it to do so after many. Gives what ends that. */
async function lookSoon(page: Page): Promise<() => Promise<void>> {
  const session = await page.context().newCDPSession(page);
  session.on('Fetch.requestPaused', ({ requestId, responseStatusCode, responseHeaders = [] }) => {
    const hurry = ({ name, value }: { name: string; value: string }) =>
      name === 'Refresh' ? { name, value: value.replace(/^\d+/, '1') } : { name, value };
    void session.send('Fetch.continueResponse', {
      requestId,
      responseCode: responseStatusCode,
      responseHeaders: responseHeaders.map(hurry),
    });
  });
  await session.send('Fetch.enable', { patterns: [{ urlPattern: '*/', requestStage: 'Response' }] });
  return () => session.detach();
}

test('an update that shows nothing gives way to the page before it, one that works stays', async (context) => {
  let data = '';
  const start = createHousehold(browser, context, (dataFolder) => {
    data = dataFolder;
  });
  const publish = async (text: string, replacement: string) => {
    const pageDirectory = rebuild('page', 'index.html', text, replacement);
    await server.publish({ pageDirectory, runtimeVersion: version, createdAt: Date.now() });
  };
  await publish('<script type="module"', '<script type="none"');
  const { page, remote } = await start('tv', { updates: server.source });
  const update = async () => {
    await remote.waitFor('Later');
    await remote.moveTo('Right', 'Update now');
    await remote.press('Enter');
  };
  const looked = () => page.waitForResponse(/look-again/).then((answer) => answer.status());
  const lookInTime = await lookSoon(page);
  const black = looked();
  await update();
  expect(await black).toBe(302);
  await remote.waitFor('Later');
  await lookInTime();

  await publish('<title>Velmora', '<title>Newer Velmora');
  await update();
  await expect.poll(() => page.title()).toBe('Newer Velmora');
  await remote.waitFor('Add New Provider');
  await expect.poll(() => existsSync(join(data, 'pages', 'kept.json'))).toBe(true);
  const complete = looked();
  await page.evaluate(() => location.assign('/look-again'));
  expect(await complete).toBe(204);
  await remote.waitFor('Add New Provider');
  expect(await page.title()).toBe('Newer Velmora');
});
