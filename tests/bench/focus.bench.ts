import type { Figure } from './Bench';
import { holdDown } from './holdDown';
import { openTvPage } from './openTvPage';

/** What a key costs on a full screen, and what a held key does to frames and memory in the longest lists. */
export default async function measureFocus(): Promise<Figure[]> {
  const { page, close } = await openTvPage('focusPage');
  try {
    const keys = (await page.evaluate('measurements.keysAmong(20, 25)')) as number[];
    keys.sort((a, b) => a - b);
    await page.evaluate('measurements.showList(1)');
    const channels = await holdDown(page, '60,000 channels', 1);
    await page.evaluate('measurements.showList(8)');
    const posters = await holdDown(page, '60,000 posters', 8);
    return [
      { what: 'a key among 500 elements, median (under 8 ms)', took: keys[keys.length / 2] ?? Number.NaN },
      ...channels,
      ...posters,
    ];
  } finally {
    await close();
  }
}
