import { getProviderLibraryCounts } from '../../src/library/catalogue/catalogueReads';
import { LIBRARY_KINDS, LIBRARY_TABLES } from '../../src/library/catalogue/libraryTables';
import { getProviderLibraryReader } from '../../src/library/catalogue/providerLibraryDatabase';
import { getProviderLibrarySectionCompletion } from '../../src/library/catalogue/sectionCompletion';
import { categoryKeyOfId } from '../../src/library/customization/categoryKeys';
import { getEpgDatabase } from '../../src/library/guide/epgDatabase';
import { getProviderEpgUpdatedAt } from '../../src/library/guide/epgFreshness';
import { keyValueStore } from '../../src/native/keyValueStore';
import { closeInTurn, openInTurn } from '../../src/native/media/relayTurns';
import { mediaRelay } from '../../src/native/mediaRelay';
import { conversionAddress } from '../../src/native/playerKit/conversionAddress';
import { verifyPinCode } from '../../src/state/parental/pinHash';
import type { Home, Possession } from './Possession';

const SETTING = 'siege.setting';
const FILMS = Array.from({ length: 8 }, (_, index) => String(index + 1));

/** Every offer has channels in these, and they stand in this order. Playlists know them by their names alone. */
const CATEGORIES = { '1': 'UK | General', '3': 'DE | General', '5': 'FR | General', '7': 'GR | General' };
const PINS = ['1111', '2222', '3333'];

const PLAYS = 'plays';
/** A portal's section comes category by category, and the next load takes up what is missing. */
const A_PART = 'a part';
/** Where a guide has no room beside the former one, it takes its place part by part, and an end on the way costs both. */
const SMALL_DISK = 500_000_000;
const CONVERSION = { from: 0, soundDelay: 0, usesGraphicsHardware: false, enlarges: false };

const keyOf = ({ provider }: Home, film: string) => `${provider.id}:movie:${film}`;
const isFavorite = (home: Home) =>
  FILMS.map((film) => String(home.state.collections.isFavorite(keyOf(home, film))));

const categoriesOf = ({ provider }: Home) =>
  (provider.type === 'm3u' ? Object.values(CATEGORIES) : Object.keys(CATEGORIES)).map((id) =>
    categoryKeyOfId('live', id),
  );

function orderOf(home: Home): string[] {
  const { profiles } = home.state.customization.libraryCustomizationRef.current;
  const { categoryOrder = [] } = profiles[home.provider.id]?.live ?? {};
  const categories = categoriesOf(home);
  return categoryOrder.filter((key) => categories.includes(key));
}

/** By one of the two ways to the screen. */
async function watch({ channel, request, random }: Home, most: number): Promise<string> {
  let id = '';
  let length = 0;
  try {
    const media = await openInTurn({ url: channel, contentType: 'auto' }, new AbortController().signal);
    id = media.id;
    const reply = await request(random() < 0.5 ? media.address : conversionAddress(id, CONVERSION));
    for await (const piece of reply) {
      length += piece.length;
      if (length > most) return PLAYS;
    }
    throw new Error(`ended with status ${reply.statusCode}`);
  } catch (error) {
    // A host that has gone answers nothing, and so nobody hears of a failure that was its end.
    return `${error} after ${length} bytes: ${JSON.stringify(await mediaRelay.lastFailure(id))}`;
  } finally {
    closeInTurn(mediaRelay.close(id));
  }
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
    isShared: true,
    read: async ({ state }) => state.profiles.getProfiles().map(({ name }) => name),
    async change({ state, random }, announce) {
      const [profile] = state.profiles.getProfiles();
      // The login for a portal stays on the device that it was typed on.
      if (!profile || profile.credentialsRequired) return;
      const name = `Provider ${Math.floor(random() * 1_000)}`;
      await announce([name]);
      await state.profiles.editProfile({ ...profile, name });
    },
  },
  favorites: {
    isShared: true,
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
    isShared: true,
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
    isShared: true,
    read: async (home) => [orderOf(home).join()],
    async change(home, announce) {
      const { channels } = await getProviderLibraryCounts(home.provider.id);
      // Nobody moves what is not there.
      if (channels === 0) return;
      const categories = categoriesOf(home);
      const first = categories[Math.floor(home.random() * categories.length)] ?? '';
      const order = orderOf(home);
      const others = (order.length > 0 ? order : categories).filter((key) => key !== first);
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
      const next = PINS[Math.floor(random() * (PINS.length + 1))] ?? null;
      await announce([next ?? 'none']);
      await state.parental.setPinCode(next);
    },
  },
  /** Whatever was on, the account has room for it again. */
  television: {
    read: async (home) => [await watch(home, 0)],
    async change(home, announce) {
      await announce([PLAYS]);
      await watch(home, home.random() * 1_000_000);
    },
  },
  library: {
    async read({ provider }) {
      const reader = await getProviderLibraryReader();
      const isWhole = await getProviderLibrarySectionCompletion(provider.id);
      const counts = LIBRARY_KINDS.map(async (kind) => {
        if (provider.type === 'stalker' && !isWhole[kind]) return A_PART;
        const { active } = LIBRARY_TABLES[kind];
        const row = await reader.first<{ count: number }>(
          `SELECT count(*) AS count FROM ${active} WHERE source_id = ?`,
          [provider.id],
        );
        return String(row?.count);
      });
      return Promise.all(counts);
    },
    mayBecome: ({ offers }) => [...offers.map((offer) => offer.map(String)), LIBRARY_KINDS.map(() => A_PART)],
    async change({ state }) {
      const [provider] = state.profiles.getProfiles();
      if (provider) await state.loadProfile(provider, true);
    },
  },
  /** Channels that it has programmes for. */
  guide: {
    async read({ provider }) {
      // A portal's is written over the former one a few channels at a time.
      if (provider.type === 'stalker') return [];
      const guide = await getEpgDatabase();
      const isWhole = (await getProviderEpgUpdatedAt(guide, provider.id)) !== null;
      if (!isWhole && !(await guide.hasRoom(SMALL_DISK))) return [A_PART];
      const row = await guide.first<{ count: number }>(
        'SELECT count(DISTINCT channel_key) AS count FROM epg_programs WHERE provider_id = ?',
        [provider.id],
      );
      return [String(row?.count)];
    },
    mayBecome: ({ offers }) => [...offers.map(([channels]) => [String(channels)]), [A_PART]],
    change: ({ state }) => state.epg.loadEPG(true),
  },
};
