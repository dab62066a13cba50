import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { holdDownInTab, openTab } from './measureTab';
import { openBuiltApp } from './openBuiltApp';
import { storeWeekOfGuide, titleAt } from './storeWeekOfGuide';

/** The live tab, with a small and with a very large provider, and a guide of seven days. */
export default async function measureLive(): Promise<Figure[]> {
  const measure = async <T>(channels: number, run: (page: Page) => Promise<T>) => {
    const { page, provider, dataDirectory, reload, close } = await openBuiltApp({
      channels,
      movies: 20,
      series: 0,
    });
    try {
      const keys = Array.from({ length: channels }, (_, index) => provider.catalogue.channel(index).tvgId);
      storeWeekOfGuide(dataDirectory, keys);
      await reload();
      return await run(page);
    } finally {
      await close();
    }
  };
  const floor = await measure(500, (page) => openTab(page, 'Live-TV', 1));
  return measure(50_000, async (page) => {
    const took = await openTab(page, 'Live-TV', 1);
    // What runs on all channels is in memory now, and the held key has not to answer for it.
    await page.getByText(titleAt(Date.now())).first().waitFor();
    return [
      { what: 'tab to first focused channel, 50,000 / 500 channels', took, floor, limit: 1.5 },
      ...(await holdDownInTab(page, 'the channel list')),
    ];
  });
}
