/*
 * Drives the open app by keyboard, to time the opening of a tab and to see what a held arrow key
 * costs in frames and memory. Times are taken with the page's own clock, while the key repeats are
 * paced from Node.js.
 */
import { setTimeout as delay } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { watchFrames } from './watchFrames';

const ROUNDS = 5;
const HOLD_MS = 10_000;
// What a remote sends while a key is held.
const REPEAT_MS = 33;

/**
 * Milliseconds from the press on the tab, `place` below "Home", to its first focused item; the best of some starts, for
 * the app remembers an open tab.
 */
export async function openTab(page: Page, tab: string, place: number): Promise<number> {
  let best = Number.POSITIVE_INFINITY;
  const waitFor = (name: string) =>
    page.waitForFunction((label) => document.activeElement?.ariaLabel === label, name);
  for (let round = 0; round < ROUNDS; round += 1) {
    // Each round starts from a fresh page with the focus on "Home"; `place` counts the steps down
    // from there.
    await page.reload();
    await waitFor('Home');
    for (let step = 0; step < place; step += 1) await page.keyboard.press('ArrowDown');
    await waitFor(tab);
    await delay(500);
    const took = await page.evaluate(async () => {
      const start = performance.now();
      const before = document.activeElement;
      for (const type of ['keydown', 'keyup'])
        window.dispatchEvent(new KeyboardEvent(type, { key: 'Enter' }));
      // Focus may fall back to the body while the old element is removed, so neither that nor the
      // old element counts as arrival.
      while ([before, document.body].includes(document.activeElement as HTMLElement))
        await new Promise(requestAnimationFrame);
      return performance.now() - start;
    });
    best = Math.min(best, took);
  }
  await delay(500);
  return best;
}

async function usedMegabytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  // Collected first, so that garbage not yet freed is not taken for memory left behind.
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 1e6;
}

export const holdDownInTab = (page: Page, what: string) => holdKeyInTab(page, 'Down', what);

/** In the tab that is open. */
export async function holdKeyInTab(page: Page, key: 'Down' | 'Right', what: string): Promise<Figure[]> {
  const before = await usedMegabytes(page);
  const frames = await page.evaluateHandle(watchFrames);
  const end = performance.now() + HOLD_MS;
  while (performance.now() < end) {
    // The time of the key press is part of the interval: after a press of 10 ms the wait is 23 ms,
    // after one of 40 ms there is none.
    const next = performance.now() + REPEAT_MS;
    // Pressed again without a release, which Playwright sends as a repeat of the held key.
    await page.keyboard.down(`Arrow${key}`);
    await delay(Math.max(0, next - performance.now()));
  }
  await page.keyboard.up(`Arrow${key}`);
  const { longest } = await frames.evaluate((stop) => stop());
  const grown = (await usedMegabytes(page)) - before;
  return [
    { what: `longest frame, ${key} held 10 s in ${what} (at most 50 ms)`, took: longest },
    { what: `memory that ${key} leaves behind in ${what} (at most 10 MB)`, took: grown, unit: 'MB' },
  ];
}
