import { expect, test } from 'vitest';
import type { EpgProgram, EpgRecord } from '../epgTypes';
import type { LibraryChannel } from '../libraryTypes';
import { ALL_PROVIDERS_SCOPE } from './libraryScope';
import { mergeProfileEpgForScope } from './mergeProfileEpgForScope';
import { mergeProfileLibrariesForScope } from './mergeProfileLibrariesForScope';
import { scopeProviderLibraryItem, scopeProviderLibraryItems } from './scopeProviderLibraryItem';

const home = { id: 'p1', name: 'Home' };
const cabin = { id: 'p2', name: 'Cabin' };

test('a scoped channel belongs to its profile, keys of the guide included', () => {
  const channel = { id: 'a:1', name: 'CafÃ©', url: 'http://host/1', tvgId: 'bbc1.uk', isAdult: false };
  const scoped = scopeProviderLibraryItem(channel, home);
  expect(scoped).toEqual({
    ...channel,
    id: 'p1:live:a%3A1',
    libraryKey: 'p1:live:a%3A1',
    providerId: 'p1',
    providerName: 'Home',
    providerItemId: 'a:1',
    name: 'Café',
    tvgId: 'p1:live:bbc1.uk',
    epgChannelId: 'p1:live:bbc1.uk',
  });
  expect(scopeProviderLibraryItem(channel, home)).toBe(scoped);
  expect(scopeProviderLibraryItem(scoped, home)).toBe(scoped);
  expect(scopeProviderLibraryItem(scoped, cabin)).toMatchObject({
    id: 'p2:live:a%3A1',
    tvgId: 'p2:live:bbc1.uk',
    providerName: 'Cabin',
  });
});

test('a channel without guide ids is looked up by its own id', () => {
  const scoped = scopeProviderLibraryItem<LibraryChannel>({ id: '7', name: 'One', url: '', tvgId: '' }, home);
  expect(scoped.epgChannelId).toBe('p1:live:7');
  expect(scoped.tvgId).toBeUndefined();
});

test('libraries are joined in the order of the profiles, each kind by its own key', () => {
  const series = { id: '1', name: 'Show', seasons: [] };
  const movie = { id: '1', name: 'Film', streamUrl: '', description: 'Ã\u00a9t\u00e9' };
  const libraries = new Map([
    ['p2', { channels: [], movies: [movie], series: [] }],
    ['p1', { channels: [], movies: [movie], series: [series] }],
  ]);
  const all = mergeProfileLibrariesForScope({
    profiles: [home, cabin],
    libraries,
    scope: ALL_PROVIDERS_SCOPE,
  });
  expect(all.movies.map(({ id }) => id)).toEqual(['p1:movie:1', 'p2:movie:1']);
  expect(all.series).toEqual([expect.objectContaining({ id: 'p1:series:1', seasons: series.seasons })]);

  const one = mergeProfileLibrariesForScope({
    profiles: [home, cabin],
    libraries,
    scope: { type: 'profile', profileId: 'p2' },
  });
  expect(scopeProviderLibraryItems(one.movies, cabin)).toBe(one.movies);
});

test('guides of one channel under its raw and its library key become one list', () => {
  const program = (id: string, start: number, title = id): EpgProgram => ({
    id,
    channelId: 'c',
    title,
    start,
    end: start + 10,
  });
  const untouched = [program('x', 0)];
  const epgByProfile = new Map<string, EpgRecord>([
    [
      'p1',
      {
        c: [program('late', 20, 'old'), program('early', 0)],
        'p1:live:c': [program('late', 20, 'new'), program('middle', 10)],
        'p2:live:d': untouched,
      },
    ],
    ['gone', { e: untouched }],
  ]);
  const merged = mergeProfileEpgForScope({
    profiles: [home, cabin],
    epgByProfile,
    scope: ALL_PROVIDERS_SCOPE,
  });
  expect(Object.keys(merged)).toEqual(['p1:live:c', 'p1:live:d']);
  expect(merged['p1:live:c']?.map(({ title }) => title)).toEqual(['early', 'middle', 'new']);
  expect(merged['p1:live:d']).toBe(untouched);
});
