import { expect, test } from 'vitest';
import { createEmptyLibrarySectionCustomization } from '../customization/emptyCustomization';
import { migrateM3UCustomization } from '../playlistChanges/migrateM3UCustomization';
import { beginProviderLibraryImport, findFilmsAmongChannels, findFilmsOfChannels } from './providerLibrary';
import { getProviderLibraryReader } from './providerLibraryDatabase';

test('thousands of marks find their films in a long list at once, and those of other providers find none', async () => {
  const films = Array.from({ length: 30_000 }, (_, index) => ({
    id: `m3u:${index}~film`,
    name: `Film ${index}`,
    group: 'Films',
    streamUrl: `http://tv.example/play/${index}#.mkv`,
  }));
  const session = await beginProviderLibraryImport('tv', { section: 'movie' });
  await session.insertMoviesBatch(films);
  await session.commit();

  const marked = Array.from({ length: 3_000 }, (_, index) => `m3u:${index * 10}~channel`);
  const begunAt = performance.now();
  const found = await findFilmsOfChannels('tv', [...marked, '', '12', 'http://tv.example/~anna']);
  // Each mark compared with each film takes eight seconds.
  expect(performance.now() - begunAt).toBeLessThan(2_000);
  expect(found).toHaveLength(3_000);
  expect(found.find(({ channelId }) => channelId === 'm3u:10~channel')?.name).toBe('Film 10');
});

test('a long list of channels is looked through for films row by row', async () => {
  const session = await beginProviderLibraryImport('tv', { section: 'live' });
  const channels = Array.from({ length: 100_000 }, (_, index) => ({
    id: `m3u:${index}~channel`,
    name: `Channel ${index}`,
    group: `Group ${index % 40}`,
    categoryId: `Group ${index % 40}`,
    url: `http://tv.example/play/${index}${index === 1 ? '#.mkv' : '/ts'}`,
  }));
  await session.insertChannelsBatch(channels);
  await session.commit();
  const db = await getProviderLibraryReader();
  const shortestOf = async (work: () => Promise<unknown>) => {
    const times: number[] = [];
    for (let round = 0; round < 4; round += 1) {
      const begunAt = performance.now();
      await work();
      times.push(performance.now() - begunAt);
    }
    return Math.min(...times);
  };
  const reading = await shortestOf(() =>
    db.all("SELECT 1 FROM provider_channels NOT INDEXED WHERE url = ''"),
  );
  // Some five times as long; by the index of categories it takes twenty.
  expect(await shortestOf(() => findFilmsAmongChannels('tv'))).toBeLessThan(12 * reading);
  expect(await findFilmsAmongChannels('tv')).toMatchObject([
    { section: 'vod', categoryId: 'Group 1' },
    { section: 'series', categoryId: 'Group 1' },
  ]);
});

test('a locked film that was a channel is locked when it comes after a list that broke off behind others of its group', async () => {
  const group = { group: 'Films', categoryId: 'Films' };
  const [channelId, filmId] = ['m3u:1~channel', 'm3u:1~film'];
  const begin = (section: 'live' | 'movie' | 'series') => beginProviderLibraryImport('home', { section });
  const [live, movies, series] = [await begin('live'), await begin('movie'), await begin('series')];
  const url = 'http://tv.example/play/1#.mkv';
  await live.insertChannelsBatch([{ id: channelId, name: 'Horror', url, ...group }]);
  await movies.insertMoviesBatch([{ id: 'm3u:2~film', name: 'Drama', streamUrl: '', ...group }]);
  await series.insertSeriesBatch([{ id: 'm3u:3~series', name: 'Harbour', seasons: [], ...group }]);
  for (const session of [live, movies, series]) await session.commit();

  const changes = await findFilmsAmongChannels('home');
  const whole = await begin('movie');
  await whole.insertMoviesBatch([{ id: filmId, name: 'Horror', streamUrl: url, ...group }]);
  await whole.commit();
  const none = createEmptyLibrarySectionCustomization();
  const marks = { ...none, adultProtectedItemIds: [channelId], hiddenItemIds: [channelId] };
  const customization = { version: 1, profiles: { home: { live: marks, vod: none, series: none } } } as const;
  const films = await findFilmsOfChannels('home', [channelId]);
  // People may have shown again what they had hidden.
  const expected = { ...none, adultProtectedItemIds: [filmId] };
  expect(migrateM3UCustomization(customization, changes, films).profiles.home?.vod).toEqual(expected);
});
