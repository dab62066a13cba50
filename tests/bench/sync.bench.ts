import type { Figure } from './Bench';
import { bestOf } from './bestOf';
import { openHostPage } from './openHostPage';
import type { Measurements } from './syncPage/page';

declare const measurements: Measurements;

const ROUNDS = 5;
const LIMIT_MS = 50;

/** How long sync holds up the page, with 20 providers, 5,000 favourites and 50,000 channels in an order. */
export default async function measureSync(): Promise<Figure[]> {
  const { page, close } = await openHostPage('syncPage');
  const pass = (status: string) => page.evaluate((expected) => measurements.pass(expected), status);
  const passes = {
    'that sends a change': async () => {
      await page.evaluate(() => measurements.changeHere());
      return pass('uploaded');
    },
    'that takes a change over': async () => {
      await page.evaluate(() => measurements.changeElsewhere());
      return pass('downloaded');
    },
    'with nothing to do': () => pass('upToDate'),
  };
  try {
    await page.evaluate(() => measurements.fill());
    await page.reload();
    await page.waitForFunction('window.measurements');
    await page.evaluate(() => measurements.begin());
    const figures: Figure[] = [];
    for (const [what, took] of Object.entries(passes)) {
      const best = await bestOf(ROUNDS, { took, floor: async () => LIMIT_MS });
      figures.push({ what: `longest hold in a pass ${what}`, ...best, limit: 1 });
    }
    return figures;
  } finally {
    await close();
  }
}
