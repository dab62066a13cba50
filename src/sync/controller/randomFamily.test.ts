import { expect, test } from 'vitest';
import { openHousehold } from '../../../tests/cloud/openHousehold';
import { pair, provider, type SyncedDevice, whenSettled } from '../../../tests/cloud/SyncedDevice';
import { chance, pick } from '../../../tests/provider/random';
import { CURRENT_PROFILE_STORAGE_KEY } from '../../core/storage/storageKeys';
import { buildLibraryKey } from '../../library/keys/libraryKey';

const HOUR_MS = 3_600_000;
const TITLES = ['1', '2', '3', '4'];
/** Known by their user names, whatever else changes. */
const ACCOUNTS = ['Club', 'Den'];
const { FAMILY_STORIES = '1-6', FAMILY_STEPS = '60' } = process.env;
const [FIRST = 1, LAST = FIRST] = FAMILY_STORIES.split('-').map(Number);
const STORIES = Array.from({ length: LAST - FIRST + 1 }, (_, index) => FIRST + index);

/** Its name is that of a hook, which it is not. */
const TAKE_THE_CLOUDS = 'useProviderSyncCloud';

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
  set(device: SyncedDevice, title: string, change: number): Promise<unknown>;
  remove?(device: SyncedDevice, title: string): Promise<void>;
}

const accountOf = ({ state }: SyncedDevice, username: string) =>
  state.profiles.getProfiles().find((profile) => profile.username === username);

/** What is set of a provider, with a number in it. */
const ofAccount = (member: 'name' | 'password'): Kind => ({
  read(device, username) {
    const text = accountOf(device, username)?.[member];
    return text ? Number(text.split(' ').at(-1)) : undefined;
  },
  async set(device, username, change) {
    const profile = accountOf(device, username);
    if (profile) await device.state.profiles.editProfile({ ...profile, [member]: `${member} ${change}` });
  },
});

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
  name: ofAccount('name'),
  login: ofAccount('password'),
};

/** Each is a locked channel and a favourite film of the same number. */
async function mark(device: SyncedDevice, username: string, number: number): Promise<void> {
  const { collections, customization } = device.state;
  const { id } = accountOf(device, username)!;
  await customization.protectLibraryTarget(lock(id, number));
  const film = { libraryKey: markedFilm(id, number), type: 'vod', name: `Marked ${number}` } as const;
  await collections.addFavorite({ ...film, addedAt: number });
}

async function unmark(device: SyncedDevice, username: string, number: number): Promise<void> {
  const { id } = accountOf(device, username)!;
  await device.state.customization.unprotectLibraryTarget(lock(id, number));
  await device.state.collections.removeFavorite(markedFilm(id, number));
}

/** As the library builds it: the id of a provider can need encoding. */
const markedFilm = (providerId: string, number: number) =>
  buildLibraryKey(providerId, 'movie', `marked-${number}`);

const lock = (providerId: string, number: number) =>
  ({ type: 'item', section: 'live', itemId: `${providerId}:live:${number}`, providerId }) as const;

/** Nothing where the provider is not listed. Until all have its new login, it can be listed with both. */
function marksIn({ state }: SyncedDevice, username: string, told = ''): number[] | undefined {
  const profiles = state.profiles.getProfiles().filter((profile) => profile.username === username);
  if (profiles.length === 0) return undefined;
  const customized = state.customization.libraryCustomizationRef.current.profiles;
  const locked = profiles.flatMap(({ id }) => customized[id]?.live.adultProtectedItemIds ?? []);
  const loved = state.collections.favoritesRef.current
    .filter(({ providerId }) => profiles.some(({ id }) => id === providerId))
    .map(({ name }) => name.split('Marked ')[1])
    .filter((number) => number !== undefined);
  expect(loved.toSorted(), told).toEqual(locked.toSorted());
  return locked.map(Number).sort((one, other) => one - other);
}

async function switchOn(device: SyncedDevice): Promise<void> {
  await device.start();
  await whenSettled(device);
}

/** Knows which changes nobody has taken back, nor gone on from. */
class Ledger {
  readonly #standing = new Map<string, Set<number>>();
  /** By change, the first revision of the cloud that is known to have it, or what came of it. */
  readonly #arrived = new Map<number, number>();
  /** All that there ever was. */
  readonly #made = new Map<string, Set<number>>();
  /** By device, the revision that it has come together with, also where it could not send what came of that. */
  readonly #met = new Map<SyncedDevice, number>();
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

  /** The cloud can have something that the device has never heard of, also if somebody has replaced it since elsewhere. */
  isUnheard(device: SyncedDevice, thing: string, shown: Shown): boolean {
    const others = [...(this.#made.get(thing) ?? [])].filter((change) => change !== shown);
    return others.some((change) => !this.#hasMet(device, change));
  }

  #hasMet(device: SyncedDevice, change: number): boolean {
    return (this.#arrived.get(change) ?? Number.POSITIVE_INFINITY) <= (this.#met.get(device) ?? 0);
  }

  /** What it shows with nothing left to send has arrived in the cloud. */
  meets(device: SyncedDevice, revision: number, shown: readonly Shown[]): void {
    if (revision > (this.#met.get(device) ?? 0)) {
      for (const change of shown) {
        if (change !== undefined && !this.#arrived.has(change)) this.#arrived.set(change, revision);
      }
    }
    this.#met.set(device, revision);
  }

  isNewsAgain(change: Shown): void {
    if (change !== undefined) this.#arrived.delete(change);
  }

  replace(thing: string, shown: Shown, next: Shown, device?: SyncedDevice): void {
    if (shown !== undefined) {
      this.standing(thing).delete(shown);
      // What it shows has already taken the place of these.
      for (const other of this.standing(thing)) {
        if (device && this.#hasMet(device, other)) this.standing(thing).delete(other);
      }
    }
    if (next === undefined) return;
    this.standing(thing).add(next);
    this.#made.set(thing, new Set([...(this.#made.get(thing) ?? []), next]));
  }
}

const things = Object.keys(KINDS).flatMap((kind) =>
  (kind === 'name' || kind === 'login' ? ACCOUNTS : TITLES).map((title) => [kind, title] as const),
);

/** What a provider had that was removed here stays stored for a while. */
function holdingsOf({ state, providerNames }: SyncedDevice) {
  const { profiles, favoriteOrder } = state.customization.libraryCustomizationRef.current;
  return {
    providerNames,
    favorites: state.collections.favoritesRef.current,
    recentlyWatched: state.collections.recentlyWatchedRef.current,
    customization: Object.entries(profiles).filter(([id]) => state.profiles.list.find(id)),
    favoriteOrder,
  };
}

test.each(STORIES)(
  'a family keeps all that nobody removed, and is asked only between two new logins (story %i)',
  async (number) => {
    // The same steps in another order would come of seeds that are neighbours.
    const seed = Math.imul(number, 0x9e3779b1) >>> 0;
    const devices: SyncedDevice[] = await startMembers(3);
    const ledger = new Ledger();
    const story: string[] = [];
    const own = devices.map(() => ({ hidden: false, guide: undefined, shown: undefined }) as Own);
    /** By provider, those that nobody has taken away. */
    const marks = new Map(['Home', ...ACCOUNTS].map((username) => [username, new Set<number>()]));
    /** The family has one account with each, and knows its last password. */
    const passwords = new Map<string, number>();
    /** Of these, marks can go with the provider, or come back with it. */
    const onceRemoved = new Set<string>();
    /** They have removed a provider, which somebody may type anew: by themselves, they send nothing for half an hour. */
    const holdingBack = new Set<SyncedDevice>();

    /** Two new logins of one provider are all that people are ever asked about. */
    async function answerIfAsked(device: SyncedDevice, results: unknown[], told: string): Promise<void> {
      const isAsked =
        device.status.kind === 'conflict' ||
        results.some((result) => (result as { reason?: string } | undefined)?.reason === 'conflict');
      if (!isAsked) return;
      const logins = ACCOUNTS.map((username) => ledger.standing(`login ${username}`).size);
      const isUnheard = ACCOUNTS.some((username) =>
        ledger.isUnheard(device, `login ${username}`, KINDS.login!.read(device, username)),
      );
      expect(isUnheard || Math.max(...logins) > 1, `A question without need\n${told}`).toBe(true);
      const answer = chance(seed, story.length, 14) < 0.5 ? TAKE_THE_CLOUDS : 'replaceProviderSyncCloud';
      story.push(`  answers: ${answer}`);
      await device.sync[answer]();
      // Another one has written in between: the answer was about what is no longer there.
      if (device.status.kind === 'conflict') await device.sync[answer]();
      // The cloud was still out of order: what they said goes out with the next sync.
      if (device.status.kind === 'pendingCommit') {
        cloud.behave();
        await device.sync.syncProviderClouds();
      }
      expect(device.status.kind, told).toBe('ready');
    }

    const toldSoFar = () => story.slice(-50).join('\n');

    const shownOn = (device: SyncedDevice) => things.map(([kind, title]) => KINDS[kind]!.read(device, title));

    async function noteRevision(device: SyncedDevice): Promise<void> {
      const { anchorRevision } = await device.sync.getProviderSyncSupportDiagnostics();
      const hasSentAll = device.status.kind === 'ready' && !holdingBack.has(device);
      ledger.meets(device, anchorRevision ?? 0, hasSentAll ? shownOn(device) : []);
    }

    const screenOf = (device: SyncedDevice) => ({
      shown: shownOn(device),
      marked: [...marks.keys()].map((username) => marksIn(device, username, toldSoFar())),
    });

    function expectNoLoss(before: ReturnType<typeof screenOf>, after: ReturnType<typeof screenOf>): void {
      const told = toldSoFar();
      for (const [index, [username, standing]] of [...marks].entries()) {
        const now = after.marked[index];
        const lost = before.marked[index]?.filter(
          (number) => now && standing.has(number) && !now.includes(number),
        );
        expect(lost ?? [], `marks in ${username} are gone from a device\n${told}`).toEqual([]);
      }
      things.forEach(([kind, title], index) => {
        const thing = `${kind} ${title}`;
        const [was, is] = [before.shown[index], after.shown[index]];
        if (was === undefined || was === is || !ledger.standing(thing).has(was)) return;
        expect(is, `${thing} is gone from a device\n${told}`).toBeDefined();
        // Both have changed it, and one place in a film is all that there can be.
        ledger.replace(thing, was, undefined);
      });
    }

    /** Tells whether device and cloud have come together. */
    async function inStep(device: SyncedDevice, bringIt: () => Promise<unknown>): Promise<boolean> {
      const { state } = device;
      const screens = [screenOf(device)];
      // Where another one writes meanwhile, it takes over two states: what it joins with the first can go with the second.
      const off = state.profiles.published.subscribe(() =>
        queueMicrotask(() => {
          if (device.state === state) screens.push(screenOf(device));
        }),
      );
      const results = [await bringIt()].flat();
      off();
      await answerIfAsked(device, results, toldSoFar());
      const logins = device.state.profiles
        .getProfiles()
        .map(({ username, password }) => `${username} ${password}`);
      expect(logins.toSorted(), toldSoFar()).toEqual([...new Set(logins)].sort());
      screens.push(screenOf(device));
      const isDone = (result: unknown) =>
        ['uploaded', 'upToDate', 'downloaded'].includes(
          (result as { status?: string } | undefined)?.status ?? '',
        );
      const isInStep = device.status.kind === 'ready' && results.length === 1 && results.every(isDone);
      if (isInStep) holdingBack.delete(device);
      // Two that write at the same moment can both have the same revision, and not the same in it. They look again.
      if (results.length === 1 && results[0] !== false) await noteRevision(device);
      const mine = own[devices.indexOf(device)]!;
      if (!device.state.profiles.list.find(mine.shown ?? '')) mine.shown = undefined;
      for (const [index, screen] of screens.slice(1).entries()) expectNoLoss(screens[index]!, screen);
      return isInStep;
    }

    async function typeIn(
      device: SyncedDevice,
      username: string,
      known = passwords.get(username),
    ): Promise<void> {
      const [name, password] = [ledger.next(), known ?? ledger.next()];
      passwords.set(username, password);
      await device.state.profiles.addProfile({
        ...provider(username),
        id: `${username} typed ${name}`,
        name: `name ${name}`,
        password: `password ${password}`,
      });
      ledger.replace(`name ${username}`, undefined, name);
      // To type in what others have is no change of it.
      if (!known) ledger.replace(`login ${username}`, undefined, password);
      story.push(`  ${username} is typed in: name ${name}, login ${password}`);
    }

    async function takeOut(device: SyncedDevice, username: string): Promise<void> {
      const { id } = accountOf(device, username)!;
      for (const kind of ['name', 'login']) {
        ledger.replace(`${kind} ${username}`, KINDS[kind]!.read(device, username), undefined, device);
      }
      await device.state.profiles.removeProfile(id);
      onceRemoved.add(username);
      holdingBack.add(device);
      for (const each of own) if (each.shown === id) each.shown = undefined;
      story.push(`  ${username} is removed`);
    }

    const actions: Record<
      string,
      (device: SyncedDevice, index: number, random: (place: number) => number) => Promise<void>
    > = {
      async changes(device, _, random) {
        const [kind, title] = things[Math.floor(random(1) * things.length)]!;
        const { read, set, remove } = KINDS[kind]!;
        const shown = read(device, title);
        if (!remove && shown === undefined) return;
        const next = remove && random(2) > 0.65 ? undefined : ledger.next();
        await (next === undefined ? remove?.(device, title) : set(device, title, next));
        if (kind === 'login' && next) passwords.set(title, next);
        ledger.replace(`${kind} ${title}`, shown, next, device);
        story.push(`  ${kind} ${title}: ${shown} becomes ${next}`);
      },
      async 'clears what was watched'(device) {
        for (const title of TITLES) {
          ledger.replace(`watched ${title}`, KINDS.watched!.read(device, title), undefined, device);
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
      async 'types in or removes a provider'(device, _, random) {
        const username = pick(ACCOUNTS, seed, Math.floor(random(1) * 100));
        if (!accountOf(device, username)) {
          // To whoever has seen it go, also its old login is a new one.
          if (onceRemoved.has(username)) ledger.isNewsAgain(passwords.get(username));
          return typeIn(device, username);
        }
        const login = KINDS.login!.read(device, username);
        await takeOut(device, username);
        // Somebody hopes that it helps, or has got a new password.
        if (random(2) < 0.4) await typeIn(device, username, login);
        else if (random(2) < 0.7) {
          passwords.delete(username);
          await typeIn(device, username);
        }
      },
      async 'locks and loves, or takes that back'(device, _, random) {
        const username = pick([...marks.keys()], seed, Math.floor(random(1) * 100));
        const marked = marksIn(device, username);
        if (!marked) return;
        const taken = random(2) < 0.4 ? marked[Math.floor(random(3) * marked.length)] : undefined;
        const number = taken ?? ledger.next();
        await (taken ? unmark : mark)(device, username, number);
        if (taken) marks.get(username)!.delete(number);
        else marks.get(username)!.add(number);
        story.push(`  ${username}: ${taken ? 'no' : ''} mark ${number}`);
      },
      async 'is cleared, set up by hand, and joins'(device, index, random) {
        if (random(1) < 0.6) return;
        const other = devices[(index + 1) % devices.length]!;
        for (const each of [device, other]) {
          // A code is good for some minutes.
          each.clockError = 0;
          await each.sync.checkProviderSyncCloud();
          if (!(await inStep(each, () => each.sync.syncProviderClouds()))) return;
        }
        story.push('  begins anew');
        await device.state.clearing.clearProviderData();
        own[index]!.shown = undefined;
        const url = random(2) < 0.5 ? 'https://127.0.0.1:8443' : provider('Home').url;
        await device.state.profiles.addProfile({ ...provider('Home'), id: `by hand ${story.length}`, url });
        const number = ledger.next();
        await mark(device, 'Home', number);
        marks.get('Home')!.add(number);
        expect(await pair(device, other), story.slice(-50).join('\n')).toMatchObject({
          status: 'pairingSuccessful',
        });
        expect(marksIn(device, 'Home')).toContain(number);
        await noteRevision(device);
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

    for (const device of devices) await noteRevision(device);
    for (let step = 1; step <= Number(FAMILY_STEPS); step += 1) {
      const random = (place: number) => chance(seed, step, place);
      const index = Math.floor(random(10) * devices.length);
      const device = devices[index]!;
      const name = pick(Object.keys(actions), seed, step, 11);
      story.push(`${index} ${name}`);
      if (random(12) < 0.1) device.clockError = (random(13) - 0.5) * 100 * HOUR_MS;
      await actions[name]!(device, index, random);
    }

    // After an answer, what else is new there goes out with the second sync, and reaches the others with their third.
    for (const device of [...devices, ...devices, ...devices]) {
      await inStep(device, async () => {
        await switchOn(device);
        await device.sync.syncProviderClouds();
      });
    }
    const told = story.join('\n');
    devices.forEach((device, index) => {
      expect(holdingsOf(device), told).toEqual(holdingsOf(devices[0]!));
      const { hidden, guide, shown } = own[index]!;
      const { profiles } = device.state;
      if (shown) expect(profiles.getCurrentProfile()?.id, told).toBe(shown);
      const live = device.state.customization.libraryCustomizationRef.current.profiles.home?.live;
      expect(
        [live?.hiddenItemIds.includes(`${index}`) ?? false, live?.epgChannelIdByItemId[index]],
        told,
      ).toEqual([hidden, guide]);
      for (const [username, standing] of marks) {
        if (onceRemoved.has(username) || !accountOf(device, username)) continue;
        expect(marksIn(device, username), `${username}\n${told}`).toEqual([...standing]);
      }
      for (const username of ACCOUNTS) {
        const isStanding = ['name', 'login'].some((kind) => ledger.standing(`${kind} ${username}`).size > 0);
        expect(accountOf(device, username) !== undefined, `${username}\n${told}`).toBe(isStanding);
      }
      for (const [kind, title] of things) {
        const standing = [...ledger.standing(`${kind} ${title}`)];
        // The name or the login alone keeps a provider.
        if (standing.length === 0 && ACCOUNTS.includes(title)) continue;
        expect(standing.length > 0 ? standing : [undefined], `${kind} ${title}\n${told}`).toContain(
          KINDS[kind]!.read(device, title),
        );
      }
    });
  },
  600_000,
);
