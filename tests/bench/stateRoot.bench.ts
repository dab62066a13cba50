/*
 * Measures how long a restarted page takes to get its first channels, with 300,000 of them and
 * with 3,000, and gives the second time as the floor of the first. measureStart waits until the
 * state is initialized, stores the library once, then reloads seven times and keeps the lowest
 * time.
 */
import type { Figure } from './Bench';
import { openHostPage } from './openHostPage';
import type { Measurements } from './statePage/page';

declare const measurements: Measurements;

const LARGE = 300_000;
const SMALL = 3_000;
const STARTS = 7;

/** From the request of the page to the first page of channels, after a restart with such a library. */
async function measureStart(channels: number): Promise<number> {
  const { page, close } = await openHostPage('statePage');
  try {
    await page.waitForFunction("typeof shown !== 'undefined' && !shown.app.isInitializing");
    await page.evaluate((count) => measurements.addLibrary(count), channels);
    const starts: number[] = [];
    for (let start = 0; start < STARTS; start++) {
      await page.reload();
      // After a reload the global is missing at first and then holds 0. Both count as false, so
      // the wait ends only with a real time.
      const first = await page.waitForFunction(
        "typeof measurements !== 'undefined' && measurements.firstChannels",
      );
      starts.push((await first.jsonValue()) as number);
    }
    return Math.min(...starts);
  } finally {
    await close();
  }
}

export default async function measureStateRoot(): Promise<Figure[]> {
  const what = `start to the first channels, ${LARGE} of them / ${SMALL}`;
  return [{ what, floor: await measureStart(SMALL), took: await measureStart(LARGE), limit: 1.5 }];
}
