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
    const watch = await page.evaluateHandle<() => number[]>('watchPaints()');
    for (let press = 0; press < 200; press += 1) await page.keyboard.press(TURNS[press % TURNS.length] ?? '');
    const paints = await watch.evaluate((stop) => stop());
    const share = (part: number) => paints[Math.floor(paints.length * part)] ?? Number.NaN;
    return [
      { what: 'key press to painted focus, median (at most 2 frames, 33 ms)', took: share(0.5) },
      { what: 'the same, 95 of 100 presses', took: share(0.95) },
      ...held,
    ];
  } finally {
    await close();
  }
}
