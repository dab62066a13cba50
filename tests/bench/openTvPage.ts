/*
 * Builds one of the bench's pages with Vite into a temporary directory and shows it in Chromium at
 * 1920 by 1080. No server runs: requests to the page's origin are answered straight from that
 * directory. The caller gets the page once it has set window.measurements, and has to call close
 * to end the browser and delete the directory.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { chromium, type Page } from 'playwright';
import { build } from 'vite';
import { findChromium } from '../../host/findChromium.mjs';

const ORIGIN = 'http://localhost';

/** Opens one of the bench's own pages on a television's screen, without a host. */
export async function openTvPage(folder: string): Promise<{ page: Page; close(): Promise<void> }> {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  await build({
    configFile: resolve('vite.config.ts'),
    logLevel: 'warn',
    root: resolve('tests/bench', folder),
    build: { outDir: directory, emptyOutDir: true, sourcemap: false },
  });
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
  page.on('pageerror', (error) => console.error(error));
  // The root path becomes index.html; any other path is taken as a file of the build.
  await page.route(`${ORIGIN}/**`, (route) => {
    const { pathname } = new URL(route.request().url());
    return route.fulfill({ path: join(directory, pathname === '/' ? 'index.html' : pathname) });
  });
  await page.goto(ORIGIN);
  await page.waitForFunction('window.measurements');
  return {
    page,
    async close() {
      await browser.close();
      rmSync(directory, { recursive: true });
    },
  };
}
