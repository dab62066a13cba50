import { setTimeout } from 'node:timers/promises';
import type { Page } from 'playwright';
import type { Figure } from './Bench';

const HOLD_MS = 10_000;
// What a remote sends while a key is held.
const REPEAT_MS = 33;

/** Holds Down in a list that the page has just shown, whose items are called "item 0" and so on. */
export async function holdDown(page: Page, what: string, columns: number): Promise<Figure[]> {
  let presses = 0;
  const press = async () => {
    presses += 1;
    const next = performance.now() + REPEAT_MS;
    await page.keyboard.down('ArrowDown');
    await setTimeout(Math.max(0, next - performance.now()));
  };
  // Away from the start, where rows are drawn on one side only.
  while (presses < 50) await press();
  await setTimeout(1_500);
  const before = await usedMegabytes(page);
  const frames = await page.evaluateHandle<() => { longest: number; focused?: string }>(
    'measurements.watchFrames()',
  );
  const end = performance.now() + HOLD_MS;
  while (performance.now() < end) await press();
  await page.keyboard.up('ArrowDown');
  const { longest, focused } = await frames.evaluate((stop) => stop());
  const expected = `item ${presses * columns}`;
  if (focused !== expected) throw new Error(`${what}: ${focused} has focus, not ${expected}`);
  const after = await usedMegabytes(page);
  return [
    { what: `longest frame, Down held 10 s in ${what} (at most 50 ms)`, took: longest },
    { what: `memory after it / before, ${what}`, took: after, floor: before, limit: 1.3, unit: 'MB' },
  ];
}

async function usedMegabytes(page: Page): Promise<number> {
  const session = await page.context().newCDPSession(page);
  await session.send('HeapProfiler.collectGarbage');
  const { usedSize } = await session.send('Runtime.getHeapUsage');
  await session.detach();
  return usedSize / 1e6;
}
