import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { openBuiltApp } from './openBuiltApp';
import { watchFrames } from './watchFrames';

const ROUNDS = 5;
const HOLD_MS = 10_000;
// What a remote sends while a key is held.
const REPEAT_MS = 33;

const focused = (page: Page, name: string) =>
  page.waitForFunction((name) => document.activeElement?.ariaLabel === name, name);

/** Milliseconds from the press on the tab to its first focused channel; the best of some rounds. */
async function openTab(page: Page): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  for (let round = 0; round < ROUNDS; round += 1) {
    await focused(page, round === 0 ? 'Home' : 'Live-TV');
    if (round === 0) await page.keyboard.press('ArrowDown');
    await delay(500);
    const took = await page.evaluate(async () => {
      const start = performance.now();
      for (const type of ['keydown', 'keyup'])
        window.dispatchEvent(new KeyboardEvent(type, { key: 'Enter' }));
      while (!document.activeElement?.textContent?.startsWith('1')) await new Promise(requestAnimationFrame);
      return performance.now() - start;
    });
    best = Math.min(best, took);
    await delay(500);
    if (round < ROUNDS - 1) await page.keyboard.press('Escape');
  }
  return best;
}

async function usedMegabytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 1e6;
}

async function holdDown(page: Page): Promise<Figure[]> {
  const before = await usedMegabytes(page);
  const frames = await page.evaluateHandle(watchFrames);
  const end = performance.now() + HOLD_MS;
  while (performance.now() < end) {
    const next = performance.now() + REPEAT_MS;
    await page.keyboard.down('ArrowDown');
    await delay(Math.max(0, next - performance.now()));
  }
  await page.keyboard.up('ArrowDown');
  const { longest } = await frames.evaluate((stop) => stop());
  const grown = (await usedMegabytes(page)) - before;
  return [
    { what: 'longest frame, Down held 10 s in the channel list (at most 50 ms)', took: longest },
    { what: 'memory that it leaves behind (at most 10 MB)', took: grown, unit: 'MB' },
  ];
}

/** The live tab, with a small and with a very large provider. */
export default async function measureLive(): Promise<Figure[]> {
  const measure = async <T>(channels: number, run: (page: Page) => Promise<T>) => {
    const { page, reload, close } = await openBuiltApp({ channels, movies: 20, series: 0 });
    try {
      await reload();
      return await run(page);
    } finally {
      await close();
    }
  };
  const floor = await measure(500, openTab);
  return measure(50_000, async (page) => [
    {
      what: 'tab to first focused channel, 50,000 / 500 channels',
      took: await openTab(page),
      floor,
      limit: 1.5,
    },
    ...(await holdDown(page)),
  ]);
}
