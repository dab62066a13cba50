import { expect, test } from 'vitest';
import { resolveFavoriteItemIdentity } from './favoriteIdentity';

const series = { id: 'tv:series:9', libraryKey: 'tv:series:9', providerId: 'tv', providerItemId: '9' };
const episode = { id: 'tv:episode:3', libraryKey: 'tv:episode:3', providerId: 'tv', providerItemId: '3' };

test('a favourite made from an episode is its series, whichever way the episode names it', () => {
  expect(resolveFavoriteItemIdentity({ ...episode, seriesId: '9' }, 'series')).toEqual(series);
  expect(resolveFavoriteItemIdentity({ id: episode.id, seriesId: series.id }, 'series')).toEqual(series);
  expect(resolveFavoriteItemIdentity(episode, 'series')).toEqual(episode);
  expect(resolveFavoriteItemIdentity({ id: 'tv:movie:4' }, 'vod')).toEqual({
    id: 'tv:movie:4',
    libraryKey: 'tv:movie:4',
    providerId: 'tv',
    providerItemId: '4',
  });
});
