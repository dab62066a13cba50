import { closeSync, openSync, readdirSync, statSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import Database from 'better-sqlite3';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createHousehold } from './createHousehold';
import { addProvider, declineWeather } from './firstSteps';

let browser: Browser;
let provider: ProviderServer;
beforeAll(async () => {
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    startProviderServer(),
  ]);
});
afterAll(() => Promise.all([browser.close(), provider.close()]));

const NOISE = Buffer.alloc(16_384, 'noise');

/** Writes noise over a file from `start` to its end, as a failing disk does. */
function damage(file: string, start: number): void {
  // Connections that close at the same moment leave all rows in the log, where no noise would reach them.
  new Database(file).exec('PRAGMA wal_checkpoint(TRUNCATE)').close();
  const disk = openSync(file, 'r+');
  const end = Math.max(statSync(file).size, start + NOISE.length);
  for (let at = start; at < end; at += NOISE.length) writeSync(disk, NOISE, 0, NOISE.length, at);
  closeSync(disk);
}

test.for([
  { what: 'a library that ends in noise', name: 'velmora_provider_library_v4.db', from: 65_536 },
  { what: 'a guide that is no database any more', name: 'velmora_epg_v4.db', from: 0 },
])('$what is set aside, and loads once more', async ({ name, from }, context) => {
  let databases = '';
  const start = createHousehold(browser, context, (folder) => {
    databases = join(folder, 'databases');
  });
  const first = await start();
  const { url, epgUrl } = provider.accounts.m3u;
  const fields = { 'Server URL': url, 'XMLTV EPG URL (optional)': epgUrl };
  await addProvider(first.remote, { kind: 'M3U Playlist', fields, keyboard: 'real' });
  await declineWeather(first.remote);
  await first.page.getByRole('button', { name: 'Play' }).waitFor();
  await first.close();
  damage(join(databases, name), from);

  const second = await start();
  await second.page.getByText('Your library is loading again').waitFor();
  await second.remote.press('Enter');
  await second.page.getByRole('button', { name: 'Play' }).waitFor();
  expect(
    readdirSync(databases).filter((file) => file.startsWith('damaged') && file.endsWith(name)),
  ).toHaveLength(1);
});
