import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium } from 'playwright';
import { build } from 'vite';
import { findChromium } from '../../host/findChromium.mjs';
import { startHost } from '../../host/main';
import type { Figure } from './Bench';

const LOADS = 10;

/** How long the built app takes to its first screen, from the request of the page to the end of the splash. */
export default async function measureStart(): Promise<Figure[]> {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  const pageDirectory = join(directory, 'page');
  await build({
    configFile: resolve('vite.config.ts'),
    logLevel: 'warn',
    build: { outDir: pageDirectory, emptyOutDir: true, sourcemap: false },
  });
  const started = performance.now();
  const host = await startHost({
    port: 0,
    dataDirectory: join(directory, 'data'),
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
      const isSplash = (node: Node) => node instanceof HTMLElement && node.dataset.testid === 'splash';
      new MutationObserver((changes) => {
        if (changes.some(({ removedNodes }) => [...removedNodes].some(isSplash)))
          performance.mark('first screen');
      }).observe(document, { childList: true, subtree: true });
    });
    await page.goto(host.address);
    const loads: number[] = [];
    for (let load = 0; load < LOADS; load++) {
      await page.goto(new URL('/', host.address).href);
      const mark = await page.waitForFunction(
        () => performance.getEntriesByName('first screen')[0]?.startTime,
      );
      loads.push((await mark.jsonValue()) as number);
    }
    return [
      { what: 'start of the host', took: hostStart },
      { what: 'page load to the first screen', took: Math.min(...loads) },
    ];
  } finally {
    await browser.close();
    await host.close();
    rmSync(directory, { recursive: true, force: true });
  }
}
