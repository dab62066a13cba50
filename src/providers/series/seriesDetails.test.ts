import { expect, test } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import { normalizeYoutubeTrailerUrl } from './normalizeYoutubeTrailerUrl';
import { isSeriesDetails, normalizeSeriesDetails } from './seriesDetails';

const PROVIDER: ProviderProfile = { id: 'p1', name: 'Home', type: 'xtream', url: 'http://tv.example' };
const SERIES = { id: 'p1:series:7', name: 'Harbour', description: 'By the sea', cover: 'c.jpg', rating: '7' };

const build = (payload: unknown) =>
  normalizeSeriesDetails({ payload, provider: PROVIDER, series: SERIES, source: 'xtream-api', fetchedAt: 5 });

test('what the provider says comes first, what the library knows fills the gaps', () => {
  const details = build({
    info: { name: ' The Harbour ', plot: '', rating: 0, youtube_trailer: 'abcdefghijk', status: 'Ended' },
    episodes: { 1: [{ id: 1 }] },
  });
  expect(details).toMatchObject({
    seriesMetadata: {
      name: 'The Harbour',
      description: 'By the sea',
      cover: 'c.jpg',
      rating: 0,
      status: 'Ended',
      trailerUrl: 'https://www.youtube.com/watch?v=abcdefghijk',
    },
    completeness: 'full',
    source: 'xtream-api',
    fetchedAt: 5,
    stale: false,
  });
  expect(isSeriesDetails(details)).toBe(true);
});

test.each([
  [{ info: [], episodes: [], seasons: [] }, 'empty'],
  [{ info: { name: 'x' } }, 'partial'],
  [{ episodes: { 1: [] } }, 'partial'],
  [{ episodes: null }, undefined],
  [{ info: { name: 'x' }, data: { episodes: 3 } }, undefined],
  [{ user_info: { auth: 0 } }, undefined],
  [[], undefined],
])('%j is %s', (payload, completeness) => {
  expect(build(payload)?.completeness).toBe(completeness);
});

test('only whole records are shown', () => {
  const whole = build({ episodes: { 1: [{ id: 1 }] } });
  if (!whole?.seasons[0]?.episodes[0]) throw new Error('no episode');
  const withEpisode = (change: object) => {
    const copy = structuredClone(whole);
    Object.assign(copy.seasons[0]!.episodes[0]!, change);
    return copy;
  };
  const locator = { source: 'stalker-api', section: 'series', remoteId: '5' };
  expect(isSeriesDetails(withEpisode({ streamUrl: '', playbackLocator: locator }))).toBe(true);
  for (const broken of [
    { ...whole, completeness: 'empty' },
    { ...whole, seasons: [] },
    { ...whole, stale: undefined },
    { ...whole, source: 'web' },
    withEpisode({ streamUrl: '' }),
    withEpisode({ streamUrl: '', playbackLocator: { ...locator, section: 'movie' } }),
    null,
  ]) {
    expect(isSeriesDetails(broken)).toBe(false);
  }
});

const WATCH = 'https://www.youtube.com/watch?v=abc_EFG-123';
test.each([
  [' abc_EFG-123 ', WATCH],
  ['http://youtu.be/abc_EFG-123?t=5', WATCH],
  ['https://m.youtube.com/watch?list=1&v=abc_EFG-123', WATCH],
  ['https://www.youtube-nocookie.com/embed/abc_EFG-123', WATCH],
  ['https://youtube.com/shorts/abc_EFG-123', WATCH],
  ['https://joe:pw@youtube.com/watch?v=abc_EFG-123', undefined],
  ['https://youtube.com.evil.example/watch?v=abc_EFG-123', undefined],
  ['javascript:abc_EFG-123', undefined],
  ['https://youtube.com/watch', undefined],
  [5, undefined],
])('the trailer %s', (value, expected) => {
  expect(normalizeYoutubeTrailerUrl(value)).toBe(expected);
});
