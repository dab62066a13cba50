/*
 * Kills a device in the midst of a sync action and checks that it finds its way back with nothing
 * lost. The large table gives each action its starting point and what the devices must have in the
 * end. Its runner repeats the action from the same remembered state, with death one step later
 * each time, until the action gets through. After the restart goOn does what the status calls for.
 * The smaller tests below fix the moment of death and look closer at uploads that were cut off.
 * All of them share one cloud.
 */
import { expect, test } from 'vitest';
import { openHousehold } from '../../../tests/cloud/openHousehold';
import { pair, provider, type SyncedDevice, whenSettled } from '../../../tests/cloud/SyncedDevice';

const FILM = { libraryKey: 'home:movie:1', type: 'vod', name: 'Film' } as const;

/** Its name is that of a hook, which it is not. */
const TAKE_THE_CLOUDS = 'useProviderSyncCloud';

const { cloud, startDevice, startMembers } = await openHousehold();

/** Does what the screen offers until device and cloud are in step. Gives what it went through. */
async function goOn(device: SyncedDevice, member: SyncedDevice): Promise<string[]> {
  const went: string[] = [];
  for (;;) {
    await whenSettled(device);
    const { kind } = device.status;
    went.push(kind);
    // A device that goes round in circles is stopped at its ninth status, with the whole path in
    // the message.
    if (went.length > 8) throw new Error(`No way out of ${went.join(', ')}`);
    switch (kind) {
      case 'ready':
        return went;
      case 'pendingCommit':
        await device.sync.resumeProviderSyncRecovery();
        break;
      case 'needsPairing':
        await pair(device, member);
        break;
      case 'conflict':
      case 'remoteChanged':
        await device.sync[TAKE_THE_CLOUDS]();
        break;
      case 'legacy':
        await device.sync.migrateProviderSyncBackup();
        break;
      // After a deletion has got through there is no backup to be in step with, so a new one is
      // made from what this device holds.
      case 'empty':
      case 'deleted':
        await device.sync.createNewProviderSyncBackup();
        break;
      default:
        throw new Error(JSON.stringify(device.status));
    }
  }
}

interface Household {
  /** Has "Home" and is in step, unless it is to make the backup. */
  member: SyncedDevice;
  /** The one that is killed. */
  device: SyncedDevice;
}

/** What people have made of "Home", under whatever id the device has it. */
async function use({ state }: SyncedDevice, providerId = 'home', number = 1): Promise<void> {
  // The number goes into names, keys and times, so that each thing can be traced to the device
  // that made it: number 2 under the id anew gives the film anew:movie:2 and the lock on
  // anew:live:2.
  const film = { libraryKey: `${providerId}:movie:${number}`, type: 'vod', name: `Film ${number}` } as const;
  await state.collections.addFavorite({ ...film, addedAt: number });
  await state.collections.addRecentlyWatched({ ...film, lastWatchedAt: number });
  const itemId = `${providerId}:live:${number}`;
  await state.customization.protectLibraryTarget({ type: 'item', section: 'live', itemId, providerId });
}

/**
 * Sorted, because it counts what is there and not in which order. Locks are read under home alone,
 * so those set under another id show up only once that provider has become home.
 */
const belongingsOf = ({ providerNames, state }: SyncedDevice) => ({
  names: providerNames,
  favorites: state.collections.favoritesRef.current.map(({ name }) => name).sort(),
  films: state.collections.recentlyWatchedRef.current.map(({ name }) => name).sort(),
  locked:
    state.customization.libraryCustomizationRef.current.profiles.home?.live.adultProtectedItemIds.toSorted(),
});

const USED_TWICE = { favorites: ['Film 1', 'Film 2'], films: ['Film 1', 'Film 2'], locked: ['1', '2'] };

async function syncedPair(): Promise<Household> {
  const [member, device] = await startMembers();
  return { member, device };
}

async function upload(member: SyncedDevice, name: string): Promise<void> {
  await member.addProvider(name);
  await member.sync.syncProviderClouds();
}

test.each<{
  what: string;
  prepare(): Promise<Household>;
  /** Once both run: at its start, the device would sync a change before it can be killed. */
  change?(household: Household): Promise<unknown>;
  act(household: Household): Promise<unknown>;
  /** Before the device starts again. */
  meanwhile?(household: Household): Promise<unknown>;
  /** Whatever the device went through, in the end it and all others have these. */
  has: Partial<ReturnType<typeof belongingsOf>>;
  /** Nothing that only one device has changed is for the person to decide. */
  mayConflict?: boolean;
}>([
  {
    what: 'creates the backup',
    async prepare() {
      const device = await startDevice('Home');
      // With one device in both roles, the runner leaves out the checks on a second one.
      return { device, member: device };
    },
    act: ({ device }) => device.sync.enableProviderSync(),
    has: { names: ['Home'] },
  },
  {
    what: 'joins',
    async prepare() {
      const member = await startDevice('Home');
      await member.sync.enableProviderSync();
      return { member, device: await startDevice('Cabin') };
    },
    act: ({ device, member }) => pair(device, member),
    has: { names: ['Home'] },
  },
  {
    what: 'joins, set up by hand',
    async prepare() {
      const member = await startDevice('Home');
      await use(member);
      await member.sync.enableProviderSync();
      const device = await startDevice('Cabin');
      // The same provider under another id, with a film and a lock of its own. After joining, both
      // have to be found under home, next to those of the member, while Cabin is not among the
      // expected names.
      await device.state.profiles.addProfile({ ...provider('Home'), id: 'anew' });
      await use(device, 'anew', 2);
      return { member, device };
    },
    act: ({ device, member }) => pair(device, member),
    has: { names: ['Home'], ...USED_TWICE },
  },
  {
    what: 'pairs again after a new key',
    async prepare() {
      const household = await syncedPair();
      const { member, device } = household;
      await use(member);
      await member.sync.syncProviderClouds();
      await device.sync.syncProviderClouds();
      await member.sync.rotateProviderSyncKey();
      // Done after the last sync of this device, so the cloud does not have it. Pairing again has
      // to bring in the new key without giving up film 2.
      await use(device, 'home', 2);
      return household;
    },
    act: ({ device, member }) => pair(device, member),
    has: { names: ['Home'], ...USED_TWICE },
  },
  {
    what: 'uploads a change',
    prepare: syncedPair,
    change: ({ device }) => device.addProvider('Club'),
    act: ({ device }) => device.sync.syncProviderClouds(),
    has: { names: ['Home', 'Club'] },
  },
  {
    what: 'uploads a change that another one follows',
    prepare: syncedPair,
    change: ({ device }) => device.addProvider('Club'),
    act: ({ device }) => device.sync.syncProviderClouds(),
    async meanwhile({ member }) {
      await member.sync.syncProviderClouds();
      // Depending on the step of death, the upload has arrived or not. Only if Club is here is
      // there something to follow, which is why the favourite is not among the expected things.
      if (!member.providerNames.includes('Club')) return;
      await member.state.collections.addFavorite({ ...FILM, addedAt: 1 });
      await member.sync.syncProviderClouds();
    },
    has: { names: ['Home', 'Club'] },
  },
  {
    what: 'downloads a change',
    prepare: syncedPair,
    change: ({ member }) => upload(member, 'Club'),
    act: ({ device }) => device.sync.syncProviderClouds(),
    has: { names: ['Home', 'Club'] },
  },
  {
    what: 'downloads a change that another one follows',
    prepare: syncedPair,
    change: ({ member }) => upload(member, 'Club'),
    act: ({ device }) => device.sync.syncProviderClouds(),
    // By the restart the cloud has moved on from the backup that the device was taking in, so both
    // Club and Cabin have to arrive.
    meanwhile: ({ member }) => upload(member, 'Cabin'),
    has: { names: ['Home', 'Club', 'Cabin'] },
  },
  {
    what: 'joins its own changes with those of the cloud',
    prepare: syncedPair,
    async change({ member, device }) {
      await upload(member, 'Club');
      await device.state.collections.addFavorite({ ...FILM, addedAt: 1 });
    },
    act: ({ device }) => device.sync.syncProviderClouds(),
    has: { names: ['Home', 'Club'], favorites: [FILM.name] },
  },
  {
    what: 'gives up its new login for that of the cloud',
    async prepare() {
      const household = await syncedPair();
      for (const [index, each] of [household.member, household.device].entries()) {
        const { profiles } = each.state;
        // The passwords 0 and 1 for the same provider contradict each other, which is why this row
        // may lead to a conflict. The member syncs first and so puts its own into the cloud; films
        // and locks of both have to remain.
        await profiles.editProfile({ ...profiles.list.find('home')!, password: `${index}` });
        await use(each, 'home', index + 1);
      }
      await household.member.sync.syncProviderClouds();
      return household;
    },
    act: ({ device }) => device.sync[TAKE_THE_CLOUDS](),
    has: { names: ['Home'], ...USED_TWICE },
    mayConflict: true,
  },
  {
    what: 'renews the key',
    prepare: syncedPair,
    act: ({ device }) => device.sync.rotateProviderSyncKey(),
    has: { names: ['Home'] },
  },
  {
    what: 'deletes the backup',
    prepare: syncedPair,
    act: ({ device }) => device.sync.deleteProviderSyncCloudBackup(),
    has: { names: ['Home'] },
  },
  {
    what: 'migrates an older plain backup',
    async prepare() {
      const profiles = [provider('Club')];
      const exportedAt = '2024-05-01T12:00:00.000Z';
      const plain = { schemaVersion: 1, exportedAt, profiles, libraryCustomization: {} };
      cloud.drive.add('velmora-provider-sync.json', JSON.stringify(plain));
      const device = await startDevice('Home');
      return { device, member: device };
    },
    act: ({ device }) => device.sync.migrateProviderSyncBackup(),
    has: { names: ['Home', 'Club'] },
  },
])(
  'a device that is killed while it $what goes on and loses nothing',
  async ({ prepare, change, act, meanwhile, has, mayConflict = false }) => {
    const household = await prepare();
    const { device, member } = household;
    // Each remember gives a function that brings the device back to this state. Where both roles
    // are one device, it is remembered once.
    const restore = [await device.remember(), ...(member === device ? [] : [await member.remember()])];
    const files = cloud.drive.files.map(({ name, content }) => ({ name, content })).reverse();

    // Each round starts from the same devices and files and lets the device live one step longer
    // than the last. The loop has no limit of its own: it ends with the first round in which the
    // device does not die.
    for (let step = 0; ; step += 1) {
      for (const each of restore) each();
      cloud.drive.clear();
      for (const { name, content } of files) cloud.drive.add(name, content);
      if (member !== device) {
        await member.start();
        await whenSettled(member);
      }
      await device.start();
      await whenSettled(device);
      await change?.(household);
      device.dieAfter(step);
      // The action of a dead device may not settle, so its death ends the waiting as well.
      await Promise.race([act(household), device.death]);
      // Noted before the device starts again, as the end of the loop depends on how this run went.
      const hasDied = device.isDead;
      await meanwhile?.(household);

      await device.start();
      const went = await goOn(device, member);
      const told = `killed at step ${step}, then ${went.join(', ')}`;
      const expectAll = (each: SyncedDevice) => expect(belongingsOf(each), told).toMatchObject(has);
      expectAll(device);
      if (!mayConflict) expect(went, told).not.toContain('conflict');
      if (member !== device) {
        // Whoever has not come to the end of joining turns it on by hand.
        await device.sync.enableProviderSync();
        await member.start();
        // The member may have fallen behind, for instance after a new key or a deletion, so it too
        // is led on before its things are compared.
        await goOn(member, device);
        expectAll(member);
      }
      // Comes last, so that the undisturbed run has to meet the same expectations.
      if (!hasDied) break;
    }
  },
  300_000,
);

test.each<[string, (device: SyncedDevice) => Promise<unknown>]>([
  ['added', (device) => device.addProvider('Club')],
  ['removed', ({ state }) => state.collections.removeFavorite(FILM.libraryKey)],
])(
  'an upload that was cut off is known by what it has %s, also when others have gone on from it',
  async (_, change) => {
    const { device, member } = await syncedPair();
    await member.state.collections.addFavorite({ ...FILM, addedAt: 1 });
    await member.sync.syncProviderClouds();
    await device.sync.syncProviderClouds();
    await change(device);
    // The cloud has it by then, and the device does not know.
    device.dieAfter(2);
    await Promise.race([device.sync.syncProviderClouds(), device.death]);
    await member.sync.syncProviderClouds();
    // Two more uploads on top, so the newest backup is no longer the one that the device wrote.
    for (const name of ['Den', 'Cabin']) await upload(member, name);

    await device.start();
    expect(await goOn(device, member)).not.toContain('conflict');
    const holdings = ({ providerNames, state }: SyncedDevice) => [
      providerNames,
      state.collections.favoritesRef.current.map(({ libraryKey }) => libraryKey),
    ];
    // Equal holdings show that the change was neither taken back nor made twice.
    expect(holdings(device)).toEqual(holdings(member));
  },
);

test('an upload that never arrived goes out after what others have sent meanwhile', async () => {
  const { device, member } = await syncedPair();
  await device.addProvider('Club');
  // One step earlier than in the test above, so the cloud does not have Club yet.
  device.dieAfter(1);
  await Promise.race([device.sync.syncProviderClouds(), device.death]);
  for (const name of ['Den', 'Cabin']) await upload(member, name);
  await device.start();
  await whenSettled(device);
  await device.sync.syncProviderClouds();
  // Club stands last: what the others have sent is taken in first, and the addition made here
  // follows it.
  expect(device.providerNames).toEqual(['Home', 'Den', 'Cabin', 'Club']);
});

test('what is changed here after an upload was cut off is not given up for what follows the upload', async () => {
  const { device, member } = await syncedPair();
  await device.addProvider('Club');
  // The cloud has it by then, and the device does not know.
  device.dieAfter(2);
  await Promise.race([device.sync.syncProviderClouds(), device.death]);
  await member.sync.syncProviderClouds();
  expect(member.providerNames).toEqual(['Home', 'Club']);
  await upload(member, 'Den');

  // Offline, the device cannot find out at its start that its upload has arrived. Cabin is added
  // while that is still open, and must not be lost when the cloud turns out to have Club and Den.
  device.isOffline = true;
  await device.start();
  await whenSettled(device);
  await device.addProvider('Cabin');
  device.isOffline = false;
  await whenSettled(device);
  await device.sync.syncProviderClouds();
  expect(device.providerNames).toEqual(['Home', 'Club', 'Den', 'Cabin']);
});
