import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { holdDown } from './holdDown';
import { openTvPage } from './openTvPage';

const TURNS = ['ArrowDown', 'ArrowRight', 'ArrowDown', 'ArrowLeft'];

/** The poster grid of the movies, with all that follows its focus. */
export default async function measureGrid(): Promise<Figure[]> {
  const { page, close } = await openTvPage('gridPage');
  try {
    await page.waitForFunction('document.activeElement.dataset.testid === "item 0"');
    const held = await holdDown(page, '60,000 posters', 8);
    return [
      // No thumb is faster.
      ...(await pressToPaint(page, 'key press to painted focus', 60)),
      ...(await pressToPaint(page, 'the same, each press right after the one before', 0)),
      ...held,
    ];
  } finally {
    await close();
  }
}

async function pressToPaint(page: Page, what: string, pauseMs: number): Promise<Figure[]> {
  const watch = await page.evaluateHandle<() => number[]>('watchPaints()');
  for (let press = 0; press < 200; press += 1) {
    await page.keyboard.press(TURNS[press % TURNS.length] ?? '');
    if (pauseMs > 0) await setTimeout(pauseMs);
  }
  const paints = await watch.evaluate((stop) => stop());
  const share = (part: number) => paints[Math.floor(paints.length * part)] ?? Number.NaN;
  return [
    { what: `${what}, median (at most 2 frames, 33 ms)`, took: share(0.5) },
    { what: `${what}, 95 of 100`, took: share(0.95) },
  ];
}
