import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { initializeProviderLibraryDatabase } from '../../library/catalogue/providerLibrary';
import { requireRoomForSection } from '../../library/catalogue/requireRoomForSection';
import { categoryKeyOfId, getCategoryIdFromCategoryKey } from '../../library/customization/categoryKeys';
import { buildLibraryKey } from '../../library/keys/libraryKey';
import { migrateM3UCustomization } from '../../library/playlistChanges/migrateM3UCustomization';
import { loadM3ULibrary } from '../../providers/m3u/loadM3ULibrary';
import type { IptvState } from '../createIptvState';
import { ChangedPlaylists } from './ChangedPlaylists';

vi.mock('../../library/playlistChanges/migrateM3UCustomization', { spy: true });
vi.mock('../../library/catalogue/requireRoomForSection', { spy: true });
const migrations = vi.mocked(migrateM3UCustomization).mock;

// Nobody waits for it, and it would still write when the data folder goes.
vi.mock('../clearing/giveRoomBack', () => ({ giveRoomBack: async () => {} }));

const [FIRST = 1, LAST = FIRST] = (process.env.PLAYLIST_STORIES ?? '1-6').split('-').map(Number);
const STORIES = Array.from({ length: LAST - FIRST + 1 }, (_, index) => FIRST + index);

interface Entry {
  name: string;
  group: string;
  /** The number of its stream. */
  number: number;
  /** Behind "http://tv.example", if it is none with a login. */
  path?: string;
}

interface Playlist {
  entries: readonly Entry[];
  host?: string;
  section?: 'live' | 'vod';
  /** Each entry has its place in the list for a guide id. */
  countsGuideIds?: boolean;
  breaksOff?: boolean;
}

function* linesOf({ entries, host = 'tv.example', section = 'live', countsGuideIds, breaksOff }: Playlist) {
  yield '#EXTM3U';
  for (const [index, { name, group, number, path }] of entries.entries()) {
    yield `#EXTINF:-1 tvg-id="${countsGuideIds ? index + 1 : ''}" group-title="${group}",${name}`;
    yield `http://${host}${path ?? `/${section === 'vod' ? 'movie' : 'live'}/anna/secret/${number}`}`;
  }
  if (breaksOff) yield '#EXTINF:-1 tvg';
}

/** "Films: Horror Drama; Kids: Toons" */
function listOf(text: string): Entry[] {
  const groups = text.split('; ').map((group) => group.split(': '));
  const entries = groups.flatMap(([group = '', names = '']) =>
    names.split(' ').map((name) => ({ name, group })),
  );
  return entries.map((entry, index) => ({ ...entry, number: 100 + index }));
}

let state: IptvState;
let server: Server;
let served: Playlist;
beforeEach(async () => {
  server = createServer((_request, reply) => reply.end([...linesOf(served)].join('\n')));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  state = await openIptvState();
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}/list.m3u`;
  await state.profiles.addProfile({ id: 'tv', name: 'Home', type: 'm3u', url });
});
afterEach(async () => {
  await state.clearing.clearProviderData();
  closeIptvState();
  server.close();
});

async function load(playlist: Playlist): Promise<void> {
  served = playlist;
  expect(await state.loadProfile(state.profiles.getProfiles()[0]!, true)).toEqual({ refreshFailed: false });
}

const query = (includeAdult: boolean) => {
  const { queryLiveChannels, queryMovies } = state.access;
  return (served.section === 'vod' ? queryMovies : queryLiveChannels)({ includeAdult, limit: 1_000 });
};
const idOf = async (name: string) => (await query(true)).find((item) => item.name === name)!.id;
const targetOf = (group: string) => {
  const { section = 'live' } = served;
  const categoryKey = categoryKeyOfId(section, group);
  return { type: 'category', section, categoryKey, providerId: 'tv' } as const;
};
const namesOf = (items: readonly { name: string }[]) => items.map(({ name }) => name).join(' ');

async function addFavorite(name: string): Promise<void> {
  const type = served.section ?? 'live';
  const { id, categoryId } = (await query(true)).find((item) => item.name === name)!;
  await state.collections.addFavorite({ id, categoryId, type, name: `my ${name}`, addedAt: 1 });
}

async function favorites(): Promise<string[]> {
  const items = await query(true);
  return state.collections.favoritesRef.current.map(
    ({ id, name }) => `${name}: ${items.find((item) => item.id === id)?.name}`,
  );
}

test('marks stay with their channels when a new one stands before them in a numbered playlist', async () => {
  const countsGuideIds = true;
  await load({ countsGuideIds, entries: listOf('TV: Horror Kids News') });
  await addFavorite('Horror');
  await state.customization.protectLibraryTarget({
    type: 'item',
    section: 'live',
    itemId: await idOf('Horror'),
  });
  const entries = [{ name: 'Cooking', group: 'TV', number: 1 }, ...served.entries];
  await load({ countsGuideIds, entries });
  expect(await favorites()).toEqual(['my Horror: Horror']);
  expect(namesOf(await query(false))).toBe('Cooking Kids News');
});

test('a channel takes over nothing from one that stood before it in a numbered playlist and is gone', async () => {
  const countsGuideIds = true;
  await load({ countsGuideIds, entries: listOf('Films: Horror; Kids: Toons Tales') });
  await addFavorite('Toons');
  await state.customization.protectLibraryTarget({
    type: 'item',
    section: 'live',
    itemId: await idOf('Horror'),
  });
  await load({ countsGuideIds, host: 'b.example', entries: listOf('Films: Toons Tales') });
  expect(await favorites()).toEqual(['my Toons: Toons']);
  expect(namesOf(await query(false))).toBe('Toons Tales');
});

test.each(['tv.example', 'b.example'])(
  'marks stay when a numbered playlist has hardly more than their channel for a day, and then all from %s',
  async (host) => {
    const countsGuideIds = true;
    const others = Array.from({ length: 20 }, (_, index) => `C${index}`);
    const entries = listOf(`TV: ${others.join(' ')} Horror`);
    await load({ entries, countsGuideIds });
    for (const name of ['C0', 'Horror']) await addFavorite(name);
    const itemId = await idOf('Horror');
    await state.customization.protectLibraryTarget({ type: 'item', section: 'live', itemId });
    await load({ entries: entries.slice(-1), countsGuideIds });
    expect(namesOf(await query(false))).toBe('');
    await load({ entries, host, countsGuideIds });
    expect((await favorites()).sort()).toEqual(['my C0: C0', 'my Horror: Horror']);
    expect(namesOf(await query(false))).toBe(others.join(' '));
  },
);

test.each(['live', 'vod'] as const)(
  'marks stay when a provider changes its host together with all groups or guide ids (%s)',
  async (section) => {
    await load({ section, entries: listOf('Films: Horror Drama; Kids: Toons Tales') });
    for (const { name } of served.entries) await addFavorite(name);
    const expected = await favorites();
    expect(expected).toContain('my Toons: Toons');
    await load({
      section,
      host: 'b.example',
      entries: listOf('Cinema: Horror Drama; Children: Toons Tales'),
    });
    expect(await favorites()).toEqual(expected);
    await load({ section, host: 'c.example', entries: served.entries, countsGuideIds: true });
    expect(await favorites()).toEqual(expected);
  },
);

test('people go on with an episode when its series was missing and comes back with other numbers and another group', async () => {
  const episodes = (name: string, group: string, first: number) =>
    ['S01E01', 'S01E02'].map((episode, index) => {
      const number = first + index;
      return { name: `${name} ${episode}`, group, number, path: `/series/anna/secret/${number}.mkv` };
    });
  const library = await initializeProviderLibraryDatabase();
  const idsOf = async (number: number) => {
    const episode = await library.first<{ series: string; id: string }>(
      `SELECT series_id AS series, id FROM provider_series_episodes WHERE stream_url LIKE '%/${number}.mkv'`,
    );
    const { series, id } = episode!;
    return {
      id: buildLibraryKey('tv', 'episode', id),
      seriesId: buildLibraryKey('tv', 'series', series),
      episodeId: id,
    };
  };
  const others = episodes('Ferry', 'Shows', 1);
  await load({ entries: [...others, ...episodes('Harbour', 'Shows', 11)] });
  const ids = await idsOf(12);
  const watched = { type: 'series', name: 'Harbour', position: 5, lastWatchedAt: 1 } as const;
  await state.collections.addRecentlyWatched({ ...watched, ...ids });
  await load({ entries: others });
  await load({ entries: [...others, ...episodes('Harbour', 'New shows', 21)] });
  const latterIds = await idsOf(22);
  expect(latterIds).not.toEqual(ids);
  expect(state.collections.recentlyWatchedRef.current).toMatchObject([{ ...watched, ...latterIds }]);
});

test('a group keeps its place, its order and that it is hidden when it gets another name', async () => {
  const { customization, access } = state;
  const groups = async () => namesOf(await access.listCategories('live'));
  await load({ entries: listOf('One: A B; Two: C D; Three: E F; Four: G H') });
  await customization.moveLibraryCategory('live', targetOf('Three').categoryKey, 'start', 'tv');
  await customization.moveLibraryItem('live', await idOf('E'), targetOf('Three').categoryKey, 'end', 'tv');
  await customization.hideLibraryTarget(targetOf('Two'));
  await addFavorite('E');
  expect(await groups()).toBe('Three One Four');
  await load({ entries: listOf('One: A B; Deux: C D; Trois: E F; Four: G H'), host: 'b.example' });
  expect(await groups()).toBe('Trois One Four');
  expect(namesOf(await access.queryLiveChannels({ categoryId: 'Trois' }))).toBe('F E');
  expect(state.collections.favoritesRef.current).toMatchObject([{ categoryId: 'Trois' }]);
});

test('a locked channel of a provider that has moved is shut before the rest of the list is published', async () => {
  await load({ entries: listOf('News: One Two Late') });
  const itemId = await idOf('Late');
  await state.customization.protectLibraryTarget({ type: 'item', section: 'live', itemId });
  let openMeanwhile = '';
  vi.mocked(requireRoomForSection).mockImplementation(async (_transaction, kind) => {
    if (kind === 'movie') openMeanwhile = namesOf(await query(false));
    return true;
  });
  await load({ entries: served.entries, host: 'b.example' });
  vi.mocked(requireRoomForSection).mockReset();
  expect(openMeanwhile).toBe('One Two');
});

test('what people mark does not wait until an import has written', async () => {
  const { collections, customization } = state;
  const runProviderMutation = createAsyncMutationQueue();
  const { migrateM3UIdentities } = new ChangedPlaylists({
    collections,
    customization,
    runProviderMutation,
    areCollectionsLoaded: () => true,
  });
  const library = await initializeProviderLibraryDatabase();
  let hasMarked = false;
  await library.exclusive(async () => {
    void migrateM3UIdentities([{ providerId: 'tv', section: 'live', oldItemId: 'a', newItemId: 'b' }]);
    void runProviderMutation(() => {
      hasMarked = true;
    });
    await expect.poll(() => hasMarked).toBe(true);
  });
});

test('an end of the app between the new list and the marks opens nothing', async () => {
  await load({ entries: listOf('News: One Two; XXX: Night Late') });
  await state.customization.protectLibraryTarget(targetOf('XXX'));
  const onIdentityMigration = async () => {};
  for (const groups of ['News: One Two; Adults: Night Late', 'News: One Two; Soft: Night; Hard: Late']) {
    served = { entries: listOf(groups), host: `${groups.length}.example` };
    await loadM3ULibrary(state.profiles.getProfiles()[0]!, { forceUpdate: true, onIdentityMigration });
  }
  expect(namesOf(await query(false))).toBe('One Two Night Late');
  state = await openIptvState();
  await vi.waitFor(async () => expect(namesOf(await query(false))).toBe('One Two'));
});

test.each(['is read again', 'gets another address'])(
  'a group that an earlier version has stored stays locked when its playlist %s',
  async (how) => {
    await load({ section: 'vod', entries: listOf('Films: One Two; XXX: Night Late') });
    await state.customization.protectLibraryTarget(targetOf('XXX'));
    const library = await initializeProviderLibraryDatabase();
    await library.run("UPDATE provider_m3u_identity_index SET name = '', category_id = NULL");
    if (how !== 'is read again') await state.clearing.clearProviderCacheData();
    await load({ section: 'vod', entries: listOf('Films: One Two; Adults: Night Late'), host: 'b.example' });
    expect(namesOf(await query(false))).toBe('One Two');
  },
);

/** Stores a list as an earlier version did, all in channels. Gives it as it is read now, with channels in "News" alone. */
async function loadFilmsAsChannels(text: string): Promise<Entry[]> {
  const entries = listOf(text).map((entry) => ({ ...entry, path: `/play/${entry.name}` }));
  await load({ entries });
  const library = await initializeProviderLibraryDatabase();
  await library.run("UPDATE provider_channels SET url = url || '#.mkv' WHERE category_id <> 'News'");
  return entries.map((entry) => (entry.group === 'News' ? entry : { ...entry, path: `${entry.path}#.mkv` }));
}

test.each(['is read again', 'has been cleared'])(
  'films that an earlier version took for channels stay locked and hidden when its list %s',
  async (how) => {
    const films = await loadFilmsAsChannels('News: One Two; XXX: Night Late; Trailers: Soon; Films: Horror');
    await state.customization.protectLibraryTarget(targetOf('XXX'));
    await state.customization.hideLibraryTarget(targetOf('Trailers'));
    if (how !== 'is read again') await state.clearing.clearProviderCacheData();

    await load({ section: 'vod', entries: films });
    expect([namesOf(await query(true)), namesOf(await query(false))]).toEqual([
      'Night Late Horror',
      'Horror',
    ]);
    // Whoever opens them among the films has meant it.
    await state.customization.unprotectLibraryTarget(targetOf('XXX'));
    await load({ section: 'vod', entries: films });
    expect(namesOf(await query(false))).toBe('Night Late Horror');
  },
);

test('a group of films is shown when the cache has been cleared, though the channels of its name are hidden', async () => {
  const entries = listOf('Kids: Toons Ferry').map((entry) => ({ ...entry, path: `/play/${entry.name}` }));
  entries[1]!.path += '#.mkv';
  await load({ entries });
  await state.customization.hideLibraryTarget(targetOf('Kids'));
  await state.clearing.clearProviderCacheData();
  await load({ section: 'vod', entries });
  expect(namesOf(await query(true))).toBe('Ferry');
});

test('single films that an earlier version took for channels keep their locks, favourites and hidden marks', async () => {
  const { customization, collections, access } = state;
  const entries = ['News', 'Horror', 'Drama', 'Trailer', 'Harbour S01E01', 'Harbour S01E02'].map(
    (name, number) => ({ name, number, group: number ? 'Films' : 'TV', path: `/play/${number}` }),
  );
  await load({ entries });
  const itemOf = async (name: string) =>
    ({
      type: 'item',
      section: served.section ?? 'live',
      itemId: await idOf(name),
      providerId: 'tv',
    }) as const;
  for (const name of ['Horror', 'Drama', 'Harbour S01E01']) {
    await customization.protectLibraryTarget(await itemOf(name));
  }
  await customization.hideLibraryTarget(await itemOf('Trailer'));
  for (const name of ['News', 'Drama', 'Harbour S01E02']) await addFavorite(name);
  const channelMarks = customization.libraryCustomizationRef.current.profiles.tv!.live;
  const library = await initializeProviderLibraryDatabase();
  await library.run("UPDATE provider_channels SET url = url || '#.mkv' WHERE category_id = 'Films'");

  migrations.calls.length = 0;
  const films = entries.map((entry) => (entry.number ? { ...entry, path: `${entry.path}#.mkv` } : entry));
  await load({ section: 'vod', entries: films });
  expect([namesOf(await query(true)), namesOf(await query(false))]).toEqual(['Horror Drama', '']);
  expect(namesOf(await access.querySeries({ includeAdult: false }))).toBe('');
  expect(collections.favoritesRef.current.map(({ type, name }) => `${type} ${name}`).sort()).toEqual([
    'live my News',
    'series Harbour',
    'vod Drama',
  ]);
  expect((await favorites()).includes('Drama: Drama')).toBe(true);
  // A television with the earlier version still needs them.
  expect(customization.libraryCustomizationRef.current.profiles.tv!.live).toEqual(channelMarks);

  // Another television reads the list later, when people have opened a film here.
  await customization.unprotectLibraryTarget(await itemOf('Drama'));
  const { migrateM3UIdentities } = new ChangedPlaylists({
    collections,
    customization,
    runProviderMutation: createAsyncMutationQueue(),
    areCollectionsLoaded: () => true,
  });
  await migrateM3UIdentities(migrations.calls.flatMap((call) => call[1]));
  expect(namesOf(await query(false))).toBe('Drama');
});

test.each([0, 1, 2, 3])(
  'films stay locked that were channels when the app ends with %i sections of their first list published',
  async (sections) => {
    const films = await loadFilmsAsChannels('News: One; Films: Horror Drama');
    const itemId = await idOf('Horror');
    await state.customization.protectLibraryTarget({ type: 'item', section: 'live', itemId });

    served = { section: 'vod', entries: films };
    // It is asked once for the list and twice for each section.
    let questions = 1 + 2 * sections;
    const shouldPersist = () => questions-- > 0;
    const onIdentityMigration = async () => {};
    const [profile] = state.profiles.getProfiles();
    await loadM3ULibrary(profile!, { forceUpdate: true, shouldPersist, onIdentityMigration });
    state = await openIptvState();
    await load(served);
    await vi.waitFor(async () => expect(namesOf(await query(false))).toBe('Drama'));
  },
);

test.each(['breaks off', 'has no room on the disk'])(
  'films stay locked that were channels when their first list %s',
  async (how) => {
    const films = await loadFilmsAsChannels('News: One; Films: Horror Drama Crime');
    const itemId = await idOf('Crime');
    await state.customization.protectLibraryTarget({ type: 'item', section: 'live', itemId });

    if (how === 'breaks off') await load({ section: 'vod', entries: films.slice(0, 3), breaksOff: true });
    else {
      vi.mocked(requireRoomForSection).mockImplementation(async (_transaction, kind) => {
        if (kind === 'movie') throw Object.assign(new Error('The disk is full'), { code: 'SQLITE_FULL' });
        return true;
      });
      await load({ section: 'vod', entries: films });
      vi.mocked(requireRoomForSection).mockReset();
    }
    await load({ section: 'vod', entries: films });
    expect([namesOf(await query(true)), namesOf(await query(false))]).toEqual([
      'Horror Drama Crime',
      'Horror Drama',
    ]);
  },
);

test.each(['One Two', ''])(
  'films leave the channels with their first list, also where only these are left: "%s"',
  async (left) => {
    const names = Array.from({ length: 120 }, (_, index) => `F${index}`).join(' ');
    const films = await loadFilmsAsChannels(`${left && `News: ${left}; `}Films: ${names}`);
    await load({ entries: films });
    expect(state.status.published.get().error).toBeNull();
    expect(namesOf(await query(true))).toBe(left);
    // Without them, the same is what a provider sends that is out of order.
    await load({ entries: listOf(`News: ${names}`) });
    await load({ entries: listOf('News: One') });
    expect(namesOf(await query(true))).toBe(names);
  },
);

test('a film that was a hidden channel is shown for good when people want it, also while the channels stay', async () => {
  const entries = listOf('Films: Horror Drama').map((entry) => ({ ...entry, path: `/play/${entry.name}` }));
  await load({ entries: [...entries, ...listOf('News: One')] });
  const hide = { type: 'item', section: 'live', itemId: await idOf('Horror'), providerId: 'tv' } as const;
  await state.customization.hideLibraryTarget(hide);
  const library = await initializeProviderLibraryDatabase();
  await library.run("UPDATE provider_channels SET url = url || '#.mkv' WHERE category_id = 'Films'");

  // A list without any channels is not believed for hours.
  await load({ section: 'vod', entries: entries.map((entry) => ({ ...entry, path: `${entry.path}#.mkv` })) });
  expect(namesOf(await query(true))).toBe('Drama');
  await state.customization.clearHiddenLibraryTargets('vod', 'tv');
  await load(served);
  expect(namesOf(await query(true))).toBe('Horror Drama');
});

const FORMER = 'News: One Two; XXX: Night Late Lust Silk; Films: Horror Drama Crime';

test.each([
  [
    'renamed',
    'News: One Two; Adults: Night Late Lust Silk; Films: Horror Drama Crime',
    'One Two Horror Drama Crime',
  ],
  [
    'written in small letters',
    'News: One Two; xxx: Night Late Lust Silk; Films: Horror Drama Crime',
    'One Two Horror Drama Crime',
  ],
  [
    'split',
    'News: One Two; Soft: Night Late; Hard: Lust Silk; Films: Horror Drama Crime',
    'One Two Horror Drama Crime',
  ],
  [
    'split, and one part keeps the name',
    'News: One Two; XXX: Night Late; Hard: Lust Silk; Films: Horror Drama Crime',
    'One Two Horror Drama Crime',
  ],
  [
    'merged into a new one',
    'News: One Two; Cinema: Night Late Lust Silk Horror Drama Crime',
    'One Two Horror Drama Crime',
  ],
  [
    'merged into one that was there',
    'News: One Two; Films: Horror Drama Crime Night Late Lust Silk',
    'One Two Horror Drama Crime',
  ],
  [
    'merged into a much larger one',
    'News: One Two; Films: Horror Drama Crime A B C D E F G H I J K L M Night Late Lust Silk',
    'One Two Horror Drama Crime A B C D E F G H I J K L M',
  ],
  [
    'not named, as all others',
    ': One Two Night Late Lust Silk Horror Drama Crime',
    'One Two Horror Drama Crime',
  ],
  [
    'nearly empty, and most of it stands elsewhere',
    'News: One Two; XXX: Night; Films: Horror Drama Crime Late Lust Silk',
    'One Two Horror Drama Crime',
  ],
  [
    'called as another one, and that one as it',
    'News: One Two; Films: Night Late Lust Silk; XXX: Horror Drama Crime',
    'One Two Horror Drama Crime',
  ],
  [
    'renamed without an item that went to a large one',
    'News: One Two; Adults: Late Lust Silk; Films: Horror Drama Crime A B C D E F G H I J K L M Night',
    'One Two Horror Drama Crime A B C D E F G H I J K L M',
  ],
])('a locked group stays locked when it is %s', async (_how, latter, open) => {
  const further = latter.includes(' A B ') ? ' A B C D E F G H I J K L M' : '';
  await load({ entries: listOf(FORMER + further) });
  await state.customization.protectLibraryTarget(targetOf('XXX'));
  expect(namesOf(await query(false))).not.toContain('Night');
  await load({ entries: listOf(latter) });
  expect(namesOf(await query(false))).toBe(open);
  // Where nothing but the names has stayed, too.
  await load({ entries: listOf(FORMER + further), host: 'b.example' });
  expect(namesOf(await query(false))).toBe(`One Two Horror Drama Crime${further}`);
  await state.customization.unprotectLibraryTarget(targetOf('XXX'));
  expect(namesOf(await query(false))).toContain('Night Late Lust Silk');
});

test.each([
  ['renamed', 'News: One Two Three; Adults: Night Late New; Erotica: Lust Silk', 'One Two Three'],
  ['joined with another locked one', 'News: One Two Three; XXX +: Night Late Lust Silk New', 'One Two Three'],
  [
    'renamed, with one more in it',
    'News: One Two; Adults: Night Late Three New; Erotica: Lust Silk',
    'One Two Three',
  ],
  ['there again', 'News: One Two Three; XXX: Night Late New; Erotica: Lust Silk', 'One Two Three'],
])('what comes new to a locked group is locked when the group is %s', async (how, latter, open) => {
  await load({ entries: listOf('News: One Two Three; XXX: Night Late; Erotica: Lust Silk') });
  for (const group of ['XXX', 'Erotica']) await state.customization.protectLibraryTarget(targetOf(group));
  if (how === 'there again') await load({ entries: listOf(': One Two Three Night Late Lust Silk') });
  await load({ entries: listOf(latter) });
  expect(namesOf(await query(false))).toBe(open);
});

test('favourites follow a huge playlist whose items have all changed their addresses', async () => {
  const { collections, customization } = state;
  const { migrateM3UIdentities } = new ChangedPlaylists({
    collections,
    customization,
    runProviderMutation: createAsyncMutationQueue(),
    areCollectionsLoaded: () => true,
  });
  await collections.addFavorite({ id: 'tv:live:old299999', type: 'live', name: 'News', addedAt: 1 });
  const aliases = Array.from({ length: 300_000 }, (_, index) => ({
    providerId: 'tv',
    section: 'live' as const,
    oldItemId: `old${index}`,
    newItemId: `new${index}`,
  }));
  await migrateM3UIdentities(aliases);
  expect(collections.favoritesRef.current).toMatchObject([{ id: 'tv:live:new299999', name: 'News' }]);
});

function seededRandom(seed: number): (below: number) => number {
  let position = seed;
  return (below) => {
    position = (Math.imul(position, 1_664_525) + 1_013_904_223) >>> 0;
    return Math.floor((position / 2 ** 32) * below);
  };
}

/** A provider that cannot leave its playlist alone. */
class RestlessProvider {
  entries: Entry[] = listOf('News: A1 A2 A3; XXX: B1 B2 B3 B4 B5 B6; Films: C1 C2 C3 C4 C5; Kids: D1 D2 D3');
  host = 'tv.example';
  readonly #random;
  #named = 0;
  /** Titles that are not in the list for now. */
  away: Entry[] = [];
  /** What the next list has again. */
  #regular: Entry[] | undefined;

  constructor(random: (below: number) => number) {
    this.#random = random;
  }

  readonly #changes: Record<string, () => void> = {
    rename: () => this.#regroup(this.anyGroup(), this.#newName()),
    split: () => {
      const [group, part] = [this.anyGroup(), this.#newName()];
      const size = this.entries.filter((entry) => entry.group === group).length;
      this.#regroup(group, part, this.#random(size));
      if (this.#random(2)) this.#regroup(group, this.#newName());
    },
    merge: () => {
      const group = this.anyGroup();
      const other = this.anyGroup();
      const merged = this.#random(2) ? other : this.#newName();
      this.#regroup(group, merged);
      this.#regroup(other, merged);
    },
    swapNames: () => {
      const [group, other, between] = [this.anyGroup(), this.anyGroup(), this.#newName()];
      this.#regroup(group, between);
      this.#regroup(other, group);
      this.#regroup(between, other);
    },
    sortOneAnew: () => {
      const [group, entry] = [this.anyGroup(), this.anyEntry()];
      this.entries = this.entries.map((each) => (each === entry ? { ...entry, group } : each));
    },
    makeCoarser: () => {
      const merged = this.#newName();
      for (const group of this.#groups().slice(this.#random(3))) this.#regroup(group, merged);
    },
    makeFiner: () => {
      for (const group of this.#groups()) this.#regroup(group, this.#newName(), 1 + this.#random(3));
    },
    insert: () => {
      const group = this.#random(2) ? this.anyGroup() : this.#newName();
      this.entries.unshift({ name: this.#newName(), group, number: 1_000 + this.#named });
    },
    move: () => {
      this.host = `${this.#newName()}.example`;
    },
    countAnew: () => {
      this.host = `${this.#newName()}.example`;
      for (const [index, entry] of [...this.entries, ...this.away].entries()) {
        const regular = this.#regular?.find(({ name }) => name === entry.name);
        if (regular) regular.number = index;
        entry.number = index;
      }
    },
    takeOut: () => {
      const entry = this.anyEntry();
      if (this.entries.length < 12 || this.#regular) return;
      this.entries = this.entries.filter((each) => each !== entry);
      this.away.push(entry);
    },
    bringBack: () => {
      if (this.#regular) return;
      for (const entry of this.away.splice(0, 1 + this.#random(3))) {
        const number = this.#random(2) ? entry.number : 2_000 + this.#random(1e6);
        this.entries = this.entries.toSpliced(this.#random(this.entries.length), 0, { ...entry, number });
      }
    },
    sendOnceWithoutGroups: () => {
      this.#regular ??= this.entries;
      this.entries = this.entries.map((entry) => ({ ...entry, group: 'Unknown' }));
    },
  };

  change(): string {
    if (this.#regular) {
      this.entries = this.#regular;
      this.#regular = undefined;
      return 'all as before';
    }
    if (this.#random(6) === 0) return this.#leaveOutAGroup();
    const changes = Array.from({ length: 1 + this.#random(3) }, () => {
      const names = this.#random(3) ? Object.keys(this.#changes) : ['takeOut', 'bringBack'];
      const name = names[this.#random(names.length)]!;
      this.#changes[name]!();
      return name;
    });
    return changes.join('+');
  }

  /** For one list only. */
  #leaveOutAGroup(): string {
    const group = this.anyGroup();
    const rest = this.entries.filter((entry) => entry.group !== group);
    if (rest.length > 0) {
      this.#regular = this.entries;
      this.entries = rest;
    }
    return `${group} is not there`;
  }

  isComplete = () => this.#regular === undefined;
  anyEntry = (): Entry => this.entries[this.#random(this.entries.length)]!;
  anyGroup = (): string => this.anyEntry().group;
  #groups = (): string[] => [...new Set(this.entries.map(({ group }) => group))];

  #newName(): string {
    this.#named += 1;
    return `N${this.#named}`;
  }

  #regroup(from: string, to: string, first = 0): void {
    let place = 0;
    this.entries = this.entries.map((entry) => {
      if (entry.group !== from) return entry;
      place += 1;
      return place > first ? { ...entry, group: to } : entry;
    });
    if (first > 0) return;
    this.away = this.away.map((entry) => (entry.group === from ? { ...entry, group: to } : entry));
  }
}

/** Knows of each channel whether it is shut: only people change that. */
class Parent {
  readonly shut = new Map<string, boolean>();
  /** Locked by themselves, and not with their group. */
  readonly #own = new Set<string>();
  #lists: readonly (readonly Entry[])[] = [[], []];

  /** Takes the next list: whatever the provider puts into a locked group is locked with it. */
  read(entries: readonly Entry[], open: ReadonlySet<string>, lockedGroups: ReadonlySet<string>): void {
    this.#lists = [this.#lists[1]!, entries];
    const groupsBefore = new Map(this.#lists[0]!.map(({ name, group }) => [name, group]));
    for (const { name, group } of entries) {
      const isPutThere =
        groupsBefore.get(name) !== group && lockedGroups.has(group) && !this.isAnother(group);
      if (!this.shut.has(name) || (!this.shut.get(name) && isPutThere)) this.shut.set(name, !open.has(name));
    }
  }

  /** The name has stayed, but most that was in the group stands elsewhere, and most of it has come from there. */
  isAnother(group: string): boolean {
    const [former, latter] = this.#lists.map(
      (list) => new Map(list.map((entry) => [entry.name, entry.group])),
    );
    const isMostlyElsewhere = (one: typeof former, other: typeof former) => {
      const names = [...one!.keys()].filter((name) => one!.get(name) === group);
      const elsewhere = names.filter((name) => (other!.get(name) ?? group) !== group);
      return elsewhere.length * 2 > names.length;
    };
    return isMostlyElsewhere(former, latter) && isMostlyElsewhere(latter, former);
  }

  findWrong = (entries: readonly Entry[], open: ReadonlySet<string>): string[] =>
    entries
      .filter(({ name }) => this.shut.get(name) === open.has(name))
      .map(({ name }) => `${name} is ${open.has(name) ? 'open' : 'shut'}`);

  decide({ name }: Entry, isShut: boolean): void {
    this.shut.set(name, isShut);
    if (isShut) this.#own.add(name);
    else this.#own.delete(name);
  }

  decideAll(entries: readonly Entry[], isShut: boolean): void {
    for (const { name } of entries) this.shut.set(name, isShut || this.#own.has(name));
  }

  /** Titles that are away when a whole group is locked or opened: nobody can tell whether they were meant. */
  leaveUndecided(entries: readonly Entry[]): void {
    for (const { name } of entries) if (!this.#own.has(name)) this.shut.delete(name);
  }
}

test.each(STORIES)(
  'whatever a provider does to its playlist, locked channels stay shut, all others open, and favourites lead to their own (story %i)',
  async (seed) => {
    const random = seededRandom(seed);
    const provider = new RestlessProvider(random);
    const parent = new Parent();
    const section = seed % 2 ? 'live' : 'vod';
    const { customization } = state;
    const sectionOf = () => customization.libraryCustomizationRef.current.profiles.tv?.[section];
    const lockedGroups = () =>
      new Set(
        sectionOf()?.adultProtectedCategoryKeys.map((key) => getCategoryIdFromCategoryKey(section, key)!),
      );
    const done: string[] = [];
    const listOpen = async () => new Set((await query(false)).map(({ name }) => name));
    const look = async () =>
      expect(parent.findWrong(provider.entries, await listOpen()), done.join(', ')).toEqual([]);
    async function publish(): Promise<void> {
      const locked = lockedGroups();
      migrations.calls.length = 0;
      await load({ section, entries: provider.entries, host: provider.host, countsGuideIds: seed % 4 < 2 });
      parent.read(provider.entries, await listOpen(), locked);
      await look();
    }
    async function decide(entry: Entry, isWhole: boolean): Promise<void> {
      const { name, group } = entry;
      const isShut = !(isWhole ? lockedGroups().has(group) : parent.shut.get(name));
      done.push(`parent ${isShut ? 'locks' : 'opens'} ${isWhole ? `all of ${group}` : name}`);
      const itemId = isWhole ? '' : await idOf(name);
      const item = { type: 'item', section, itemId, providerId: 'tv' } as const;
      const target = isWhole ? targetOf(group) : item;
      await (isShut
        ? customization.protectLibraryTarget(target)
        : customization.unprotectLibraryTarget(target));
      if (isWhole) {
        parent.decideAll(
          provider.entries.filter((each) => each.group === group),
          isShut,
        );
        parent.leaveUndecided(provider.away);
      } else parent.decide(entry, isShut);
      await look();
    }

    await publish();
    await decide(provider.entries.find(({ name }) => name === 'B1')!, true);
    await decide(provider.entries.find(({ name }) => name === 'D2')!, false);
    for (const { name } of provider.entries) await addFavorite(name);
    const expected = await favorites();
    for (let round = 0; round < 15; round += 1) {
      if (random(4) === 0 && provider.isComplete()) {
        done.push('only the news of a move');
        await load({ section, entries: [{ name: 'We have moved', group: 'News!', number: 1 }] });
      }
      done.push(provider.change());
      await publish();
      const names = new Set(provider.entries.map(({ name }) => name));
      const present = (favorite: string) => names.has(favorite.split(': ')[0]!.slice('my '.length));
      expect((await favorites()).filter(present), done.join(', ')).toEqual(expected.filter(present));
      const [entry, isWhole] = [provider.anyEntry(), random(2) === 0];
      const isDeciding = random(3) === 0;
      if (isDeciding) await decide(entry, isWhole);

      // Another television reads the same list later, when it has the marks of this one already.
      const { current } = customization.libraryCustomizationRef;
      const aliases = migrations.calls.flatMap((call) => call[1]);
      customization.publishPersistedLibraryCustomization(migrateM3UCustomization(current, aliases));
      const wrong = parent.findWrong(provider.entries, await listOpen());
      // A group that was locked since, and had others in it in the list before: nobody tells it which of these were meant.
      const isUnclear = isDeciding && isWhole && lockedGroups().has(entry.group);
      if (!isUnclear) expect(wrong, done.join(', ')).toEqual([]);
      else if (!parent.isAnother(entry.group)) expect(wrong.join(), done.join(', ')).not.toContain('open');
      customization.publishPersistedLibraryCustomization(current);
    }
  },
);
