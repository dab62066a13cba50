import { statSync } from 'node:fs';
import { beforeEach, expect, test, vi } from 'vitest';
import { clock } from '../../native/clock';
import type { LibraryChannel, LibraryMovie, LibrarySeries } from '../libraryTypes';
import type { M3UIdentityEntry } from '../playlistChanges/m3uIdentityAliases';
import {
  getChannelById,
  getProviderLibraryCounts,
  getProviderLibrarySourceGeneration,
  getSeriesById,
  listCategories,
  queryChannels,
  queryMovies,
  querySeries,
} from './catalogueReads';
import { beginProviderLibraryImport } from './importSession';
import { getProviderLibraryReader, initializeProviderLibraryDatabase } from './providerLibraryDatabase';
import {
  clearExpiredProviderLibraries,
  clearProviderLibraryDatabase,
  deleteProviderLibrary,
} from './providerLibraryMaintenance';
import type { ProviderLibraryCommitOptions } from './publishImport';
import { getProviderLibrarySectionCompletion } from './sectionCompletion';

/** What imports do later. By the clock it would come in the middle of a later test. */
let later: (() => void)[];

beforeEach(async () => {
  later = [];
  vi.spyOn(clock, 'setTimer').mockImplementation((run) => {
    later.push(run);
    return () => {};
  });
  vi.spyOn(console, 'error').mockImplementation(() => {});
  await clearProviderLibraryDatabase();
});

const CLOSED = 'Provider library import session is already closed';

function movies(count: number): LibraryMovie[] {
  return Array.from({ length: count }, (_, index) => ({
    id: `${index}`,
    name: `Film ${index}`,
    streamUrl: `http://films.example/${index}.mkv`,
  }));
}

async function stagedMovies(count: number, options: ProviderLibraryCommitOptions = {}) {
  const session = await beginProviderLibraryImport('p', { section: 'movie', ...options });
  expect(await session.insertMoviesBatch(movies(count))).toBe(count);
  return session;
}

async function importMovies(count: number, options?: ProviderLibraryCommitOptions) {
  return (await stagedMovies(count, options)).commit();
}

async function latestSession() {
  const reader = await getProviderLibraryReader();
  return reader.first('SELECT state, error FROM provider_import_sessions ORDER BY rowid DESC LIMIT 1');
}

async function stagedRows(): Promise<number> {
  const reader = await getProviderLibraryReader();
  const row = await reader.first<{ count: number }>(
    `SELECT (SELECT count(*) FROM provider_staged_movies) + (SELECT count(*) FROM provider_import_categories)
       AS count`,
  );
  return row?.count ?? -1;
}

test('items come back as they were given, loosely typed values put right', async () => {
  const locator = { source: 'stalker-api', section: 'live', remoteId: '7' } as const;
  const session = await beginProviderLibraryImport('p');
  await session.insertCategoriesBatch('live', [
    { categoryId: 'news', name: 'The News', sortOrder: 5 },
    { categoryId: 'empty', name: 'Nothing yet', sortOrder: 9 },
  ]);
  await session.insertChannelsBatch([
    {
      id: 'full',
      providerOrder: 2,
      name: ' Café  Straße ',
      url: 'http://tv.example/1',
      logo: 'http://tv.example/1.png',
      group: 'News',
      categoryId: 'news',
      tvgId: 'cafe.tv',
      epgChannelId: 'cafe',
      streamId: 12,
      containerExtension: 'ts',
      isAdult: true,
      tvArchive: '1',
      tvArchiveDuration: 7,
      catchupId: 'c',
      catchupDays: 3,
      catchupSource: 'http://tv.example/archive',
      catchupTimeZone: 'Asia/Kolkata',
      playbackLocator: { ...locator, command: 'ffmpeg http://tv.example/secret' },
    },
    { id: 'replaced', providerOrder: 1, name: 'First form', url: '' },
    { id: 'replaced', providerOrder: 0, name: 'Later form', url: '', group: 'Sport' },
    { providerOrder: 3 } as LibraryChannel,
  ]);
  await session.insertSeriesBatch([
    { id: 's', name: 'Staged', seasons: [] },
    {
      id: 'kept',
      name: 'With its seasons',
      voteAverage: '7.5',
      seasons: [
        {
          id: 'kept:season:1',
          name: 'One',
          seasonNumber: 1,
          episodes: [
            {
              id: 'e',
              name: 'E',
              streamUrl: '',
              episodeNumber: 1,
              playbackLocator: { ...locator, command: 'x' },
            },
          ],
        },
      ],
    },
  ]);
  const episode = (seasonNumber: number, id: string, episodeNumber: number) => ({
    seriesId: 's',
    seasonNumber,
    episode: { id, name: '', streamUrl: `http://tv.example/${id}`, episodeNumber },
  });
  const episodes = [episode(2, 'c', 7), episode(1, 'b', 2), episode(1, 'a', 1), episode(2, 'c', 1)];
  await session.insertSeriesEpisodesBatch(episodes);

  expect(await getChannelById('p', 'full')).toBeNull();
  expect(await session.commit()).toEqual({ channels: 3, movies: 0, series: 2 });
  expect(await getProviderLibraryCounts('p')).toEqual({ channels: 3, movies: 0, series: 2 });

  expect(await queryChannels('p', { includeAdult: true })).toEqual([
    {
      id: 'replaced',
      providerOrder: 0,
      name: 'Later form',
      url: '',
      group: 'Sport',
      categoryId: 'Sport',
      isAdult: false,
    },
    {
      id: 'full',
      providerOrder: 2,
      name: 'Café  Straße',
      url: 'http://tv.example/1',
      logo: 'http://tv.example/1.png',
      group: 'News',
      categoryId: 'news',
      tvgId: 'cafe.tv',
      epgChannelId: 'cafe',
      streamId: '12',
      containerExtension: 'ts',
      isAdult: true,
      tvArchive: 1,
      tvArchiveDuration: 7,
      catchupId: 'c',
      catchupDays: 3,
      catchupSource: 'http://tv.example/archive',
      catchupTimeZone: 'Asia/Kolkata',
      playbackLocator: locator,
    },
    {
      id: 'Unknown Channel',
      providerOrder: 3,
      name: 'Unknown Channel',
      url: '',
      group: 'Uncategorized',
      categoryId: 'Uncategorized',
      isAdult: false,
    },
  ]);
  // The provider's own name of a category stays, and its place; the items add that it is adult.
  const category = { providerId: 'p', kind: 'live', isAdult: false, count: 1 };
  expect(await listCategories('p', 'live')).toEqual([
    { ...category, categoryId: 'news', name: 'The News', isAdult: true, sortOrder: 5 },
    { ...category, categoryId: 'empty', name: 'Nothing yet', sortOrder: 9, count: 0 },
    { ...category, categoryId: 'Sport', name: 'Sport', sortOrder: 10 },
    { ...category, categoryId: 'Uncategorized', name: 'Uncategorized', sortOrder: 11 },
  ]);

  const read = (id: string, episodeNumber: number) => ({
    id,
    name: 'Episode',
    streamUrl: `http://tv.example/${id}`,
    episodeNumber,
  });
  const staged = await getSeriesById('p', 's');
  expect(staged?.seasons).toEqual([
    { id: 's:season:1', name: 'Season 1', seasonNumber: 1, episodes: [read('a', 1), read('b', 2)] },
    { id: 's:season:2', name: 'Season 2', seasonNumber: 2, episodes: [read('c', 1)] },
  ]);
  const kept: LibrarySeries | null = await getSeriesById('p', 'kept');
  expect(kept).toMatchObject({ voteAverage: 7.5, seasons: [{ name: 'One' }] });
  expect(kept?.seasons[0]?.episodes[0]?.playbackLocator).toEqual(locator);
  expect(await querySeries('p')).toHaveLength(2);
});

test('categories stay in the order of the provider, and behind them come those that only items name', async () => {
  const ids = Array.from({ length: 600 }, (_, index) => `${index}`);
  const session = await beginProviderLibraryImport('p', { section: 'movie' });
  await session.insertCategoriesBatch(
    'movie',
    ids.map((categoryId) => ({ categoryId, name: `Films ${categoryId}`, sortOrder: undefined })),
  );
  const [film] = movies(1);
  const notListed = ['not listed', 'nor is this'];
  const named = [...notListed, '599', '3'];
  await session.insertMoviesBatch(
    named.map((categoryId, providerOrder) => ({ ...film!, id: categoryId, categoryId, providerOrder })),
  );
  await session.commit();
  const shown = async () => (await listCategories('p', 'movie')).map(({ categoryId }) => categoryId);
  expect(await shown()).toEqual([...ids, ...notListed]);

  // The provider has more of them, and less than all of its films have come.
  const listed = [...ids, 'new', 'newer', 'newest'];
  const next = await beginProviderLibraryImport('p', { section: 'movie' });
  await next.insertCategoriesBatch(
    'movie',
    listed.map((categoryId) => ({ categoryId, name: `Films ${categoryId}` })),
  );
  const films = { name: 'Films', formerName: 'Films', firstOrder: 0 };
  await next.commit({ keeps: { categories: notListed.map((categoryId) => ({ categoryId, ...films })) } });
  expect(await shown()).toEqual([...listed, ...notListed]);
});

test('names and categories that are written as in HTML show their signs, and are found by them', async () => {
  const session = await beginProviderLibraryImport('p');
  await session.insertCategoriesBatch('live', [{ categoryId: '7', name: 'Kids &lt;6' }]);
  const channel = { id: '1', name: '&gt;&gt; Sport &lt;HD&gt;', url: 'http://tv/1', categoryId: '7' };
  await session.insertChannelsBatch([{ ...channel, group: 'Kids &lt;6' }]);
  await session.commit();
  const [found] = await queryChannels('p', { search: 'sport <hd' });
  expect(found).toMatchObject({ name: '>> Sport <HD>', group: 'Kids <6' });
  expect((await listCategories('p', 'live')).map(({ name }) => name)).toEqual(['Kids <6']);
});

test('a channel whose name shows nothing is called unknown', async () => {
  const session = await beginProviderLibraryImport('p', { section: 'live' });
  await session.insertChannelsBatch(
    ['&#160;', '\u200f', '\u200b', ' '].map((name, index) => ({ id: `${index}`, name, url: '' })),
  );
  await session.commit();
  expect((await queryChannels('p')).map(({ name }) => name)).toEqual(Array(4).fill('Unknown Channel'));
});

test('queries keep to their bounds, leave out adult items and search without accents', async () => {
  const session = await beginProviderLibraryImport('p', { section: 'live' });
  const names = ['Arte Café', 'arte_hd', 'Night', ...Array.from({ length: 120 }, (_, i) => `Filler ${i}`)];
  await session.insertChannelsBatch(
    names.map((name) => ({ id: name, name, url: '', providerOrder: 1, isAdult: name === 'Night' })),
  );
  await session.commit();
  const found = async (options: object) => (await queryChannels('p', options)).map(({ name }) => name);

  expect(await found({})).toHaveLength(100);
  expect(await found({ limit: '5' })).toHaveLength(100);
  expect(await found({ limit: 100_000 })).toHaveLength(122);
  expect(await found({ limit: 0, offset: -3 })).toEqual(['Arte Café']);
  expect(await found({ search: ' CAFE ' })).toEqual(['Arte Café']);
  expect(await found({ search: 'arte_' })).toEqual(['Arte Café', 'arte_hd']);
  expect(await found({ search: '  ', limit: 1 })).toEqual(['Arte Café']);
  expect(await found({ search: 'night' })).toEqual([]);
  expect(await found({ search: 'night', includeAdult: 'true' })).toEqual([]);
  expect(await found({ search: 'night', includeAdult: true })).toEqual(['Night']);
  expect(await found({ categoryId: ' Uncategorized ', limit: 2 })).toEqual(['Arte Café', 'arte_hd']);
});

test.each([
  { active: 250, staged: 24, refusedAfter: [0, 4.9], countsAfter: 5 },
  // The first time by a clock that was a day ahead.
  { active: 250, staged: 20, refusedAfter: [1_440, 0, 4.9], countsAfter: 5 },
  { active: 250, staged: 25, refusedAfter: [], countsAfter: 0 },
  { active: 99, staged: 1, refusedAfter: [], countsAfter: 0 },
  { active: 99, staged: 0, refusedAfter: [0, 5, 359], countsAfter: 360 },
  { active: 0, staged: 0, refusedAfter: [], countsAfter: 0 },
])('a section that shrinks from $active to $staged counts after $countsAfter minutes', async (change) => {
  await importMovies(change.active);
  const start = Date.now();
  for (const minutes of change.refusedAfter) {
    vi.setSystemTime(start + minutes * 60_000);
    const session = await stagedMovies(change.staged);
    await expect(session.commit()).rejects.toMatchObject({ code: 'destructive-snapshot', section: 'movie' });
    expect(await latestSession()).toEqual({
      state: 'failed',
      error: 'destructive snapshot requires confirmation',
    });
    expect(await getProviderLibraryCounts('p')).toMatchObject({ movies: change.active });
    expect(await stagedRows()).toBe(0);
    await expect(session.rollback()).rejects.toThrow(CLOSED);
    expect(await getProviderLibrarySectionCompletion('p')).toMatchObject({ movie: false });
  }
  vi.setSystemTime(start + change.countsAfter * 60_000);
  expect(await importMovies(change.staged)).toMatchObject({ movies: change.staged });
  expect(await getProviderLibrarySectionCompletion('p')).toMatchObject({ movie: true, live: false });
});

test('a refusal of one kind leaves the others of the same import as they were', async () => {
  const first = await beginProviderLibraryImport('p');
  await first.insertChannelsBatch([{ id: 'old', name: 'Old', url: '' }]);
  await first.insertMoviesBatch(movies(1));
  await first.commit();
  const second = await beginProviderLibraryImport('p');
  await second.insertChannelsBatch([{ id: 'new', name: 'New', url: '' }]);
  await expect(second.commit()).rejects.toMatchObject({ section: 'movie' });
  expect(await getChannelById('p', 'old')).not.toBeNull();
});

test('an import of an earlier load is refused and does not touch what the later one published', async () => {
  await importMovies(3, { sourceGeneration: 'provider:p:2000' });
  const late = await stagedMovies(5, { sourceGeneration: 'provider:p:1000' });
  expect(await getProviderLibrarySectionCompletion('p', 'provider:p:2000')).toMatchObject({ movie: true });
  await expect(late.commit()).rejects.toMatchObject({ code: 'stale-generation' });
  expect(await latestSession()).toEqual({ state: 'cancelled', error: 'obsolete source generation' });
  expect(await getProviderLibrarySourceGeneration('p')).toBe('provider:p:2000');
  expect(await importMovies(4, { sourceGeneration: 'provider:p:2000' })).toMatchObject({ movies: 4 });
  expect(await getProviderLibrarySourceGeneration('nobody')).toBeUndefined();
});

test('a failed import makes its section incomplete, a running one does not', async () => {
  await importMovies(3);
  const session = await stagedMovies(4);
  expect(await getProviderLibrarySectionCompletion('p')).toMatchObject({ movie: true });
  await session.rollback({
    status: 'failed',
    error: new Error('http://u:p@tv.example/x?a=1 broke: ?token=abc'),
  });
  expect(await latestSession()).toEqual({
    state: 'failed',
    error: '[redacted-url] broke: ?token=[redacted]',
  });
  expect(await getProviderLibrarySectionCompletion('p')).toMatchObject({ movie: false });
  expect(await stagedRows()).toBe(0);
  await expect(session.insertMoviesBatch(movies(1))).rejects.toThrow(CLOSED);
  expect(await queryMovies('p')).toHaveLength(3);
});

test('a publish that fails changes nothing and can still be rolled back', async () => {
  await importMovies(3);
  const session = await stagedMovies(4);
  const untyped = { sourceType: null as unknown as string };
  await expect(session.commit(untyped)).rejects.toThrow('NOT NULL constraint failed');
  expect(await queryMovies('p')).toHaveLength(3);
  await session.rollback();
  expect(await latestSession()).toEqual({ state: 'cancelled', error: null });
});

test('an import of which a part could not be stored is never published', async () => {
  await importMovies(3);
  const session = await stagedMovies(4);
  const broken = Array.from({ length: 40_000 }, () => ({ section: 'vod' }) as M3UIdentityEntry);
  await expect(session.insertM3UIdentityBatch(broken)).rejects.toThrow('NOT NULL constraint failed');
  await expect(session.commit()).rejects.toThrow('NOT NULL constraint failed');
  expect(await queryMovies('p')).toHaveLength(3);
  await session.rollback({ status: 'failed' });
  expect(await stagedRows()).toBe(0);
});

test('a full disk has its room back as soon as the import has failed', async () => {
  const db = await initializeProviderLibraryDatabase();
  const pages = async () => (await db.first<{ page_count: number }>('PRAGMA page_count'))!.page_count;
  const before = await pages();
  await db.run(`PRAGMA max_page_count = ${before + 1_000}`);
  const session = await beginProviderLibraryImport('p', { section: 'movie' });
  // The rows of one transaction fit, those of three do not.
  const staging = session.insertMoviesBatch(movies(60_000)).then(() => session.commit());
  await expect(staging).rejects.toMatchObject({ code: 'SQLITE_FULL' });
  expect(await pages()).toBeGreaterThan(before + 200);
  await session.rollback({ status: 'failed' });
  expect(await pages()).toBeLessThan(before + 20);
  await db.run('PRAGMA max_page_count = 4294967294');
});

test('while an import publishes, others neither write into its transaction nor wait to read', async () => {
  await importMovies(3);
  const writer = await initializeProviderLibraryDatabase();
  let staging: Promise<unknown> = Promise.resolve();
  await expect(
    writer.exclusive(async (transaction) => {
      await transaction.run('BEGIN IMMEDIATE TRANSACTION');
      await transaction.run('DELETE FROM provider_movies');
      staging = importMovies(40);
      expect(await queryMovies('p')).toHaveLength(3);
      expect(await getProviderLibraryCounts('p')).toMatchObject({ movies: 3 });
      throw new Error('the publish failed');
    }),
  ).rejects.toThrow('the publish failed');
  await staging;
  expect(await queryMovies('p')).toHaveLength(40);
});

test('a deleted provider leaves nothing, and its running import ends', async () => {
  await importMovies(3, { expiresAt: 1000 });
  const session = await stagedMovies(2);
  expect(await clearExpiredProviderLibraries(999)).toBe(0);
  expect(await clearExpiredProviderLibraries(1000)).toBe(1);
  expect(await queryMovies('p')).toEqual([]);
  expect(await stagedRows()).toBe(0);
  await expect(session.insertMoviesBatch(movies(1))).rejects.toThrow(CLOSED);
  await importMovies(2);
  await deleteProviderLibrary('somebody else');
  expect(await queryMovies('p')).toHaveLength(2);
});

test.each([
  ['clearing', () => clearProviderLibraryDatabase()],
  ['removal', () => deleteProviderLibrary('p')],
])(
  'an import that was to be published behind a %s leaves no empty library that counts as complete',
  async (_, clear) => {
    const session = await stagedMovies(3);
    // Writes what is staged.
    await session.getM3UIdentityAliases();
    vi.mocked(console.error).mockClear();
    const cleared = clear();
    await Promise.resolve();
    await expect(session.commit()).rejects.toThrow(CLOSED);
    await cleared;
    expect(await getProviderLibrarySectionCompletion('p')).toMatchObject({ movie: false });
    expect(console.error).not.toHaveBeenCalled();
  },
);

test('an import that is stopped before its turn leaves the section complete', async () => {
  await importMovies(1);
  const stop = new AbortController();
  const db = await initializeProviderLibraryDatabase();
  const [begun] = await db.exclusive(async () => {
    const waiting = beginProviderLibraryImport('p', { section: 'movie', signal: stop.signal });
    waiting.catch(() => {});
    await getProviderLibraryCounts('p');
    stop.abort(new Error('Somebody left'));
    return [waiting];
  });
  await expect(begun?.then((session) => session.rollback())).rejects.toThrow('Somebody left');
  expect(await getProviderLibrarySectionCompletion('p')).toMatchObject({ movie: true });
});

test.each([
  ['at once where the disk is nearly full', false],
  ['when the library is there otherwise', true],
])('the log of an import is written back %s', async (_, hasRoom) => {
  const db = await initializeProviderLibraryDatabase();
  vi.spyOn(db, 'hasRoom').mockResolvedValue(hasRoom);
  const main = await db.first<{ file: string }>('PRAGMA database_list');
  const hasLog = () => statSync(`${main?.file}-wal`).size > 0;
  await importMovies(100);
  expect(hasLog()).toBe(hasRoom);
  for (const run of later) run();
  await vi.waitFor(() => expect(hasLog()).toBe(false));
});
