import { expect, test } from 'vitest';
import { beginProviderLibraryImport, findFilmsOfChannels } from './providerLibrary';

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
