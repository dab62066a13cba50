import { compareProviderLibraryItems } from '../../library/search/compareProviderLibraryItems';
import type { PageReader } from './collectPage';

/** So few items before the page are cheaper to read than to find a way around. */
const MOST_READ_AHEAD = 100;

/**
 * A page of several lists in one order, each of which is in that order itself. Deep pages are found by single items
 * from far ahead: what lies before the least of them cannot belong to the page.
 */
export async function readMergedPage<T extends Parameters<typeof compareProviderLibraryItems>[0]>(
  lists: readonly PageReader<T>[],
  offset: number,
  limit: number,
): Promise<T[]> {
  const starts = lists.map(() => 0);
  let ahead = offset;
  while (ahead > MOST_READ_AHEAD) {
    const step = Math.ceil(ahead / lists.length);
    const probes = await Promise.all(lists.map((read, index) => read(starts[index]! + step - 1, 1)));
    const [least] = probes.flat().sort(compareProviderLibraryItems);
    if (!least) return [];
    starts[probes.findIndex(([item]) => item === least)]! += step;
    ahead -= step;
  }
  const pages = await Promise.all(lists.map((read, index) => read(starts[index]!, ahead + limit)));
  return pages
    .flat()
    .sort(compareProviderLibraryItems)
    .slice(ahead, ahead + limit);
}
