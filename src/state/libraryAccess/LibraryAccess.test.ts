/*
 * Runs LibraryAccess against a library that is really imported, to check what people see of it.
 * Before each test two providers are filled: one with several channels, a film and a series, one
 * with a single channel. Each test builds its own access with a state of plain functions and,
 * where needed, customizations for the first provider. Queries, counts, searches and adult
 * judgements are then compared with the names or flags expected.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import * as catalogueReads from '../../library/catalogue/catalogueReads';
import {
  beginProviderLibraryImport,
  clearProviderLibraryDatabase,
} from '../../library/catalogue/providerLibrary';
import type { CollectionItem } from '../../library/collectionTypes';
import type { LibrarySectionCustomization } from '../../library/customization/customizationTypes';
import { createEmptyLibraryProfileCustomization } from '../../library/customization/emptyCustomization';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import type { LibraryChannel, LibraryScope, LibrarySection } from '../../library/libraryTypes';
import { IdentityMoves } from '../../library/playlistChanges/IdentityMoves';
import type { StateReads } from '../StateReads';
import { LibraryAccess } from './LibraryAccess';

/**
 * The count of movies stands in the profile itself and is used when the library cannot be counted.
 */
const home: ProviderProfile = { id: 'home', name: 'Home', type: 'm3u', providerInfo: { moviesCount: 7 } };
const cabin: ProviderProfile = { id: 'cabin', name: 'Cabin', type: 'm3u' };
const all: LibraryScope = { type: 'all' };

const channel = (id: string, name: string, categoryId: string, isAdult = false): LibraryChannel => ({
  id,
  name,
  url: `http://tv.example/${id}`,
  categoryId,
  group: `Group ${categoryId}`,
  isAdult,
});

// The database outlives a single test, so it is emptied before it is filled again. Both providers
// have a channel with the id 1, which shows whether lookups keep them apart.
beforeEach(async () => {
  await clearProviderLibraryDatabase();
  const ofHome = await beginProviderLibraryImport('home');
  await ofHome.insertChannelsBatch([
    channel('1', 'News One', 'news'),
    channel('2', 'News Two', 'news'),
    channel('3', 'News Three', 'news'),
    channel('4', 'Cartoon News', 'kids'),
    channel('5', 'Night', 'late', true),
  ]);
  await ofHome.insertMoviesBatch([{ id: '1', name: 'The News', streamUrl: 'http://tv.example/m1' }]);
  await ofHome.insertSeriesBatch([{ id: '9', name: 'Nights', isAdult: true, seasons: [] }]);
  await ofHome.commit();
  const ofCabin = await beginProviderLibraryImport('cabin');
  await ofCabin.insertChannelsBatch([channel('1', 'Weather', 'news')]);
  await ofCabin.commit();
});

/**
 * The edits apply to the provider "home" alone. The state given replaces single functions of the
 * default one, in which all providers are in scope and adult content is locked.
 */
function createAccess(
  state: Partial<StateReads> = {},
  edits: Partial<Record<LibrarySection, Partial<LibrarySectionCustomization>>> = {},
) {
  const profile = createEmptyLibraryProfileCustomization();
  for (const [section, edit] of Object.entries(edits))
    Object.assign(profile[section as LibrarySection], edit);
  const customization = normalizeLibraryCustomizationState({ version: 1, profiles: { home: profile } });
  return new LibraryAccess({
    getProfiles: () => [home, cabin],
    getCurrentProfile: () => home,
    getLibraryScope: () => all,
    getLibraryCustomization: () => customization,
    isAdultUnlocked: () => false,
    getCatalogRevision: () => 1,
    getMovesOfPlaying: () => new IdentityMoves([]),
    ...state,
  });
}

const names = (items: { name: string }[]) => items.map(({ name }) => name);

// A provider that is named wins over the scope: in the second case the scope says "home", but
// "cabin" is asked. With all providers in scope their channels alternate until one runs out.
test.each([
  ['all', all, undefined, ['News One', 'Weather', 'News Two', 'News Three', 'Cartoon News']],
  ['a named one', { type: 'profile', profileId: 'home' }, 'cabin', ['Weather']],
  ['the one in scope', { type: 'profile', profileId: 'cabin' }, undefined, ['Weather']],
  ['one that is gone', { type: 'profile', profileId: 'gone' }, undefined, []],
] as const)('questions go to the right providers: %s', async (_, scope, providerId, channels) => {
  const access = createAccess({ getLibraryScope: () => scope });
  expect(names(await access.queryLiveChannels({ providerId }))).toEqual(channels);
  const categories = await access.listCategories('live', providerId);
  // Categories must come from as many providers as were asked: two for all, one for a single
  // provider, and none for the profile that is gone, as min(0, 1) is 0.
  expect(new Set(categories.map((category) => category.providerName)).size).toBe(
    Math.min(channels.length, scope === all ? 2 : 1),
  );
  const counts = await access.getProviderLibraryCounts(providerId);
  // The count includes the adult channel that the list leaves out: five of one provider and one of
  // the other make 6, while the list has 5.
  expect(counts.channels).toBe(scope === all ? 6 : channels.length);
});

// The stored order names 3, an unknown id and 1. The unknown one takes no place on the page, so
// the first two are 3 and 1, and channel 2 follows on the next page.
test('a category shows the order of the user first, then what the provider added', async () => {
  const itemOrderByCategory = { 'live:category:news': ['3', 'gone', '1'] };
  const access = createAccess({}, { live: { itemOrderByCategory } });
  const category = { providerId: 'home', categoryId: 'news', limit: 2 };
  expect(names(await access.queryLiveChannels(category))).toEqual(['News Three', 'News One']);
  expect(names(await access.queryLiveChannels({ ...category, offset: 2 }))).toEqual(['News Two']);
  // "News Three" contains no "o", so the search leaves it out although it comes first in the
  // user's order.
  expect(names(await access.queryLiveChannels({ ...category, search: 'o' }))).toEqual([
    'News One',
    'News Two',
  ]);
  const withoutSome = createAccess(
    {},
    { live: { itemOrderByCategory, hiddenItemIds: ['3'], adultProtectedItemIds: ['1'] } },
  );
  // Channel 3 is hidden and channel 1 is protected while adult content is locked. Both are gone
  // before the page is cut, so channel 2 is on the first page.
  expect(names(await withoutSome.queryLiveChannels(category))).toEqual(['News Two']);
});

// The edits pull in different directions: "news" is hidden, channel 4 is protected, and the
// category of the adult channel 5 is allowed.
test('what the user hides is gone everywhere, what the user protects needs adult content', async () => {
  const access = createAccess(
    {},
    {
      live: {
        categoryOrder: ['live:category:late', 'live:category:kids'],
        hiddenCategoryKeys: ['live:category:news'],
        adultProtectedItemIds: ['4'],
        adultAllowedCategoryKeys: ['live:category:late'],
        epgChannelIdByItemId: { 5: 'night.uk' },
      },
    },
  );
  const ofHome = { providerId: 'home' };
  // The provider marks "Night" as adult, but its allowed category outweighs that. The cartoon is
  // missing because it is protected.
  expect(names(await access.queryLiveChannels(ofHome))).toEqual(['Night']);
  // The order of categories does not reorder the channels: "late" is put before "kids", yet the
  // cartoon still comes first.
  const [cartoon, night] = await access.queryLiveChannels({ ...ofHome, includeAdult: true });
  expect(cartoon).toMatchObject({ id: 'home:live:4', isAdult: true });
  // The guide id set by hand is "night.uk" and comes back scoped to provider and section.
  expect(night).toMatchObject({ isAdult: false, epgChannelId: 'home:live:night.uk' });
  expect(names(await access.listCategories('live', 'home'))).toEqual(['Group late', 'Group kids']);

  // Asking by id does not get round a hidden category. A protected channel is still returned,
  // marked as adult, and an unknown provider gives null.
  expect(await access.getChannelById('home:live:1')).toBeNull();
  expect(await access.getChannelById({ id: '4' }, 'home')).toMatchObject({ isAdult: true });
  expect(await access.getChannelById('gone:live:4')).toBeNull();

  const favorite = (providerItemId: string, providerId: string) =>
    ({ providerItemId, providerId, type: 'live', name: '' }) as CollectionItem;
  // Channel 1 is hidden through its category. Channel 4 is protected, which is not the same as
  // hidden, and "cabin" has no edits that could hide its channel 1.
  expect(await access.isFavoriteHidden(favorite('1', 'home'))).toBe(true);
  expect(await access.isFavoriteHidden(favorite('4', 'home'))).toBe(false);
  expect(await access.isFavoriteHidden(favorite('1', 'cabin'))).toBe(false);
});

// Channels and films alternate until the one film is used up, after which channels fill the rest.
// The second page goes on where the first ended, with no repeats. Spaces around the text are
// ignored, and a blank search finds nothing.
test('a search takes the kinds in turns, however many a kind has', async () => {
  const access = createAccess();
  const search = async (options: object) =>
    names(await access.querySearch({ search: ' news ', includeAllProviders: true, ...options }));
  expect(await search({ limit: 3 })).toEqual(['News One', 'The News', 'News Two']);
  expect(await search({ limit: 3, offset: 3 })).toEqual(['News Three', 'Cartoon News']);
  expect(await search({ search: ' ' })).toEqual([]);
});

// The series and the protected channel are adult although the items do not say so. Film 44 was not
// imported, so its own flag decides. The id "1_catchup_1000" is reduced to channel 1. For channel
// 5 the user's permission beats both the record and the item's flag.
test.each([
  ['an episode by its series', { id: 'e', type: 'series', seriesId: 'home:series:9' }, true],
  ['a film that the library lost by its own word', { id: '44', type: 'movie', isAdult: true }, true],
  ['a protected channel', { id: 'home:live:1', type: 'live' }, true],
  ['a recording by its channel', { id: 'home:live:1_catchup_1000', type: 'live' }, true],
  ['an allowed one', { id: '5', type: 'live', isAdult: true }, false],
] as const)('judges %s', async (_, item, isAdult) => {
  const access = createAccess({}, { live: { adultProtectedItemIds: ['1'], adultAllowedItemIds: ['5'] } });
  expect(await access.resolveAdultContent(item)).toBe(isAdult);
});

// Both reads reject. The counts fall back to the profiles, where a movie count of 7 is the only
// number given and the rest become 0. The judgement falls back to the flag of the item.
test('counts and judgements do without a library that cannot be read', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  for (const read of ['getProviderLibraryCounts', 'getChannelById'] as const) {
    vi.spyOn(catalogueReads, read).mockRejectedValue(new Error('disk I/O error'));
  }
  const access = createAccess();
  expect(await access.getProviderLibraryCounts()).toEqual({ channels: 0, movies: 7, series: 0 });
  expect(await access.resolveAdultContent({ id: '1', type: 'live', isAdult: true })).toBe(true);
});

// Three channels carry "zdf.de". The first is hidden and the third has been given another guide id
// by hand, which leaves the second.
test('a channel is found by what the guide calls it, as people see it', async () => {
  const ofCabin = await beginProviderLibraryImport('cabin');
  await ofCabin.insertChannelsBatch([
    { ...channel('1', 'Hidden', 'news'), epgChannelId: 'zdf.de' },
    { ...channel('2', 'First', 'news'), epgChannelId: 'zdf.de' },
    { ...channel('3', 'Second', 'news'), tvgId: 'zdf.de' },
    { ...channel('4', 'A and E', 'news'), tvgId: 'A&E' },
  ]);
  await ofCabin.commit();
  const access = createAccess({
    getLibraryCustomization: () => {
      const cabinEdits = createEmptyLibraryProfileCustomization();
      cabinEdits.live.hiddenItemIds = ['1'];
      cabinEdits.live.epgChannelIdByItemId = { '3': 'by.hand' };
      return normalizeLibraryCustomizationState({ version: 1, profiles: { cabin: cabinEdits } });
    },
  });
  // The keys of the result are the ones asked for, including "A&E" with its sign. A key that no
  // channel answers to is absent from the result.
  const found = await access.findChannelsByGuideKey(['zdf.de', 'A&E', 'by.hand', 'nobody'], 'cabin');
  // The names are sorted because the order of the result is not part of what is checked.
  expect([...found].map(([key, { name }]) => `${key}: ${name}`).sort()).toEqual([
    'A&E: A and E',
    'by.hand: Second',
    'zdf.de: First',
  ]);
});
