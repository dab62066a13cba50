import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { chromium, type Page } from 'playwright';
import { build } from 'vite';
import { findChromium } from '../../host/findChromium.mjs';
import type { Figure } from './Bench';

const ORIGIN = 'http://localhost';
const HOLD_MS = 10_000;
// What a remote sends while a key is held.
const REPEAT_MS = 33;

/** What a key costs on a full screen, and what a held key does to frames and memory in the longest lists. */
export default async function measureFocus(): Promise<Figure[]> {
  const directory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  await build({
    configFile: resolve('vite.config.ts'),
    logLevel: 'warn',
    root: resolve('tests/bench/focusPage'),
    build: { outDir: directory, emptyOutDir: true, sourcemap: false },
  });
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
  try {
    const page = await browser.newPage({ viewport: { width: 1920, height: 1080 } });
    page.on('pageerror', (error) => console.error(error));
    await page.route(`${ORIGIN}/**`, (route) => {
      const { pathname } = new URL(route.request().url());
      return route.fulfill({ path: join(directory, pathname === '/' ? 'index.html' : pathname) });
    });
    await page.goto(ORIGIN);
    await page.waitForFunction('window.measurements');

    const keys = (await page.evaluate('measurements.keysAmong(20, 25)')) as number[];
    keys.sort((a, b) => a - b);
    return [
      { what: 'a key among 500 elements, median (under 8 ms)', took: keys[keys.length / 2] ?? Number.NaN },
      ...(await holdDown(page, '60,000 channels', 1)),
      ...(await holdDown(page, '60,000 posters', 8)),
    ];
  } finally {
    await browser.close();
    rmSync(directory, { recursive: true });
  }
}

async function holdDown(page: Page, what: string, columns: number): Promise<Figure[]> {
  await page.evaluate(`measurements.showList(${columns})`);
  await setTimeout(1_500);
  const before = await usedMegabytes(page);
  const frames = await page.evaluateHandle<() => { longest: number; focused?: string }>(
    'measurements.watchFrames()',
  );
  const end = performance.now() + HOLD_MS;
  let presses = 0;
  while (performance.now() < end) {
    presses += 1;
    const next = performance.now() + REPEAT_MS;
    await page.keyboard.down('ArrowDown');
    await setTimeout(Math.max(0, next - performance.now()));
  }
  await page.keyboard.up('ArrowDown');
  const { longest, focused } = await frames.evaluate((stop) => stop());
  const expected = `item ${presses * columns}`;
  if (focused !== expected) throw new Error(`${what}: ${focused} has focus, not ${expected}`);
  const after = await usedMegabytes(page);
  return [
    { what: `longest frame, Down held 10 s in ${what} (at most 50 ms)`, took: longest },
    { what: `memory after it / before`, took: after, floor: before, limit: 1.3, unit: 'MB' },
  ];
}

async function usedMegabytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 1e6;
}
