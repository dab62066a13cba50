import { expect, test } from 'vitest';
import type { LibraryChannel } from '../libraryTypes';
import { buildProviderLibraryQuery, type ProviderLibraryQueryOptions } from './buildProviderLibraryQuery';
import { getProviderLibraryCounts, listCategories, queryChannels } from './catalogueReads';
import { beginProviderLibraryImport } from './importSession';
import { getProviderLibraryReader } from './providerLibraryDatabase';
import { deleteProviderLibrary } from './providerLibraryMaintenance';

function seededRandom(seed: number): (below: number) => number {
  let state = seed;
  return (below) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((state / 2 ** 32) * below);
  };
}

/** The list as a provider has it after a while: some channels gone, some new, some changed, in another order. */
function changeList(channels: LibraryChannel[], random: (below: number) => number, round: number) {
  const kept = channels.filter(() => random(10) > 0).map((channel) => ({ ...channel }));
  for (const channel of kept) {
    if (random(5) === 0) channel.name = `Renamed ${random(50)}`;
    if (random(5) === 0) channel.providerOrder = random(40);
    if (random(9) === 0) channel.isAdult = !channel.isAdult;
  }
  const added = Array.from({ length: random(1_200) + 300 }, (_, index) => ({
    id: `${round}-${index}`,
    name: `Channel ${random(300)}`,
    url: `http://tv.example/${round}/${index}`,
    categoryId: `${random(2)}`,
    providerOrder: random(2) ? random(2_000) : undefined,
    isAdult: random(8) === 0,
  }));
  return random(2) ? [...kept, ...added] : [...added, ...kept];
}

async function importChannels(providerId: string, channels: LibraryChannel[], batch: number) {
  const session = await beginProviderLibraryImport(providerId, { section: 'live' });
  for (let start = 0; start < channels.length; start += batch) {
    await session.insertChannelsBatch(channels.slice(start, start + batch));
  }
  return session;
}

/** What SQLite gives when it sorts the whole list for each page. */
async function sortedPage(providerId: string, options: ProviderLibraryQueryOptions): Promise<string[]> {
  const { sql, valuesFor } = buildProviderLibraryQuery('live', options);
  const reader = await getProviderLibraryReader();
  return (await reader.all<{ id: string }>(sql, valuesFor(providerId))).map(({ id }) => id);
}

async function libraryOf(providerId: string) {
  const categories = await listCategories(providerId, 'live');
  return {
    counts: await getProviderLibraryCounts(providerId),
    categories: categories.map(({ providerId: _, ...category }) => category),
    channels: await queryChannels(providerId, { includeAdult: true, limit: 60_000 }),
  };
}

test.each([1, 2, 3])(
  'imports of a changing list give the library that one import gives (seed %i)',
  async (seed) => {
    const random = seededRandom(seed);
    let channels: LibraryChannel[] = [];
    for (let round = 0; round < 6; round++) {
      channels = changeList(channels, random, round);
      const session = await importChannels('changing', channels, 500);
      // Others fill the same tables at the same time, some until after this publish.
      const other = await importChannels(`other ${round % 2}`, channels.slice(0, random(900) + 100), 500);
      if (random(2)) await other.commit();
      await session.commit();

      const pages = Array.from({ length: 12 }, () => ({
        categoryId: random(2) ? `${random(2)}` : undefined,
        includeAdult: random(2) === 1,
        limit: random(300) + 1,
        offset: random(channels.length + 50),
      }));
      const read = await Promise.all(pages.map((page) => queryChannels('changing', page)));
      for (const [index, page] of pages.entries()) {
        expect(read[index]?.map(({ id }) => id)).toEqual(await sortedPage('changing', page));
      }
      if (!random(3)) await other.rollback().catch(() => {});
    }
    await deleteProviderLibrary('fresh');
    await (await importChannels('fresh', channels, 500)).commit();
    expect(await libraryOf('changing')).toEqual(await libraryOf('fresh'));
  },
);
