import { cpSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { type Browser, chromium } from 'playwright';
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
