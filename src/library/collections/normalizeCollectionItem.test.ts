import { expect, test } from 'vitest';
import { normalizeCollectionItem } from './normalizeCollectionItem';

test('keeps the key it finds and reads the identity from it', () => {
  const entry = { id: '7', libraryKey: 'p1:movie:a%3a7', type: 'vod', name: 'CafÃ©', addedAt: 1 } as const;
  expect(normalizeCollectionItem(entry, 'p9')).toEqual({
    id: 'p1:movie:a%3a7',
    libraryKey: 'p1:movie:a%3a7',
    providerId: 'p1',
    providerItemId: 'a:7',
    type: 'vod',
    name: 'Café',
    addedAt: 1,
  });
});

test.each(['\u200e', '\u00a0', ''])(
  'names an entry by its id where its own name shows nothing: "%s"',
  (name) => {
    const entry = { id: '7', type: 'live', name, addedAt: 1 } as const;
    expect(normalizeCollectionItem(entry, 'p1').name).toBe('7');
    expect(normalizeCollectionItem({ ...entry, id: 'p1:live:8' }).name).toBe('8');
  },
);

test('an episode is watched, never a favourite', () => {
  const episode = { id: 'p1:episode:3', type: 'series', name: 'Show' } as const;
  expect(normalizeCollectionItem(episode).providerItemId).toBe('3');
  expect(() => normalizeCollectionItem({ ...episode, addedAt: 1 })).toThrow('kind does not match');
});

test('builds the missing key for the entry’s kind', () => {
  const watched = { id: 3, type: 'series', name: 'Show' } as const;
  const keys = [
    normalizeCollectionItem({ ...watched, episodeId: '3' }, 'p1'),
    normalizeCollectionItem(watched, 'p1'),
    normalizeCollectionItem({ ...watched, type: 'vod', providerId: 'p2' }, 'p1'),
  ].map(({ libraryKey }) => libraryKey);
  expect(keys).toEqual(['p1:episode:3', 'p1:series:3', 'p2:movie:3']);
  expect(() => normalizeCollectionItem(watched)).toThrow('requires a canonical libraryKey');
});
