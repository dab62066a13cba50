import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { chromium } from 'playwright';
import { build } from 'vite';
import { createHostModules } from '../../host/createHostModules';
import { findChromium } from '../../host/findChromium.mjs';
import { startHost } from '../../host/main';
import { startProviderServer } from '../provider/startProviderServer';
import type { Figure } from './Bench';

const LOADS = 10;

/** A provider as the current one; the first page that opens takes its library in. */
const storedProvider = (url: string) => ({
  'vl.v4.providers': JSON.stringify([{ id: 'tv', name: 'TV', type: 'm3u', url }]),
  'vl.v4.current-provider': 'tv',
  'vl.v4.install.weather-prompt-handled': 'true',
});

/** How long the built app takes to the tabs over a library that is there, from the request of the page. */
export default async function measureStart(): Promise<Figure[]> {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  const pageDirectory = join(directory, 'page');
  const dataDirectory = join(directory, 'data');
  const provider = await startProviderServer();
  const { keyValueStore, close } = createHostModules({ dataDirectory });
  await keyValueStore.setMany(storedProvider(provider.accounts.m3u.url));
  await build({
    configFile: resolve('vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: pageDirectory, emptyOutDir: true, sourcemap: false },
  });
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
  try {
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 }, bypassCSP: true });
    await page.addInitScript(() => {
      new MutationObserver((_, observer) => {
        if (document.querySelector('[data-testid=splash]')) return;
        if (!document.querySelector('[data-testid=home-nav-home]')) return;
        observer.disconnect();
        performance.mark('first screen');
      }).observe(document, { childList: true, subtree: true });
    });
    const firstScreen = async () => {
      const mark = await page.waitForFunction(
        () => performance.getEntriesByName('first screen')[0]?.startTime,
      );
      return (await mark.jsonValue()) as number;
    };
    await page.goto(host.address);
    while (!(await keyValueStore.getItem('vl.v4.refresh.last.tv'))) await delay(50);
    const loads: number[] = [];
    for (let load = 0; load < LOADS; load++) {
      await page.goto(new URL('/', host.address).href);
      loads.push(await firstScreen());
    }
    return [
      { what: 'start of the host', took: hostStart },
      { what: 'page load to the first screen', took: Math.min(...loads) },
    ];
  } finally {
    await browser.close();
    await host.close();
    await close();
    await provider.close();
    rmSync(directory, { recursive: true, force: true });
  }
}
