import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { holdDownInTab, openTab } from './measureTab';
import { openBuiltApp } from './openBuiltApp';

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
  const floor = await measure(500, (page) => openTab(page, 'Live-TV', 1));
  return measure(50_000, async (page) => [
    {
      what: 'tab to first focused channel, 50,000 / 500 channels',
      took: await openTab(page, 'Live-TV', 1),
      floor,
      limit: 1.5,
    },
    ...(await holdDownInTab(page, 'the channel list')),
  ]);
}
