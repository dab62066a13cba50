import { expect, onTestFinished, test, vi } from 'vitest';
import { openHousehold } from '../../../tests/cloud/openHousehold';
import { pair, provider, type SyncedDevice, whenSettled } from '../../../tests/cloud/SyncedDevice';
import { clock } from '../../native/clock';

const BACKUP = 'velmora-provider-sync-v4.json';

const { cloud, startDevice, startMembers } = await openHousehold();

const settled = (device: SyncedDevice, kind: string) =>
  vi.waitFor(() => expect(device.status.kind).toBe(kind));

test('the first device makes the backup, the second joins with its code', async () => {
  const first = await startDevice('Home', 'Club');
  expect(await first.sync.enableProviderSync()).toEqual({ status: 'uploaded', revision: 1 });
  expect(first.status).toMatchObject({ kind: 'ready', revision: 1 });

  const second = await startDevice();
  expect(second.status).toMatchObject({ kind: 'needsPairing', reason: 'missingPairing' });
  expect(await pair(second, first)).toEqual({ status: 'pairingSuccessful', revision: 1 });
  expect(second.providerNames).toEqual(['Home', 'Club']);
  expect(second.status).toMatchObject({ kind: 'ready', revision: 1 });
  // The plain store holds nothing that a login could be read from.
  expect(JSON.stringify(await second.keyValues.getMany(await second.keyValues.getAllKeys()))).not.toContain(
    'password of',
  );
});

test('all that travels is the same content on both, however each of them stores it', async () => {
  const first = await startDevice();
  await first.keyValues.setMany({
    'vl.v4.settings.provider-user-agent': 'My TV/1',
    'vl.v4.settings.additional-epg-urls':
      '["http://anna:pw@guide.example/a.xml","http://192.168.1.300/b.xml"]',
  });
  await first.start();
  await settled(first, 'empty');
  const url = 'http://127.0.0.1:9/c';
  await first.state.profiles.addProfile({
    ...{ id: 'portal', name: 'Portal ', type: 'stalker', url },
    macAddress: '00:1A:79:00:00:01',
  });
  await first.state.profiles.addProfile({ id: 'list', name: 'List', type: 'm3u', url, epgUrl: '' });
  const { collections, customization } = first.state;
  const film = { libraryKey: 'list:movie:a%3Ab', type: 'vod', name: 'Film', isAdult: false } as const;
  await collections.addFavorite({ ...film, addedAt: 6 });
  await collections.addRecentlyWatched({
    ...film,
    lastWatchedAt: 7,
    directSource: url,
    duration: Number.NaN,
  });
  await customization.hideLibraryTarget({ type: 'item', section: 'live', itemId: 'list:live:9' });
  expect(await first.sync.enableProviderSync()).toEqual({ status: 'uploaded', revision: 1 });

  const second = await startDevice();
  await pair(second, first);
  expect(second.state.profiles.getProfiles()).toMatchObject([
    { name: 'Portal', url, credentialsRequired: true },
    { name: 'List' },
  ]);
  expect(second.state.collections.favoritesRef.current).toMatchObject([{ name: 'Film', providerId: 'list' }]);
  expect(second.state.collections.recentlyWatchedRef.current).toMatchObject([{ directSource: url }]);
  for (const device of [first, second]) {
    await device.start();
    await settled(device, 'ready');
    expect(await device.sync.syncProviderClouds()).toEqual({ status: 'upToDate', revision: 1 });
  }
});

test.each([
  ['', provider('Home').url],
  [', also with another kind of connection', 'https://127.0.0.1:8443'],
])('a television that was set up by hand keeps its favourites and films when it joins%s', async (_, url) => {
  const first = await startDevice('Home');
  await first.sync.enableProviderSync();
  const second = await startDevice();
  await second.state.profiles.addProfile({ ...provider('Home'), id: 'typed anew', name: 'Our TV', url });
  await second.addProvider('Cabin');
  const film = (id: string) => ({ id: `${id}:movie:1`, type: 'vod', name: 'Film' }) as const;
  const { collections } = second.state;
  await collections.addFavorite({ ...film('typed anew'), addedAt: 1 });
  await collections.addRecentlyWatched({ ...film('typed anew'), lastWatchedAt: 2, position: 3 });
  await collections.addFavorite({ ...film('cabin'), addedAt: 4 });
  expect(await pair(second, first)).toMatchObject({ status: 'pairingSuccessful' });
  await second.sync.syncProviderClouds();
  await first.sync.syncProviderClouds();
  for (const { providerNames, state, sync } of [first, second]) {
    expect(await sync.syncProviderClouds()).toMatchObject({ status: 'upToDate' });
    expect(providerNames).toEqual(['Home']);
    expect(state.profiles.getProfiles()).toMatchObject([{ url: provider('Home').url }]);
    expect(state.collections.favoritesRef.current).toMatchObject([
      { libraryKey: 'home:movie:1', addedAt: 1 },
    ]);
    expect(state.collections.recentlyWatchedRef.current).toMatchObject([{ providerId: 'home', position: 3 }]);
  }
});

test('a pairing that is cancelled between the approval and the download changes nothing', async () => {
  const first = await startDevice('Home');
  await first.sync.enableProviderSync();
  const second = await startDevice('Cabin');
  const { published } = second.state.sync;
  const shown = await second.sync.beginProviderSyncPairing();
  if (shown.status !== 'pairingCode') throw new Error(shown.status);
  await first.sync.approveProviderSyncPairing(shown.code);
  let cancelling: Promise<void> | undefined;
  published.subscribe(() => {
    if (published.get().providerSyncState?.operationInProgress !== 'pair') return;
    cancelling ??= second.sync.cancelProviderSyncPairing(shown.sessionId);
  });
  expect(await second.sync.completeProviderSyncPairing(shown.sessionId)).toEqual({
    status: 'blocked',
    reason: 'staleOperation',
  });
  await cancelling;
  expect(second.providerNames).toEqual(['Cabin']);
  expect(second.status.kind).toBe('needsPairing');
});

test('a change goes up when it is asked for, and reaches the other device at its next start', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  expect(await first.sync.syncProviderClouds()).toEqual({ status: 'uploaded', revision: 2 });
  await second.start();
  await vi.waitFor(() => expect(second.providerNames).toEqual(['Home', 'Club']));
  await settled(second, 'ready');

  // Nothing is left to do: the pass looks at the cloud once, and so does the status afterwards.
  cloud.requests.length = 0;
  expect(await second.sync.syncProviderClouds()).toEqual({ status: 'upToDate', revision: 2 });
  expect(cloud.requests.filter((request) => request.endsWith('alt=media'))).toHaveLength(2);
  expect(cloud.requests.filter((request) => !request.startsWith('GET'))).toEqual([]);
});

async function startMembersWithFavorite() {
  const [first, second] = await startMembers();
  const film = { libraryKey: 'home:movie:1', type: 'vod', name: 'Film', addedAt: 1 } as const;
  await first.state.collections.addFavorite(film);
  for (const { sync } of [first, second]) await sync.syncProviderClouds();
  return [first, second] as const;
}

test('a provider that is deleted and typed anew keeps all that was made of it, though the hour is over meanwhile', async () => {
  const ticks: (() => void)[] = [];
  vi.spyOn(clock, 'setRepeating').mockImplementation((run) => {
    ticks.push(run);
    return () => {};
  });
  onTestFinished(() => void vi.restoreAllMocks());
  const [first, second] = await startMembersWithFavorite();
  const lookIfDue = async () => {
    for (const tick of ticks) tick();
    // First the look, then what comes of it.
    for (const _ of [1, 2]) await whenSettled(first);
  };

  first.clockError = 3_600_000;
  await first.state.profiles.removeProfile('home');
  await lookIfDue();
  // Whoever has a new login changes the addresses of guides, too.
  first.state.sync.followSettings();
  for (const _ of [1, 2]) await whenSettled(first);
  await second.sync.syncProviderClouds();
  await first.state.profiles.addProfile({ ...provider('Home'), id: 'anew', password: 'new' });
  first.clockError += 3_600_000;
  await lookIfDue();
  for (const { sync, state } of [second, first]) {
    await sync.syncProviderClouds();
    expect(state.collections.favoritesRef.current).toMatchObject([{ name: 'Film' }]);
  }
});

test('the same goes for one that is deleted after an upload was cut off', async () => {
  const [first, second] = await startMembersWithFavorite();

  cloud.misbehave({ match: '/upload', times: 2, status: 503 });
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  expect(first.status.kind).toBe('pendingCommit');
  await first.state.profiles.removeProfile('home');
  // As it does by itself after some seconds.
  await first.sync.checkProviderSyncCloud();
  await second.sync.syncProviderClouds();
  await first.state.profiles.addProfile({ ...provider('Home'), id: 'anew', password: 'new' });
  for (const { sync } of [second, first, second]) await sync.syncProviderClouds();
  for (const { state, providerNames } of [first, second]) {
    expect(state.collections.favoritesRef.current).toMatchObject([{ name: 'Film' }]);
    expect(providerNames.toSorted()).toEqual(['Club', 'Home']);
  }
});

test('the same goes for one that is deleted while the device syncs by itself', async () => {
  const [first, second] = await startMembersWithFavorite();

  cloud.misbehave({ match: '/drive/v3/files', times: 100, delayMs: 200 });
  first.state.sync.followSettings();
  await vi.waitFor(() => expect(first.state.sync.published.get().isProviderSyncing).toBe(true));
  await first.state.profiles.removeProfile('home');
  await whenSettled(first);
  cloud.behave();
  await second.sync.syncProviderClouds();
  await first.state.profiles.addProfile({ ...provider('Home'), id: 'anew', password: 'new' });
  for (const { sync, state } of [first, second]) {
    await sync.syncProviderClouds();
    expect(state.collections.favoritesRef.current).toMatchObject([{ name: 'Film' }]);
  }
});

test('the same goes for one that is deleted before the app is closed and started again', async () => {
  const [first, second] = await startMembersWithFavorite();

  await first.state.profiles.removeProfile('home');
  await first.start();
  // First the look, then what comes of it.
  for (const _ of [1, 2]) await whenSettled(first);
  await second.sync.syncProviderClouds();
  await first.state.profiles.addProfile({ ...provider('Home'), id: 'anew', password: 'new' });
  for (const { sync, state } of [first, second]) {
    await sync.syncProviderClouds();
    expect(state.collections.favoritesRef.current).toMatchObject([{ name: 'Film' }]);
  }
});

test('a television that is up before its network takes the change over as soon as it can', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  second.isOffline = true;
  await second.start();
  await settled(second, 'temporaryError');
  second.isOffline = false;
  await vi.waitFor(() => expect(second.providerNames).toEqual(['Home', 'Club']));
});

test('a television whose sign-in had expired takes the change over at the next occasion, not at the one after', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  cloud.misbehave({ match: '/drive/', status: 401 });
  await second.start();
  await settled(second, 'accountUnavailable');
  cloud.behave();
  second.state.sync.followSettings();
  await vi.waitFor(() => expect(second.providerNames).toEqual(['Home', 'Club']));
});

test('an upload that finds no room in the cloud says so, and goes on when there is some', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  cloud.drive.isFull = true;
  expect(await first.sync.syncProviderClouds()).toEqual({ status: 'blocked', reason: 'quotaBlocked' });
  expect(first.providerNames).toEqual(['Home', 'Club']);
  cloud.drive.isFull = false;
  await first.sync.checkProviderSyncCloud();
  await second.sync.syncProviderClouds();
  expect(second.providerNames).toEqual(['Home', 'Club']);
});

test.each([
  ['useProviderSyncCloud', '0'],
  ['replaceProviderSyncCloud', '1'],
] as const)(
  'two new logins of one provider, and the person decides by %s: that alone',
  async (decide, login) => {
    const devices = await startMembers();
    for (const [index, { state }] of devices.entries()) {
      const { profiles, collections } = state;
      await profiles.editProfile({ ...profiles.list.find('home')!, password: `${index}` });
      const film = { id: `home:movie:${index}`, type: 'vod', name: `Film ${index}` } as const;
      await collections.addFavorite({ ...film, addedAt: index + 1 });
      await profiles.addProfile(provider(`Club ${index}`));
    }
    const [first, second] = devices;
    expect(await first.sync.syncProviderClouds()).toMatchObject({ status: 'uploaded' });
    expect(await second.sync.syncProviderClouds()).toEqual({ status: 'blocked', reason: 'conflict' });
    const stateOf = ({ state }: SyncedDevice) => state.sync.published.get().providerSyncState;
    expect(stateOf(second)).toMatchObject({ status: { kind: 'conflict' }, automaticSyncEnabled: true });
    await second.sync[decide]();
    for (const device of [second, first, second]) await device.sync.syncProviderClouds();
    for (const { state, providerNames, status } of devices) {
      expect(status.kind).toBe('ready');
      expect(state.profiles.list.find('home')?.password).toBe(login);
      expect(providerNames).toEqual(['Home', 'Club 0', 'Club 1']);
      expect(state.collections.favoritesRef.current.map(({ name }) => name)).toEqual(['Film 1', 'Film 0']);
    }
  },
);

test.each([
  ['', 'http://127.0.0.1:9/c'],
  [', also where it was typed in with another kind of connection', 'https://127.0.0.1:8443/c'],
])(
  'a portal goes on knowing both devices on which it was typed in when both entries become one%s',
  async (_, address) => {
    const devices = await startMembers();
    const addresses = ['http://127.0.0.1:9/c', address];
    for (const [index, { state }] of devices.entries()) {
      const macAddress = `00:1A:79:00:00:0${index}`;
      await state.profiles.addProfile({
        id: `portal-${index}`,
        name: 'Portal',
        type: 'stalker',
        url: addresses[index],
        macAddress,
      });
    }
    for (const device of [...devices, ...devices]) {
      expect(await device.sync.syncProviderClouds()).not.toMatchObject({ status: 'blocked' });
    }
    for (const [index, device] of devices.entries()) {
      await device.start();
      await settled(device, 'ready');
      expect(device.state.profiles.getProfiles()).toMatchObject([
        { id: 'home' },
        {
          id: 'portal-0',
          url: addresses[0],
          macAddress: `00:1A:79:00:00:0${index}`,
          credentialsRequired: false,
        },
      ]);
    }
  },
);

test.each([
  ['', 0],
  [', also when somebody who knew no later one has gone on from there', 3],
])('a cloud that is back at an earlier state takes nothing from anybody%s', async (_, changes) => {
  const devices = await startMembers(3);
  const [first, second, absent] = devices;
  await absent.sync.syncProviderClouds();
  absent.kill();
  const earlier = cloud.drive.read(BACKUP);
  const film = { libraryKey: 'home:movie:1', type: 'vod', name: 'Film' } as const;
  const target = { type: 'item', section: 'live', itemId: 'home:live:1' } as const;
  await first.state.collections.addFavorite({ ...film, addedAt: 1 });
  await first.state.customization.protectLibraryTarget(target);
  const { profiles } = first.state;
  await profiles.editProfile({ ...profiles.list.find('home')!, password: 'the new one' });
  await first.sync.syncProviderClouds();
  await second.sync.syncProviderClouds();

  cloud.drive.change(BACKUP, earlier);
  await absent.start();
  // Its first pass would answer for the one that is asked for below.
  await whenSettled(absent);
  for (let change = 0; change < changes; change += 1) {
    await absent.addProvider(`Club ${change}`);
    expect(await absent.sync.syncProviderClouds()).toMatchObject({ status: 'uploaded' });
  }
  for (const device of [second, first, absent, second]) {
    expect(await device.sync.syncProviderClouds()).not.toMatchObject({ status: 'blocked' });
  }
  for (const { state, providerNames } of devices) {
    expect(providerNames).toHaveLength(1 + changes);
    expect(state.profiles.list.find('home')?.password).toBe('the new one');
    expect(state.collections.favoritesRef.current).toMatchObject([film]);
    const { profiles: customized } = state.customization.libraryCustomizationRef.current;
    expect(customized.home?.live.adultProtectedItemIds).toEqual(['1']);
  }
});

test.each([
  ['', 'Home', '213'],
  [', also when they have changed again meanwhile', 'Our TV', '321'],
])(
  'an order and a name that were replaced do not come back with whoever goes on from such a cloud%s',
  async (_, name, order) => {
    const [first, second] = await startMembers();
    const { profiles, customization } = first.state;
    const rename = (next: string) => profiles.editProfile({ ...profiles.list.find('home')!, name: next });
    const arrange = (ids: string) =>
      customization.editSection('home', 'live', (section) => ({
        ...section,
        categoryOrder: Array.from(ids, (id) => `live:category:${id}` as const),
      }));
    const earlier = cloud.drive.read(BACKUP);
    await arrange('123');
    await rename('Old');
    await first.sync.syncProviderClouds();
    await second.sync.syncProviderClouds();
    await arrange('213');
    await rename('Home');
    await first.sync.syncProviderClouds();

    cloud.drive.change(BACKUP, earlier);
    await second.addProvider('Club');
    expect(await second.sync.syncProviderClouds()).toMatchObject({ status: 'uploaded' });
    await arrange(order);
    await rename(name);
    for (const device of [first, second]) await device.sync.syncProviderClouds();
    for (const { state, providerNames } of [first, second]) {
      expect(providerNames).toEqual([name, 'Club']);
      const { home } = state.customization.libraryCustomizationRef.current.profiles;
      expect(home?.live.categoryOrder).toEqual(Array.from(order, (id) => `live:category:${id}`));
    }
  },
);

test('what is new here stays when the person takes over a change that does not touch it', async () => {
  const [first, second] = await startMembers();
  await second.sync.disableProviderSync();
  const film = { libraryKey: 'home:movie:1', type: 'vod', name: 'Film' } as const;
  await second.state.collections.addFavorite({ ...film, addedAt: 1 });
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  await second.sync.checkProviderSyncCloud();
  expect(second.status.kind).toBe('remoteChanged');
  // Sync is off here: nothing goes to the cloud.
  expect(await second.sync.useProviderSyncCloud()).toEqual({ status: 'downloaded', revision: 2 });
  expect(second.providerNames).toEqual(['Home', 'Club']);
  expect(second.state.collections.favoritesRef.current).toMatchObject([film]);
  expect(await second.sync.enableProviderSync()).toEqual({ status: 'uploaded', revision: 3 });
});

test('a new key shuts the other device out until it pairs again', async () => {
  const [first, second] = await startMembers();
  expect(await first.sync.rotateProviderSyncKey()).toEqual({ status: 'rotated', revision: 2 });
  await second.sync.checkProviderSyncCloud();
  expect(second.status).toMatchObject({ kind: 'needsPairing', reason: 'missingPairing' });
  expect(await pair(second, first)).toEqual({ status: 'pairingSuccessful', revision: 2 });
});

test('a code whose backup gets another change gives way to a new one, unless the key is another one, too', async () => {
  const [first, second] = await startMembers();
  await first.sync.rotateProviderSyncKey();
  const [shown] = await Promise.all([second.sync.beginProviderSyncPairing(), first.addProvider('Club')]);
  await first.sync.syncProviderClouds();

  // The first new code is lost on the way to the cloud.
  cloud.misbehave({ match: '/upload/', times: 1, status: 503 });
  const sessionId = shown.status === 'pairingCode' ? shown.sessionId : '';
  const poll = (id: string) => second.sync.completeProviderSyncPairing(id);
  expect(await poll(sessionId)).toEqual({ status: 'blocked', reason: 'network' });
  const next = await poll(sessionId);
  if (next.status !== 'pairingCode') throw new Error(JSON.stringify(next));
  expect(await first.sync.approveProviderSyncPairing(next.code)).toMatchObject({ status: 'pairingApproved' });
  expect(await poll(next.sessionId)).toEqual({ status: 'pairingSuccessful', revision: 3 });

  await first.sync.rotateProviderSyncKey();
  const last = await second.sync.beginProviderSyncPairing();
  await first.sync.rotateProviderSyncKey();
  expect(await poll(last.status === 'pairingCode' ? last.sessionId : '')).toEqual({
    status: 'blocked',
    reason: 'differentBackup',
  });
});

test('a backup that changes while the key is taken over leads to a new code, too', async () => {
  const first = await startDevice('Home');
  await first.sync.enableProviderSync();
  const before = cloud.drive.read(BACKUP);
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  const after = cloud.drive.read(BACKUP);

  const second = await startDevice();
  cloud.drive.change(BACKUP, before);
  const { published } = second.state.sync;
  const shown = await second.sync.beginProviderSyncPairing();
  if (shown.status !== 'pairingCode') throw new Error(shown.status);
  await first.sync.approveProviderSyncPairing(shown.code);
  const off = published.subscribe(() => {
    if (published.get().providerSyncState?.operationInProgress !== 'pair') return;
    off();
    cloud.drive.change(BACKUP, after);
  });
  const next = await second.sync.completeProviderSyncPairing(shown.sessionId);
  if (next.status !== 'pairingCode') throw new Error(JSON.stringify(next));
  await first.sync.approveProviderSyncPairing(next.code);
  expect(await second.sync.completeProviderSyncPairing(next.sessionId)).toMatchObject({ revision: 2 });
  expect(second.providerNames).toEqual(['Home', 'Club']);
});

test('a key is not renewed over a change that was never taken over', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  expect(await second.sync.rotateProviderSyncKey()).toEqual({ status: 'blocked', reason: 'conflict' });
  expect(second.secrets.get('vl.v4.cloud.provider-sync-vault')).not.toContain('pending');
});

test('a deleted backup leaves both devices their providers, and either can start a new one', async () => {
  const [first, second] = await startMembers();
  expect(await first.sync.deleteProviderSyncCloudBackup()).toEqual({ status: 'deleted', revision: 2 });
  expect(first.status).toMatchObject({ kind: 'deleted', deletionKind: 'authenticatedDeletion' });
  await second.start();
  await settled(second, 'deleted');
  expect(second.providerNames).toEqual(['Home']);
  expect(await second.sync.createNewProviderSyncBackup()).toEqual({ status: 'created', revision: 1 });
  expect(second.status).toMatchObject({ kind: 'ready', revision: 1 });
});

test('whoever has deleted the backup goes on knowing it, also when a list here was damaged', async () => {
  const device = await startDevice('Home');
  await device.sync.enableProviderSync();
  await device.sync.deleteProviderSyncCloudBackup();
  device.kill();
  await device.keyValues.setItem('vl.v5.collections.favorites', '[{');
  await device.start();
  await settled(device, 'deleted');
  expect(await device.sync.createNewProviderSyncBackup()).toEqual({ status: 'created', revision: 1 });
});

test('a backup whose key is gone from every device can be removed and begun anew', async () => {
  const only = await startDevice('Home');
  await only.sync.enableProviderSync();
  await only.state.clearing.clearProviderData();
  await only.addProvider('Home');
  await only.sync.checkProviderSyncCloud();
  expect(only.status.kind).toBe('needsPairing');
  expect(await only.sync.deleteProviderSyncCloudBackup()).toMatchObject({ status: 'deleted' });
  expect(only.status.kind).toBe('empty');
  expect(await only.sync.createNewProviderSyncBackup()).toEqual({ status: 'created', revision: 1 });
});

const VAULT = 'vl.v4.cloud.provider-sync-vault';
const otherKey = { key: 'ab'.repeat(32) };

test.each<[string, kind: string, keyring: (vault: object) => object, isDeleted?: boolean]>([
  ['a backup that another key opens', 'needsPairing', (vault) => ({ ...vault, ...otherKey })],
  [
    'one that the waiting key does not open',
    'unreadable',
    (vault) => ({ pending: { ...vault, ...otherKey } }),
  ],
  ['a deletion that nobody here can verify', 'deleted', () => ({}), true],
])('%s does not stand in the way of a new one', async (_, kind, keyring, isDeleted = false) => {
  const [first, second] = await startMembers();
  if (isDeleted) await first.sync.deleteProviderSyncCloudBackup();
  second.secrets.set(VAULT, JSON.stringify(keyring(JSON.parse(second.secrets.get(VAULT) ?? ''))));
  await second.start();
  await settled(second, kind);
  expect(await second.sync.deleteProviderSyncCloudBackup()).toMatchObject({ status: 'deleted' });
  expect(await second.sync.createNewProviderSyncBackup()).toEqual({ status: 'created', revision: 1 });
  expect([first.providerNames, second.providerNames]).toEqual([['Home'], ['Home']]);
});

test.each([
  ['a damaged backup goes', BACKUP, '{', { status: 'deleted', revision: 1 }],
  [
    'what a later version has written stays',
    'velmora-provider-sync.json',
    '{"schemaVersion":3}',
    { status: 'blocked', reason: 'unsupportedFormat' },
  ],
  [
    'what a later version has encrypted stays',
    BACKUP,
    '{"schemaVersion":6}',
    { status: 'blocked', reason: 'unsupportedFormat' },
  ],
])('%s when it is to be deleted', async (_, name, content, result) => {
  cloud.drive.add(name, content);
  const device = await startDevice('Home');
  await device.sync.checkProviderSyncCloud();
  expect(device.status.kind).toBe('unreadable');
  expect(await device.sync.deleteProviderSyncCloudBackup()).toEqual(result);
  expect(cloud.drive.files).toHaveLength(result.status === 'deleted' ? 0 : 1);
  expect(device.providerNames).toEqual(['Home']);
});

const GUIDES = 'vl.v4.settings.additional-epg-urls';

test.each([
  'vl.v4.providers',
  'vl.v5.collections.favorites',
  'vl.v5.collections.recent',
  'vl.v4.library.customization',
  GUIDES,
])('what cannot be read here any more comes back from the cloud instead of leaving it: %s', async (key) => {
  const [, second] = await startMembers();
  const film = { libraryKey: 'home:movie:1', type: 'vod', name: 'Film' } as const;
  await second.state.collections.addFavorite({ ...film, addedAt: 1 });
  await second.state.collections.addRecentlyWatched({ ...film, lastWatchedAt: 1 });
  await second.state.customization.hideLibraryTarget({
    type: 'item',
    section: 'live',
    itemId: 'home:live:9',
  });
  await second.keyValues.setItem(GUIDES, '["http://guide.example/a.xml"]');
  await second.start();
  await settled(second, 'ready');
  await second.sync.syncProviderClouds();
  const holdings = async () => ({
    providers: second.providerNames,
    favorites: second.state.collections.favoritesRef.current,
    recentlyWatched: second.state.collections.recentlyWatchedRef.current,
    customization: second.state.customization.libraryCustomizationRef.current,
    guides: await second.keyValues.getItem(GUIDES),
  });
  const before = await holdings();
  const files = cloud.drive.files.map(({ content }) => content);
  const { revision, mutationId, ...envelope } = JSON.parse(files[0] ?? '');

  second.kill();
  await second.keyValues.setItem(key, '[{');
  // An upload was cut off, too: it would go on with what is left here.
  const upload = { operation: 'upload', phase: 'prepared', vaultId: envelope.vaultId, mutationId: 'next' };
  const parent = { parentRevision: revision, parentMutationId: mutationId };
  const record = { ...upload, ...parent, revision: revision + 1, startedAt: envelope.createdAt };
  await second.keyValues.setItem('vl.v6.cloud.provider-sync-pending-operation', JSON.stringify(record));
  await second.start();
  await vi.waitFor(async () => expect(await holdings()).toEqual(before));
  await settled(second, 'ready');
  expect(cloud.drive.files.map(({ content }) => content)).toEqual(files);
});

test('a provider that is added while a download waits for its turn stays', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  await second.sync.checkProviderSyncCloud();
  const { profiles } = second.state;
  let adding: Promise<void> | undefined;
  vi.spyOn(profiles, 'getProfiles').mockImplementationOnce(() => {
    const seen = profiles.list.get();
    adding = second.addProvider('Cabin');
    return seen;
  });
  expect(await second.sync.syncProviderClouds()).toEqual({ status: 'blocked', reason: 'localCommit' });
  await adding;
  expect(second.providerNames).toEqual(['Home', 'Cabin']);
  await second.sync.syncProviderClouds();
  expect(second.providerNames).toEqual(['Home', 'Club', 'Cabin']);
});

test('what is asked for while sync is busy gets the result of what runs, and waits for a look at the cloud', async () => {
  const [first] = await startMembers();
  const look = first.sync.checkProviderSyncCloud();
  const rotated = { status: 'rotated', revision: 2 };
  expect(
    await Promise.all([first.sync.rotateProviderSyncKey(), first.sync.createNewProviderSyncBackup()]),
  ).toEqual([rotated, rotated]);
  expect(await look).toMatchObject({ status: 'authenticatedReadable', revision: 1 });
});

test.each([
  ['has just been asked for', false, 'unavailable'],
  ['is reading the cloud', true, 'staleOperation'],
])('a deletion is not taken for the pass that %s', async (_, waits, reason) => {
  const [first] = await startMembers();
  await first.addProvider('Club');
  cloud.requests.length = 0;
  const pass = first.sync.syncProviderClouds();
  if (waits) await vi.waitFor(() => expect(cloud.requests).not.toEqual([]), { interval: 1 });
  expect(await first.sync.deleteProviderSyncCloudBackup()).toEqual({ status: 'deleted', revision: 2 });
  expect(await pass).toEqual({ status: 'blocked', reason });
});

test('whoever asks gets a result, even from a device that cannot store anything', async () => {
  const [first] = await startMembers();
  await first.keyValues.removeItem('vl.v4.cloud.provider-sync-device');
  vi.spyOn(first.keyValues, 'setItem').mockRejectedValue(new Error('full'));
  const unavailable = { status: 'blocked', reason: 'unavailable' };
  expect(await first.sync.completeProviderSyncPairing('session')).toEqual(unavailable);
  expect(await first.sync.rotateProviderSyncKey()).toEqual(unavailable);
  expect(await first.sync.checkProviderSyncCloud()).toEqual({ status: 'blocked', reason: 'network' });
});

test('support is told how sync stands, and nothing by which anybody could be found or read', async () => {
  const [first] = await startMembers();
  const told = {
    attentionReason: null,
    changeTagPresent: false,
    stagedVaultPresent: false,
    legacyCandidatesPresent: false,
  };
  expect(await first.sync.getProviderSyncSupportDiagnostics()).toEqual({
    ...told,
    stateKind: 'ready',
    automaticSyncEnabled: true,
    remoteRecordState: 'active',
    remoteRevision: 1,
    anchorPresent: true,
    anchorRevision: 1,
    activeVaultPresent: true,
    pendingOperation: null,
    pendingMutationIdHash: null,
    lastActionKind: 'pair',
  });
  await first.sync.deleteProviderSyncCloudBackup();
  expect(await first.sync.getProviderSyncSupportDiagnostics()).toEqual({
    ...told,
    stateKind: 'deleted',
    automaticSyncEnabled: false,
    remoteRecordState: 'authenticatedDeletion',
    remoteRevision: 2,
    anchorPresent: false,
    anchorRevision: null,
    activeVaultPresent: false,
    pendingOperation: 'delete',
    pendingMutationIdHash: expect.stringMatching(/^[0-9a-f]{16}$/),
    lastActionKind: 'delete',
  });
});

test('an action that is blocked turns sync on for nobody', async () => {
  cloud.drive.add(
    'velmora-provider-sync.json',
    JSON.stringify({
      schemaVersion: 1,
      exportedAt: '2024-05-01T12:00:00.000Z',
      profiles: [],
      libraryCustomization: {},
    }),
  );
  const device = await startDevice('Home');
  expect(await device.sync.beginProviderSyncPairing()).toEqual({
    status: 'blocked',
    reason: 'migrationAvailable',
  });
  expect(device.state.sync.published.get().providerSyncState).toMatchObject({ automaticSyncEnabled: false });
});

test('an upload that the network cut off goes on by itself', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  cloud.misbehave({ match: '/upload/', method: 'PATCH', times: 1, status: 503 });
  expect(await first.sync.syncProviderClouds()).toEqual({ status: 'blocked', reason: 'network' });
  // The look at the cloud that follows every action has written it.
  expect(first.status).toMatchObject({ kind: 'ready', revision: 2 });
  await second.start();
  await vi.waitFor(() => expect(second.providerNames).toEqual(['Home', 'Club']));
});

test.each([
  ['is started again', (device: SyncedDevice) => device.start()],
  ['stays on', async ({ state }: SyncedDevice) => state.sync.followSettings()],
])('a television whose upload came too late is in step at the next look: it %s', async (_, look) => {
  const [first, second] = await startMembers();
  cloud.misbehave({ match: '/upload/', status: 503 });
  await second.addProvider('Cabin');
  await second.sync.syncProviderClouds();
  expect(second.status.kind).toBe('pendingCommit');
  cloud.behave();
  await first.addProvider('Club');
  await first.sync.syncProviderClouds();
  await look(second);
  await vi.waitFor(() => expect(second.providerNames).toEqual(['Home', 'Club', 'Cabin']));
  await settled(second, 'ready');
});

test('a new key that the network cut off goes on by itself, and says what it means for the others', async () => {
  const [first, second] = await startMembers();
  cloud.misbehave({ match: '/upload/', times: 1, status: 503 });
  expect(await first.sync.rotateProviderSyncKey()).toEqual({ status: 'blocked', reason: 'network' });
  expect(first.status).toMatchObject({ kind: 'ready', revision: 2 });
  const { lastAction } = first.state.sync.published.get().providerSyncState!;
  expect(lastAction).toEqual({ kind: 'rotate', result: { status: 'rotated', revision: 2 } });
  await whenSettled(second);
  expect(second.status.kind).toBe('needsPairing');
});

const CREATIONS: [string, (device: SyncedDevice) => Promise<unknown>][] = [
  ['turned sync on', ({ sync }) => sync.enableProviderSync()],
  ['asked for a new backup', ({ sync }) => sync.createNewProviderSyncBackup()],
];

test.each(CREATIONS)(
  'somebody has %s, and the answer is lost: there is one backup, and nobody has to press again',
  async (_, create) => {
    const device = await startDevice('Home');
    cloud.misbehave({ match: '/upload/', times: 1, breakAfter: 5 });
    expect(await create(device)).toEqual({ status: 'blocked', reason: 'network' });
    expect(device.status).toMatchObject({ kind: 'ready', revision: 1 });

    const member = await startDevice();
    expect(await pair(member, device)).toMatchObject({ status: 'pairingSuccessful' });
    expect(cloud.drive.files).toHaveLength(1);
  },
);

test.each(CREATIONS)(
  'somebody has %s without a way to the cloud: it is made as soon as there is one, also after a new start',
  async (_, create) => {
    const device = await startDevice('Home');
    cloud.misbehave({ match: '/upload/', status: 503 });
    expect(await create(device)).toEqual({ status: 'blocked', reason: 'network' });
    expect(device.status).toMatchObject({ kind: 'pendingCommit' });
    await device.start();
    await vi.waitFor(() => expect(device.status).toMatchObject({ kind: 'pendingCommit' }));
    cloud.behave();
    // The next of the tries that follow each other ever more slowly.
    await vi.waitFor(() => expect(device.status).toMatchObject({ kind: 'ready' }), { timeout: 30_000 });
    expect(cloud.drive.files).toHaveLength(1);
  },
);

test('a backup of an earlier version that only its searches did not find is finished by itself', async () => {
  const device = await startDevice('Home');
  const until = async () => cloud.misbehave({ match: '/drive/v3/files?', status: 503 });
  cloud.misbehave({ match: '/upload/', times: 1, until, breakAfter: 5 });
  await device.sync.enableProviderSync();
  expect(device.status.kind).toBe('pendingCommit');
  // That version did not know the id.
  await device.keyValues.removeItem('vl.v1.cloud.provider-sync-own-file');
  cloud.behave();
  await device.start();
  await vi.waitFor(() => expect(device.status).toMatchObject({ kind: 'ready', revision: 1 }));
});

test('two televisions that make the first backup at the same moment end with one', async () => {
  const devices = [await startDevice('Home'), await startDevice('Cabin')] as const;
  await Promise.all(devices.map(({ sync }) => sync.enableProviderSync()));
  for (const device of devices) await whenSettled(device);
  const member = devices.find(({ status }) => status.kind === 'ready')!;
  const late = devices.find((each) => each !== member)!;
  if (late.status.kind === 'needsPairing') await pair(late, member);
  await member.addProvider('Club');
  for (const device of [member, late]) await device.sync.syncProviderClouds();
  expect(late.providerNames).toContain('Club');
  expect(late.providerNames).toEqual(member.providerNames);
  expect(cloud.drive.files).toHaveLength(1);
});

test.each<[string, (device: SyncedDevice) => Promise<unknown>]>([
  ['a look at the cloud', ({ sync }) => sync.checkProviderSyncCloud()],
  ['a pass, and the look after it', ({ sync }) => sync.syncProviderClouds()],
  ['a pairing', ({ sync }) => sync.approveProviderSyncPairing('12345678')],
])('clearing all data does not wait for %s in a network that swallows requests', async (_, act) => {
  const [first] = await startMembers();
  cloud.misbehave({ match: '/drive/', silent: true });
  const seen = cloud.requests.length;
  void act(first);
  await vi.waitFor(() => expect(cloud.requests.length).toBeGreaterThan(seen));
  await first.state.clearing.clearProviderData();
  expect([first.providerNames, [...first.secrets.keys()]]).toEqual([[], []]);
});

test.each<[string, begin: (device: SyncedDevice) => Promise<() => Promise<unknown>>]>([
  [
    'a backup that nobody can open',
    async (device) => {
      await device.sync.enableProviderSync();
      await device.state.clearing.clearProviderData();
      await device.sync.checkProviderSyncCloud();
      return device.sync.deleteProviderSyncCloudBackup;
    },
  ],
  [
    'what is left of a pairing',
    async (device) => {
      const member = await startDevice('Club');
      await member.sync.enableProviderSync();
      return () => pair(device, member);
    },
  ],
])('clearing all data does not wait for the removal of %s', async (_, begin) => {
  const device = await startDevice('Home');
  const act = await begin(device);
  cloud.misbehave({ match: '/drive/', method: 'DELETE', silent: true });
  void act();
  await vi.waitFor(() => expect(cloud.requests.at(-1)).toMatch('DELETE'));
  await device.state.clearing.clearProviderData();
});

test('an upload that was cut off by a decision can be finished later', async () => {
  const [first, second] = await startMembers();
  await first.addProvider('Club');
  cloud.misbehave({ match: '/upload/', silent: true });
  const pass = first.sync.syncProviderClouds();
  await vi.waitFor(() => expect(cloud.requests.at(-1)).toMatch('/upload/'));
  await first.sync.disableProviderSync();
  expect(await pass).toEqual({ status: 'blocked', reason: 'staleOperation' });
  expect(first.status).toMatchObject({ kind: 'pendingCommit', pending: { operation: 'upload' } });
  cloud.behave();
  expect(await first.sync.resumeProviderSyncRecovery()).toEqual({ status: 'uploaded', revision: 2 });
  await second.start();
  await vi.waitFor(() => expect(second.providerNames).toEqual(['Home', 'Club']));
});

test('account facts, which every load brings anew, are no change', async () => {
  const [first, second] = await startMembers();
  first.state.profiles.updateProfileInfo('home', { activeConnections: 1 });
  second.state.profiles.updateProfileInfo('home', { activeConnections: 2 });
  expect(await first.sync.syncProviderClouds()).toMatchObject({ status: 'upToDate' });
  expect(await second.sync.syncProviderClouds()).toMatchObject({ status: 'upToDate' });
});

test('an older plain backup is merged in, encrypted and gone', async () => {
  const exportedAt = '2024-05-01T12:00:00.000Z';
  const { url, username } = provider('Club');
  const club = { id: 'club', name: 'Club', type: 'xtream', url, username, password: 'secret' };
  cloud.drive.add(
    'velmora-provider-sync.json',
    JSON.stringify({ schemaVersion: 1, exportedAt, profiles: [club], libraryCustomization: {} }),
  );
  const device = await startDevice('Home');
  expect(device.status).toMatchObject({ kind: 'legacy', format: 'legacy' });
  expect(await device.sync.migrateProviderSyncBackup()).toEqual({ status: 'migrated', revision: 2 });
  expect(device.providerNames).toEqual(['Home', 'Club']);
  expect(device.status).toMatchObject({ kind: 'ready', revision: 2 });
  expect(cloud.drive.files.map(({ name }) => name)).toEqual([BACKUP]);
});
