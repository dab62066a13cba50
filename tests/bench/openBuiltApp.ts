import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { chromium } from 'playwright';
import { build } from 'vite';
import { buildPageScripts } from '../../host/bundleForNode.mjs';
import { findChromium } from '../../host/findChromium.mjs';
import { startHost } from '../../host/main';
import { STALKER_CREDENTIALS_SECURE_KEY_PREFIX } from '../../src/core/storage/storageKeys';
import { writeClient } from '../cloud/writeClient';
import { createHostModules } from '../createHostModules';
import { type ProviderServerOptions, startProviderServer } from '../provider/startProviderServer';

export const LAST_REFRESH_KEY = 'vl.v4.refresh.last.tv';

const LONGEST_LOAD_MS = 180_000;

/** Fails where the app takes in nothing more: it tries again after minutes, and a bench would wait for ever. */
export function createPatience(): () => void {
  const end = performance.now() + LONGEST_LOAD_MS;
  return () => {
    if (performance.now() > end) throw new Error('The library and its guide have not come in whole');
  };
}

/** A provider as the current one; the first page that opens takes its library in. */
const storedProvider = (account: object) => ({
  'vl.v4.providers': JSON.stringify([{ id: 'tv', name: 'TV', ...account }]),
  'vl.v4.current-provider': 'tv',
  'vl.v4.install.weather-prompt-handled': 'true',
});

/** The built app on a television, with the provider's library taken in. `prepare` runs in each page before the app. */
export async function openBuiltApp(
  size: ProviderServerOptions['size'] = {},
  prepare: () => void = () => {},
  hasStreamsToTry = false,
  type: 'm3u' | 'xtream' | 'stalker' = 'm3u',
) {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  const pageDirectory = join(directory, 'page');
  const dataDirectory = join(directory, 'data');
  const provider = await startProviderServer({ size, hasStreamsToTry });
  // Where a bench has a cloud, the app may sign in there.
  if (process.env.VELMORA_CLOUD_SERVICE) writeClient(dataDirectory);
  const { close, ...modules } = createHostModules({ dataDirectory });
  const { keyValueStore, secureStore } = modules;
  await keyValueStore.setMany(storedProvider({ type, ...provider.accounts[type] }));
  // Without the identity that the portal knows it by, the app asks for nothing.
  const { macAddress } = provider.accounts.stalker;
  const identity = { macAddress, deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
  await secureStore.setItem(
    `${STALKER_CREDENTIALS_SECURE_KEY_PREFIX}tv`,
    JSON.stringify(identity),
    'afterFirstUnlockThisDeviceOnly',
  );
  await build({
    configFile: resolve('vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: pageDirectory, emptyOutDir: true, sourcemap: false },
  });
  await buildPageScripts(pageDirectory, resolve('.'));
  const started = performance.now();
  const host = await startHost({
    port: 0,
    dataDirectory,
    pageDirectory,
    device: 'tv',
    language: 'en',
    link: null,
  });
  const hostStart = performance.now() - started;
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  const page = await browser.newPage({ viewport: { width: 1920, height: 1080 }, bypassCSP: true });
  page.on('pageerror', (error) => console.error(error));
  await page.addInitScript(prepare);
  await page.goto(host.newAddress());
  const checkPatience = createPatience();
  while (!(await keyValueStore.getItem(LAST_REFRESH_KEY))) {
    checkPatience();
    await delay(50);
  }
  return {
    page,
    provider,
    dataDirectory,
    openLink: host.openLink,
    keyValueStore,
    /** The host's, over the app's own data folder. */
    modules,
    /** Milliseconds. */
    hostStart,
    /** The page from the beginning, with all that is stored. */
    reload: () => page.goto(host.origin),
    async close() {
      await browser.close();
      await host.close();
      await close();
      await provider.close();
      rmSync(directory, { recursive: true, force: true });
    },
  };
}
