import { expect, test } from 'vitest';
import {
  getPersistedProviderPlaybackLocator,
  getPersistedProviderSeriesDetails,
  normalizeProviderPlaybackLocator,
} from './providerPlaybackLocator';

const locator = { source: 'stalker-api', section: 'series', remoteId: '12' } as const;

test.each([
  [
    { ...locator, remoteId: ' 12 ', command: ' ffmpeg http://x ', categoryId: ' ' },
    { ...locator, command: 'ffmpeg http://x' },
  ],
  [
    { ...locator, seriesId: 4, episodeId: '5', episodeNumber: 3, extra: 1 },
    { ...locator, episodeId: '5', episodeNumber: 3 },
  ],
  [{ ...locator, episodeNumber: '3' }, locator],
  [{ ...locator, episodeNumber: 1.5 }, locator],
  [{ ...locator, section: 'movie' }, undefined],
  [{ ...locator, remoteId: 12 }, undefined],
  [{ ...locator, source: 'xtream' }, undefined],
  [null, undefined],
  ['stalker-api', undefined],
])('reads a locator from %j', (value, expected) => {
  expect(normalizeProviderPlaybackLocator(value)).toEqual(expected);
});

test('no stored form holds the command', () => {
  const withCommand = { ...locator, command: 'ffmpeg http://x?token=1' };
  expect(getPersistedProviderPlaybackLocator(withCommand)).toEqual(locator);
  const episodes = [
    { id: 'a', playbackLocator: withCommand },
    { id: 'b', playbackLocator: undefined },
  ];
  const persisted = getPersistedProviderSeriesDetails({ id: 's', seasons: [{ id: 1, episodes }] });
  expect(persisted).toStrictEqual({
    id: 's',
    seasons: [{ id: 1, episodes: [{ id: 'a', playbackLocator: locator }, { id: 'b' }] }],
  });
});
