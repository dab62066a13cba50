import { expect, test } from 'vitest';
import { openHousehold } from '../../../tests/cloud/openHousehold';
import { type SyncedDevice, whenSettled } from '../../../tests/cloud/SyncedDevice';
import { chance, pick } from '../../../tests/provider/random';
import { CURRENT_PROFILE_STORAGE_KEY } from '../../core/storage/storageKeys';

const HOUR_MS = 3_600_000;
const TITLES = ['1', '2', '3', '4'];
const STEPS = 60;

const { cloud, startMembers } = await openHousehold();

const FAULTS = [
  { hangUp: true },
  { breakAfter: 20 },
  ...[401, 409, 412, 429, 503].map((status) => ({ status })),
  { status: 403, body: '{"error": {"message": "The user has exceeded their Drive storage quota"}}' },
];

/** What only one device sets, as it was set last. */
interface Own {
  hidden: boolean;
  guide?: string;
  /** Its screen is nobody else's. */
  shown?: string;
}

/** Each change of a title has a number, by which it is known on every screen. */
type Shown = number | undefined;

interface Kind {
  read(device: SyncedDevice, title: string): Shown;
  set(device: SyncedDevice, title: string, change: number): Promise<void>;
  remove(device: SyncedDevice, title: string): Promise<void>;
}

const itemOf = (title: string) => ({ libraryKey: `home:movie:${title}`, type: 'vod', name: title }) as const;

const KINDS: Record<string, Kind> = {
  watched: {
    read: ({ state }, title) =>
      state.collections.recentlyWatchedRef.current.find(({ name }) => name === title)?.position,
    async set({ state, now }, title, change) {
      await state.collections.addRecentlyWatched({ ...itemOf(title), lastWatchedAt: now() });
      await state.collections.updatePlaybackPosition(itemOf(title).libraryKey, change, 1e6);
    },
    remove: ({ state }, title) => state.collections.removeRecentlyWatched(itemOf(title).libraryKey),
  },
  favorite: {
    read: ({ state }, title) =>
      state.collections.favoritesRef.current.find(({ name }) => name === title)?.addedAt,
    async set({ state }, title, change) {
      await state.collections.removeFavorite(itemOf(title).libraryKey);
      await state.collections.addFavorite({ ...itemOf(title), addedAt: change });
    },
    remove: ({ state }, title) => state.collections.removeFavorite(itemOf(title).libraryKey),
  },
};

async function switchOn(device: SyncedDevice): Promise<void> {
  await device.start();
  await whenSettled(device);
}

/** Knows which changes nobody has taken back, nor gone on from. */
class Ledger {
  readonly #standing = new Map<string, Set<number>>();
  #changes = 0;

  standing(thing: string): Set<number> {
    const standing = this.#standing.get(thing) ?? new Set();
    this.#standing.set(thing, standing);
    return standing;
  }

  next(): number {
    this.#changes += 1;
    return this.#changes;
  }

  replace(thing: string, shown: Shown, next: Shown): void {
    if (shown !== undefined) this.standing(thing).delete(shown);
    if (next !== undefined) this.standing(thing).add(next);
  }
}

const things = Object.keys(KINDS).flatMap((kind) => TITLES.map((title) => [kind, title] as const));

const holdingsOf = ({ state, providerNames }: SyncedDevice) => ({
  providerNames,
  favorites: state.collections.favoritesRef.current,
  recentlyWatched: state.collections.recentlyWatchedRef.current,
  customization: state.customization.libraryCustomizationRef.current,
});

test.each([1, 2, 3, 4, 5, 6])(
  'a family of three devices keeps all that nobody removed (story %i)',
  async (seed) => {
    const devices = await startMembers(3);
    const ledger = new Ledger();
    const story: string[] = [];
    const own = devices.map(() => ({ hidden: false, guide: undefined, shown: undefined }) as Own);

    async function inStep(device: SyncedDevice, bringIt: () => Promise<unknown>): Promise<void> {
      const before = things.map(([kind, title]) => KINDS[kind]!.read(device, title));
      const results = [await bringIt()].flat();
      const told = story.slice(-50).join('\n');
      expect(results, told).not.toContainEqual({ status: 'blocked', reason: 'conflict' });
      expect(device.status.kind, told).not.toBe('conflict');
      const mine = own[devices.indexOf(device)]!;
      if (!device.state.profiles.list.find(mine.shown ?? '')) mine.shown = undefined;
      things.forEach(([kind, title], index) => {
        const thing = `${kind} ${title}`;
        const [was, is] = [before[index], KINDS[kind]!.read(device, title)];
        if (was === undefined || was === is || !ledger.standing(thing).has(was)) return;
        expect(is, `${thing} is gone from a device\n${told}`).toBeDefined();
        // Both have changed it, and one place in a film is all that there can be.
        ledger.replace(thing, was, undefined);
      });
    }

    const actions: Record<
      string,
      (device: SyncedDevice, index: number, random: (place: number) => number) => Promise<void>
    > = {
      async changes(device, _, random) {
        const [kind, title] = things[Math.floor(random(1) * things.length)]!;
        const shown = KINDS[kind]!.read(device, title);
        const next = random(2) < 0.65 ? ledger.next() : undefined;
        if (next === undefined) await KINDS[kind]!.remove(device, title);
        else await KINDS[kind]!.set(device, title, next);
        ledger.replace(`${kind} ${title}`, shown, next);
        story.push(`  ${kind} ${title}: ${shown} becomes ${next}`);
      },
      async 'clears what was watched'(device) {
        for (const title of TITLES) {
          ledger.replace(`watched ${title}`, KINDS.watched!.read(device, title), undefined);
        }
        await device.state.collections.clearRecentlyWatched();
      },
      async 'sets something of its own'(device, index, random) {
        const { customization } = device.state;
        const target = { type: 'item', section: 'live', itemId: `home:live:${index}` } as const;
        own[index]!.hidden = random(1) < 0.5;
        if (own[index]!.hidden) await customization.hideLibraryTarget(target);
        else await customization.unhideLibraryTarget(target);
        own[index]!.guide = `guide ${Math.floor(random(2) * 100)}`;
        await customization.setLibraryEpgChannelMatch(target, own[index]!.guide);
      },
      async 'chooses a provider for its screen'(device, index, random) {
        const { profiles } = device.state;
        const chosen = pick(profiles.getProfiles(), seed, Math.floor(random(1) * 100));
        profiles.setCurrentProfile(chosen);
        await device.keyValues.setItem(CURRENT_PROFILE_STORAGE_KEY, chosen.id);
        own[index]!.shown = chosen.id;
        story.push(`  ${chosen.id}`);
      },
      /** Where several change it, people are asked. */
      async 'changes the list of providers'(_, __, random) {
        const [{ state }] = devices;
        const club = state.profiles.list.find('club');
        if (!club) await devices[0].addProvider('Club');
        else if (random(1) < 0.3) {
          await state.profiles.removeProfile('club');
          for (const each of own) if (each.shown === 'club') each.shown = undefined;
        } else await state.profiles.editProfile({ ...club, name: `Club ${ledger.next()}` });
        story.push(`  ${devices[0].providerNames}`);
      },
      async syncs(device) {
        await inStep(device, () => device.sync.syncProviderClouds());
      },
      async 'syncs with a bad cloud'(device, _, random) {
        const fault = pick(FAULTS, seed, Math.floor(random(1) * 100));
        const match = pick(['/upload', 'alt=media', '/drive/v3/files'], seed, Math.floor(random(2) * 100));
        story.push(`  ${match} ${JSON.stringify(fault)}`);
        cloud.misbehave({ match, times: 1 + Math.floor(random(3) * 3), ...fault });
        await inStep(device, () => device.sync.syncProviderClouds());
        cloud.behave();
      },
      async 'syncs at the same moment as another one'(device, index, random) {
        const other = devices[(index + 1) % devices.length]!;
        const both = () => Promise.all([device, other].map(({ sync }) => sync.syncProviderClouds()));
        // The write that comes last has been checked before the other one.
        cloud.misbehave({ match: '/upload', times: 1, delayMs: Math.floor(random(1) * 60) });
        await inStep(other, async () => inStep(device, both));
        cloud.behave();
        // They look again by themselves.
        for (const each of [device, other]) await inStep(each, () => each.sync.syncProviderClouds());
      },
      async 'dies while it syncs'(device, _, random) {
        device.dieAfter(Math.floor(random(1) * 12));
        await inStep(device, async () => {
          await Promise.race([device.sync.syncProviderClouds(), device.death]);
          await switchOn(device);
        });
      },
      async starts(device) {
        await inStep(device, () => switchOn(device));
      },
    };

    for (let step = 1; step <= STEPS; step += 1) {
      const random = (place: number) => chance(seed, step, place);
      const index = Math.floor(random(10) * devices.length);
      const device = devices[index]!;
      const name = pick(Object.keys(actions), seed, step, 11);
      story.push(`${index} ${name}`);
      if (random(12) < 0.1) device.clockError = (random(13) - 0.5) * 100 * HOUR_MS;
      await actions[name]!(device, index, random);
    }

    for (const device of [...devices, ...devices]) {
      await inStep(device, async () => {
        await switchOn(device);
        await device.sync.syncProviderClouds();
      });
    }
    const told = story.join('\n');
    devices.forEach((device, index) => {
      expect(holdingsOf(device), told).toEqual(holdingsOf(devices[0]));
      const { hidden, guide, shown } = own[index]!;
      const { profiles } = device.state;
      if (shown) expect(profiles.getCurrentProfile()?.id, told).toBe(shown);
      const live = device.state.customization.libraryCustomizationRef.current.profiles.home?.live;
      expect(
        [live?.hiddenItemIds.includes(`${index}`) ?? false, live?.epgChannelIdByItemId[index]],
        told,
      ).toEqual([hidden, guide]);
      for (const [kind, title] of things) {
        const standing = [...ledger.standing(`${kind} ${title}`)];
        expect(standing.length > 0 ? standing : [undefined], `${kind} ${title}\n${told}`).toContain(
          KINDS[kind]!.read(device, title),
        );
      }
    });
  },
  60_000,
);
