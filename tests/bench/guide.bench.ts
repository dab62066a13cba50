import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { holdKeyInTab } from './measureTab';
import { openBuiltApp } from './openBuiltApp';
import { storeWeekOfGuide, titleAt } from './storeWeekOfGuide';

const CHANNELS = 50_000;

/** The guide of a very large provider, with its programmes of seven days. */
export default async function measureGuide(): Promise<Figure[]> {
  const app = await openBuiltApp({ channels: CHANNELS, movies: 20, series: 0 });
  const { page, provider, dataDirectory, reload, close } = app;
  try {
    const keys = Array.from({ length: CHANNELS }, (_, index) => provider.catalogue.channel(index).tvgId);
    storeWeekOfGuide(dataDirectory, keys);
    await reload();
    await page.getByRole('tab', { name: 'Live-TV' }).click();
    // What runs on all channels is in memory now, and no hold has to answer for it.
    await page.getByText(titleAt(Date.now())).first().waitFor();
    await page.getByRole('button', { name: 'EPG grid view' }).click();
    await page.getByText('LIVE').first().waitFor();
    const jump = await jumpToNextDay(page);
    await page.getByRole('button', { name: 'Now Playing' }).click();
    for (const key of ['ArrowDown', 'ArrowDown']) await page.keyboard.press(key);
    return [
      ...(await holdKeyInTab(page, 'Down', 'the guide')),
      ...(await holdKeyInTab(page, 'Right', 'the guide')),
      { what: 'to the programmes of another day (at most 300 ms)', took: jump },
    ];
  } finally {
    await close();
  }
}

/** Milliseconds from the press to the first frame with the programmes of that day in all rows. */
function jumpToNextDay(page: Page): Promise<number> {
  // The view moves by a day less half of itself: this is in it.
  const title = titleAt(Date.now() + 23 * 3_600_000);
  return page.getByRole('button', { name: 'Next day' }).evaluate(async (button: HTMLElement, expected) => {
    const start = performance.now();
    button.click();
    const rows = () => [...document.querySelectorAll('[aria-label^="Channel: "]')];
    while (!rows().every((row) => row.textContent?.includes(expected)))
      await new Promise(requestAnimationFrame);
    return performance.now() - start;
  }, title);
}
