import { expect, test } from 'vitest';
import { buildLibraryKey } from '../keys/libraryKey';
import { resolveFavoriteItemIdentity } from './favoriteIdentity';

const series = { id: 'tv:series:9', libraryKey: 'tv:series:9', providerId: 'tv', providerItemId: '9' };
const episode = { id: 'tv:episode:3', libraryKey: 'tv:episode:3', providerId: 'tv', providerItemId: '3' };

test('a favourite made from a recording is its channel, also one of a playlist, whose ids have signs in them', () => {
  const channel = buildLibraryKey('tv', 'live', 'm3u:0a~1b');
  const recording = `${channel}_catchup_1000`;
  const stored = {
    id: recording,
    libraryKey: recording,
    providerId: 'tv',
    providerItemId: 'm3u:0a~1b_catchup_1000',
  };
  expect(resolveFavoriteItemIdentity(stored, 'live')).toEqual({
    id: channel,
    libraryKey: channel,
    providerId: 'tv',
    providerItemId: 'm3u:0a~1b',
  });
});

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
