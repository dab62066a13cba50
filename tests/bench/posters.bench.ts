/*
 * Measures how long the tab of films takes to focus a poster with 300,000 films, against the same
 * with 1,000, then runs holdDownInTab with the large number. Each size gets an app of its own, and
 * the small one is closed before the large one opens.
 */
import type { Page } from 'playwright';
import type { Figure } from './Bench';
import { holdDownInTab, openTab } from './measureTab';
import { openBuiltApp } from './openBuiltApp';

/** The tab of films, with a small and with a very large provider. */
export default async function measurePosters(): Promise<Figure[]> {
  const measure = async <T>(movies: number, run: (page: Page) => Promise<T>) => {
    const { page, reload, close } = await openBuiltApp({ channels: 20, movies, series: 0 });
    try {
      await reload();
      return await run(page);
    } finally {
      await close();
    }
  };
  const floor = await measure(1_000, (page) => openTab(page, 'Movies', 2));
  return measure(300_000, async (page) => [
    {
      what: 'tab to first focused poster, 300,000 / 1,000 films',
      took: await openTab(page, 'Movies', 2),
      floor,
      limit: 1.5,
    },
    ...(await holdDownInTab(page, 'the posters')),
  ]);
}
