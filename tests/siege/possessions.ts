import { LIBRARY_KINDS, LIBRARY_TABLES } from '../../src/library/catalogue/libraryTables';
import { getProviderLibraryReader } from '../../src/library/catalogue/providerLibraryDatabase';
import { categoryKeyOfId } from '../../src/library/customization/categoryKeys';
import { keyValueStore } from '../../src/native/keyValueStore';
import { verifyPinCode } from '../../src/state/parental/pinHash';
import type { Home, Possession } from './Possession';

const SETTING = 'siege.setting';
const FILMS = Array.from({ length: 8 }, (_, index) => String(index + 1));

/** Every offer has channels in these, and they stand in this order. */
const CATEGORIES = ['1', '3', '5', '7'].map((id) => categoryKeyOfId('live', id));
const PINS = ['1111', '2222', '3333'];

const keyOf = ({ provider }: Home, film: string) => `${provider.id}:movie:${film}`;
const isFavorite = (home: Home) =>
  FILMS.map((film) => String(home.state.collections.isFavorite(keyOf(home, film))));

function orderOf({ state, provider }: Home): string[] {
  const { profiles } = state.customization.libraryCustomizationRef.current;
  const { categoryOrder = [] } = profiles[provider.id]?.live ?? {};
  return categoryOrder.filter((key) => CATEGORIES.includes(key));
}

/** What is besieged, by name. Whoever stores something new adds it here. */
export const possessions: Record<string, Possession> = {
  setting: {
    read: async () => [(await keyValueStore.getMany([SETTING]))[SETTING] ?? 'none'],
    async change({ random }, announce) {
      const next = String(random());
      await announce([next]);
      await keyValueStore.setItem(SETTING, next);
    },
  },
  provider: {
    read: async ({ state }) => [state.profiles.getProfiles().length > 0 ? 'there' : 'none'],
    async change({ state, provider }, announce) {
      await announce(['there']);
      if (state.profiles.getProfiles().length === 0) await state.profiles.addProfile(provider);
    },
  },
  favorites: {
    read: async (home) => isFavorite(home),
    async change(home, announce) {
      const { collections } = home.state;
      const place = Math.floor(home.random() * FILMS.length);
      const film = FILMS[place] ?? '1';
      const isIn = collections.isFavorite(keyOf(home, film));
      await announce(isFavorite(home).with(place, String(!isIn)));
      if (isIn) await collections.removeFavorite(keyOf(home, film));
      else {
        const item = {
          id: keyOf(home, film),
          providerId: home.provider.id,
          type: 'vod',
          name: film,
        } as const;
        await collections.addFavorite({ ...item, addedAt: Date.now() });
      }
    },
  },
  position: {
    read: async ({ state, provider }) => {
      const { recentlyWatched } = state.collections.published.get();
      const entry = recentlyWatched.find(({ libraryKey }) => libraryKey === `${provider.id}:movie:1`);
      return [String(entry?.position ?? 'none')];
    },
    async change(home, announce) {
      const { collections } = home.state;
      const id = keyOf(home, '1');
      const position = Math.floor(home.random() * 5_000_000);
      await announce([String(position)]);
      await collections.addRecentlyWatched({ id, type: 'vod', name: '1', lastWatchedAt: Date.now() });
      await collections.updatePlaybackPosition(id, position, 6_000_000);
    },
  },
  order: {
    read: async (home) => [orderOf(home).join()],
    async change(home, announce) {
      const first = CATEGORIES[Math.floor(home.random() * CATEGORIES.length)] ?? '';
      const order = orderOf(home);
      const others = (order.length > 0 ? order : CATEGORIES).filter((key) => key !== first);
      await announce([[first, ...others].join()]);
      await home.state.customization.moveLibraryCategory('live', first, 'start', home.provider.id);
    },
  },
  pin: {
    async read({ state }) {
      const { pin } = state.parental.published.get();
      for (const each of PINS) if (await verifyPinCode(each, pin)) return [each];
      return [pin === null ? 'none' : 'one that nobody knows'];
    },
    async change({ state, random }, announce) {
      const next = PINS[Math.floor(random() * PINS.length)] ?? null;
      await announce([next ?? 'none']);
      await state.parental.setPinCode(next);
    },
  },
  library: {
    async read({ provider }) {
      const reader = await getProviderLibraryReader();
      const counts = LIBRARY_KINDS.map(async (kind) => {
        const { active } = LIBRARY_TABLES[kind];
        const row = await reader.first<{ count: number }>(
          `SELECT count(*) AS count FROM ${active} WHERE source_id = ?`,
          [provider.id],
        );
        return String(row?.count);
      });
      return Promise.all(counts);
    },
    async change({ state, provider, offer }, announce) {
      await announce(offer.map(String));
      await state.loadProfile(provider, true);
    },
  },
};
