import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { closeIptvState, openIptvState } from '../../../tests/openIptvState';
import { type ProviderServer, startProviderServer } from '../../../tests/provider/startProviderServer';
import type { ProviderProfile } from '../../core/providerProfile';
import * as catalogue from '../../library/catalogue/catalogueReads';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import { getRawProviderItemId } from '../../library/keys/itemIdentity';
import { readLibraryItem } from '../../library/libraryReads';
import type { LibrarySection } from '../../library/libraryTypes';
import { movieToPlaybackStream } from '../../library/playback/movieToPlaybackStream';
import { createStalkerCredentials } from '../../providers/stalker/stalkerCredentials';
import type { IptvState } from '../createIptvState';

// Nobody waits for it, and it would still write when the data folder goes.
vi.mock('../clearing/giveRoomBack', () => ({ giveRoomBack: async () => {} }));

const DAY_MS = 86_400_000;
const SIZE = { channels: 240, movies: 30, series: 6 };
const KINDS = ['m3u', 'linkvane', 'xtream', 'stalker'] as const;
type Kind = (typeof KINDS)[number];

let state: IptvState;
let former: ProviderServer;
let next: ProviderServer;
beforeEach(async () => {
  const options = { size: SIZE, sharesGuideIds: true };
  [former, next] = await Promise.all([startProviderServer(options), startProviderServer(options)]);
  state = await openIptvState();
});
afterEach(async () => {
  vi.useRealTimers();
  await state.clearing.clearProviderData();
  closeIptvState();
  await Promise.all([former.close(), next.close()]);
});

const profileAt = ({ accounts }: ProviderServer, type: Kind): ProviderProfile => ({
  id: 'tv',
  name: 'Home',
  type,
  ...accounts[type],
  ...(type === 'stalker' && createStalkerCredentials(accounts.stalker.macAddress)),
});

const refresh = () => state.loadProfile(state.profiles.getProfiles()[0]!, true);

/** Whatever people can make of an item, they make of some of each section. */
async function furnish(): Promise<void> {
  const { collections, customization } = state;
  const lists = {
    live: await catalogue.queryChannels('tv'),
    vod: await catalogue.queryMovies('tv'),
    series: await catalogue.querySeries('tv'),
  };
  for (const section of ['live', 'vod', 'series'] as const) {
    const [first, second, third, fourth] = lists[section].filter(({ isAdult }) => !isAdult);
    for (const { id, name } of [first!, second!]) {
      const item = { providerItemId: id, id, providerId: 'tv', type: section, name };
      await collections.addFavorite({ ...item, addedAt: 1 });
    }
    const target = { type: 'item', section, providerId: 'tv' } as const;
    await customization.hideLibraryTarget({ ...target, itemId: third!.id });
    await customization.protectLibraryTarget({ ...target, itemId: fourth!.id });
    const category = getLibraryCategoryKey(section, first!);
    await customization.moveLibraryItem(section, first!.id, category, 'end', 'tv');
  }
  const [film] = lists.vod;
  const watched = { id: film!.id, providerId: 'tv', type: 'vod', name: film!.name } as const;
  await collections.addRecentlyWatched({ ...watched, lastWatchedAt: 2, directSource: film!.streamUrl });
}

/** The names that the library has for all that people made something of. */
async function possessions() {
  const nameOf = async (section: LibrarySection, id: string) =>
    (await readLibraryItem(catalogue, 'tv', section, id))?.name ?? 'lost';
  const { favoritesRef, recentlyWatchedRef } = state.collections;
  const { tv } = state.customization.libraryCustomizationRef.current.profiles;
  const marked = (['live', 'vod', 'series'] as const).flatMap((section) => {
    if (!tv) return [];
    const { hiddenItemIds, adultProtectedItemIds, itemOrderByCategory } = tv[section];
    const ids = [hiddenItemIds, adultProtectedItemIds, ...Object.values(itemOrderByCategory)].flat();
    return ids.map((id) => nameOf(section, id));
  });
  const entries = [...favoritesRef.current, ...recentlyWatchedRef.current].map((entry) =>
    nameOf(entry.type, getRawProviderItemId(entry)),
  );
  return Promise.all([...entries, ...marked]);
}

const typeNewAddress = (kind: Kind) =>
  state.profiles.editProfile({ ...state.profiles.getProfiles()[0]!, ...profileAt(next, kind) });

const MOVES: Record<string, { kinds: readonly Kind[]; move(kind: Kind): Promise<unknown> }> = {
  'people type its new address': { kinds: KINDS, move: typeNewAddress },
  'the old address redirects to the new one': {
    kinds: KINDS,
    async move() {
      former.misbehave({ match: '', movedTo: next.origin.replace('127.0.0.1', 'localhost') });
      expect(await refresh()).toEqual({ refreshFailed: false });
      expect(next.requests).not.toEqual([]);
    },
  },
  'the list leads elsewhere': {
    kinds: ['m3u', 'linkvane'],
    async move() {
      former.moveStreams(`${next.origin}/media/folder`);
      await refresh();
    },
  },
  'the list leads elsewhere, with other groups and guide ids': {
    kinds: ['m3u', 'linkvane'],
    async move() {
      former.moveStreams(`${next.origin}/media/folder`);
      former.changePlaylist({ countsGuideIds: true, groupOf: (category) => `VIP ${category}` });
      await refresh();
    },
  },
  'the list leads elsewhere, and people have cleared the cache': {
    kinds: ['m3u'],
    async move() {
      former.moveStreams(`${next.origin}/media/folder`);
      await state.clearing.clearProviderCacheData();
      await refresh();
    },
  },
  'the old address has had nothing but the news of it for days': {
    kinds: ['m3u'],
    async move(kind) {
      const body = '#EXTM3U\n#EXTINF:-1 group-title="News",We have moved!\nhttp://127.0.0.1:9/news.ts';
      former.misbehave({ match: 'playlist.m3u', body });
      vi.useFakeTimers({ toFake: ['Date'] });
      for (const _day of ['refused as too short', 'taken over', 'nothing new']) {
        await refresh();
        vi.setSystemTime(Date.now() + DAY_MS);
      }
      expect(await catalogue.getProviderLibraryCounts('tv')).toEqual({ channels: 1, movies: 0, series: 0 });
      await typeNewAddress(kind);
    },
  },
};

test.each(
  Object.entries(MOVES).flatMap(([how, { kinds, move }]) => kinds.map((kind) => [kind, how, move] as const)),
)('what people made of the items of a provider stays when it moves: %s, %s', async (kind, _how, move) => {
  await state.profiles.addProfile(profileAt(former, kind));
  await state.loadProfile(profileAt(former, kind));
  await furnish();
  const before = await possessions();
  expect(before).not.toContain('lost');
  await move(kind);
  expect(await possessions()).toEqual(before);
});

test('what plays while its playlist moves keeps its place, and is found at its new address', async () => {
  const { playback, collections, access } = state;
  await state.profiles.addProfile(profileAt(former, 'm3u'));
  await state.loadProfile(profileAt(former, 'm3u'));
  const [film] = await access.queryMovies();
  const watched = { ...movieToPlaybackStream(film!), type: 'vod' } as const;
  playback.playStream(watched);
  await collections.addRecentlyWatched({ ...watched, lastWatchedAt: 1 });
  for (const folder of ['monday', 'tuesday']) {
    former.moveStreams(`${next.origin}/media/${folder}`);
    await refresh();
    await collections.addRecentlyWatched({ ...watched, lastWatchedAt: 2 });
    await collections.updatePlaybackPosition(film!.libraryKey, 600_000);
    const place = { name: film!.name, position: 600_000 };
    expect(collections.recentlyWatchedRef.current).toMatchObject([place]);
    expect(await possessions()).toEqual([film!.name]);
    expect((await access.getMovieById(film!.id))?.streamUrl).toContain(folder);
  }
});
