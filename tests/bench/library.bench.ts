import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fingerprint } from '../../src/core/fingerprint';
import type * as Library from '../../src/library/catalogue/providerLibrary';
import type { LibraryChannel } from '../../src/library/libraryTypes';
import { installNativeModules } from '../../src/native/nativeModules';
import { createHostModules } from '../createHostModules';
import type { Figure } from './Bench';
import { bareInsertion } from './bareInsertion';

const LARGE = 300_000;
const SMALL = 3_000;
const CATEGORIES = 10;
const PAGE = 100;
const BATCH = 500;

let beginProviderLibraryImport: typeof Library.beginProviderLibraryImport;
let queryChannels: typeof Library.queryChannels;

async function stage(providerId: string, channels: readonly LibraryChannel[]) {
  const session = await beginProviderLibraryImport(providerId, { section: 'live' });
  for (let start = 0; start < channels.length; start += BATCH) {
    await session.insertChannelsBatch(channels.slice(start, start + BATCH));
  }
  return session;
}

/** Channels as a playlist gives them: their ids are hashes, so no two neighbours lie together in an index. */
function playlistChannels(count: number): LibraryChannel[] {
  return Array.from({ length: count }, (_, index) => {
    const number = index + 1;
    const category = Math.floor((index * CATEGORIES) / count);
    return {
      id: `m3u:${fingerprint(`address ${number}`)}~${fingerprint(`name ${number}`)}`,
      providerOrder: index,
      name: `${['DE', 'FR', 'UK', 'GR'][index % 4]}: Evening Channel ${number % 9973} HD`,
      url: `http://provider.example:8080/live/user/password/${number}.ts`,
      logo: `http://pictures.example/logos/${number}.png`,
      group: `Group ${category}`,
      categoryId: `${category}`,
      tvgId: `evening${number}.tv`,
      epgChannelId: `evening${number}.tv`,
      isAdult: index % 1_000 < 20,
    };
  });
}

/** A page of 100 channels at the four places that matter, with all channels visible. */
function pages(providerId: string, count: number): Record<string, () => Promise<unknown>> {
  const read = (offset: number, categoryId?: string) => () =>
    queryChannels(providerId, { categoryId, includeAdult: true, limit: PAGE, offset });
  const inCategory = count / CATEGORIES;
  return {
    'first page': read(0),
    'last page': read(count - PAGE),
    'first page of a category': read(0, '5'),
    'last page of a category': read(inCategory - PAGE, '5'),
  };
}

/** The middle of many readings; the first one, which may lay out the order, is not among them. */
async function usualTime(work: () => Promise<unknown>): Promise<number> {
  await work();
  const readings: number[] = [];
  for (let round = 0; round < 101; round++) readings.push(await time(work));
  return readings.sort((a, b) => a - b)[50] ?? Number.NaN;
}

async function time(work: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await work();
  return performance.now() - start;
}

/** Reads pages until `end` settles. Gives the longest that one took. */
async function longestRead(reads: (() => Promise<unknown>)[], end: Promise<unknown>): Promise<number> {
  let isOver = false;
  end.finally(() => {
    isOver = true;
  });
  let longest = 0;
  while (!isOver) for (const read of reads) longest = Math.max(longest, await time(read));
  return longest;
}

export default async function measureLibrary(): Promise<Figure[]> {
  const dataDirectory = mkdtempSync(join(tmpdir(), 'velmora-bench-'));
  const { close, ...modules } = createHostModules({ dataDirectory });
  installNativeModules(modules);
  // These modules read the installed ones when they load.
  ({ beginProviderLibraryImport, queryChannels } = await import(
    '../../src/library/catalogue/providerLibrary'
  ));
  const figures: Figure[] = [];
  try {
    const small = await stage('small', playlistChannels(SMALL));
    await small.commit();
    const floors: Record<string, number> = {};
    for (const [what, read] of Object.entries(pages('small', SMALL))) floors[what] = await usualTime(read);

    const channels = playlistChannels(LARGE);
    const floor = bareInsertion(channels);
    const took = await time(async () => (await stage('large', channels)).commit());
    figures.push({ what: 'import 300,000 channels / bare insertion', took, floor, limit: 3 });

    const large = pages('large', LARGE);
    for (const [what, read] of Object.entries(large)) {
      figures.push({
        what: `${what} of 300,000 / of 3,000`,
        took: await usualTime(read),
        floor: floors[what],
        limit: 3,
      });
    }
    // Adult items left out: a view that no import has laid out in advance, like every view after a start.
    const laidOut = await time(() => queryChannels('large'));
    figures.push({ what: 'very first page of a view of 300,000', took: laidOut });
    for (const search of ['channel 12', 'evening', 'nowhere']) {
      const took = await usualTime(() => queryChannels('large', { search, includeAdult: true }));
      figures.push({ what: `search for "${search}" in 300,000`, took });
    }

    const again = await stage('large', channels);
    const reads = Object.values(large);
    const idle = await longestRead(reads, new Promise((resolve) => setTimeout(resolve, 3_000)));
    figures.push({ what: 'longest page read', took: idle });
    const publishing = again.commit();
    const held = await longestRead(
      reads,
      publishing.then(() => Promise.all(reads.map((read) => read()))),
    );
    figures.push({ what: 'longest page read while 300,000 are published', took: held });
    return figures;
  } finally {
    await close();
    rmSync(dataDirectory, { recursive: true });
  }
}
