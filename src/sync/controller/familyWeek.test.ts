/*
 * Plays everyday use of several devices that share one simulated cloud, and checks that syncing
 * loses nothing that people have watched, liked, hidden or set up. The tests start members of a
 * household, change their state directly and let them sync, often through switchOn, which also
 * demands that no question is left open. A device learns of another's change only through the
 * cloud, so the order in which they are switched on decides what each one knows, and some tests go
 * round twice for that reason.
 */
import { expect, test, vi } from 'vitest';
import { openHousehold } from '../../../tests/cloud/openHousehold';
import { provider, type SyncedDevice } from '../../../tests/cloud/SyncedDevice';
import {
  PROVIDER_SYNC_ANCHOR_STORAGE_KEY as ANCHOR,
  CURRENT_PROFILE_STORAGE_KEY,
} from '../../core/storage/storageKeys';

const DAY_MS = 86_400_000;
const HOUR_MS = DAY_MS / 24;

const { cloud, startMembers } = await openHousehold();

async function start(device: SyncedDevice): Promise<void> {
  await device.start();
  await vi.waitFor(() => expect(device.status.kind).not.toBe('loading'));
}

/** As somebody does who switches the device on: nobody is there to answer a question. */
async function switchOn(device: SyncedDevice): Promise<void> {
  await start(device);
  expect(await device.sync.syncProviderClouds()).not.toMatchObject({ status: 'blocked' });
  expect(device.status.kind).toBe('ready');
}

/**
 * A film's position is the time at which it was watched, so a test can read from it which viewing
 * has won. Live channels get none.
 */
const watch = ({ state }: SyncedDevice, type: 'vod' | 'live', name: string, lastWatchedAt: number) =>
  state.collections.addRecentlyWatched({
    libraryKey: `home:${type === 'vod' ? 'movie' : 'live'}:${name}`,
    ...{ type, name, lastWatchedAt, position: type === 'vod' ? lastWatchedAt : undefined },
  });

const filmsOf = ({ state }: SyncedDevice) =>
  state.collections.recentlyWatchedRef.current.filter(({ type }) => type === 'vod').map(({ name }) => name);

test('two televisions that are both used each evening keep all films of a week, and the favourites of a phone', async () => {
  // As slow as the real ones.
  cloud.drive.searchDelayMs = 800;
  const devices = await startMembers(3);
  const [livingRoom, bedroom, phone] = devices;
  const films: string[] = [];
  for (let day = 0; day < 7; day += 1) {
    const noon = day * DAY_MS;
    await switchOn(phone);
    if (day === 2 || day === 5) {
      const favorite = { libraryKey: `home:movie:day ${day}`, type: 'vod', name: `Day ${day}` } as const;
      await phone.state.collections.addFavorite({ ...favorite, addedAt: noon });
      await phone.sync.syncProviderClouds();
    }
    const televisions = Object.entries({ livingRoom, bedroom });
    // Both are switched on before either is used, so neither starts its evening with what the
    // other is about to watch.
    for (const [, television] of televisions) await switchOn(television);
    for (const [room, television] of televisions) {
      // Sixty channels per set and evening make 840 in the week, against 28 films (7 days, 2 sets,
      // 2 films each). The films have to survive this flood of live entries, which are newer than
      // the films of the days before.
      for (let zap = 0; zap < 60; zap += 1) await watch(television, 'live', `${room} ${zap}`, noon + zap);
      for (const hour of [8, 10]) {
        const film = `${room}, day ${day} at ${hour}`;
        await watch(television, 'vod', film, noon + hour * HOUR_MS);
        films.push(film);
      }
    }
  }
  // The morning after: whoever is switched on first has the other's last evening only with the next start.
  for (const device of [livingRoom, bedroom, livingRoom, phone]) await switchOn(device);
  for (const device of devices) {
    // Sorted on both sides, because both sets watch at the same hours and equal times give no
    // order worth checking.
    expect(filmsOf(device).sort()).toEqual([...films].sort());
    expect(device.state.collections.favoritesRef.current.map(({ name }) => name).sort()).toEqual([
      'Day 2',
      'Day 5',
    ]);
  }
}, 120_000);

test('what was set on one device alone stays, the newer place in a film wins, and the provider on the screen is its own', async () => {
  const [one, other] = await startMembers();
  await one.addProvider('Club');
  await one.sync.syncProviderClouds();
  await switchOn(other);

  const { profiles } = one.state;
  await profiles.removeProfile('club');
  await watch(one, 'vod', 'Shared', 3 * HOUR_MS);
  await one.sync.syncProviderClouds();
  // The same film as on the first device, which has sent 3 hours as its place. The 5 has to win
  // although the 3 is already in the cloud.
  await watch(other, 'vod', 'Shared', 5 * HOUR_MS);
  await other.state.collections.addRecentlyWatched({
    ...{ libraryKey: 'club:movie:1', type: 'vod', name: 'Of the club', lastWatchedAt: 6 * HOUR_MS },
  });
  // The newer place has to go out while the removal of Club comes in. The film of the club goes
  // with its provider, so only the shared one is left.
  expect(await other.sync.syncProviderClouds()).toMatchObject({ status: 'uploaded' });
  expect(other.providerNames).toEqual(['Home']);
  expect(other.state.collections.recentlyWatchedRef.current).toMatchObject([
    { name: 'Shared', position: 5 * HOUR_MS },
  ]);
  await switchOn(one);
  expect(one.state.collections.recentlyWatchedRef.current).toMatchObject([{ position: 5 * HOUR_MS }]);
});

// Each row picks the request of the slow device that is held up: its upload, or the reading of the
// content.
test.each([
  ['writes over what the fast one has just written', '/upload'],
  ['finds that the fast one has written since it has read', 'alt=media'],
])(
  'of two televisions that are switched on together none loses anything: the slow one %s',
  async (_, match) => {
    const [fast, slow] = await startMembers();
    await watch(fast, 'vod', 'Fast', HOUR_MS);
    await watch(slow, 'vod', 'Slow', 2 * HOUR_MS);
    let arrive = () => {};
    // A promise runs its function at once, so arrive becomes the real release as soon as until is
    // called. Before that it does nothing.
    const until = () =>
      new Promise<void>((resolve) => {
        arrive = resolve;
      });
    cloud.misbehave({ match, times: 1, until });
    const writing = slow.sync.syncProviderClouds();
    // The slow request has to be on its way before the fast device syncs, otherwise the two would
    // merely follow one another.
    await vi.waitFor(() => expect(cloud.requests.at(-1)).toMatch(match));
    expect(await fast.sync.syncProviderClouds()).toMatchObject({ status: 'uploaded' });
    arrive();
    expect(await writing).toMatchObject({ status: 'uploaded' });
    for (const device of [fast, slow]) await switchOn(device);
    // Newest first: Slow was watched at two hours, Fast at one.
    expect([fast, slow].map(filmsOf)).toEqual([
      ['Slow', 'Fast'],
      ['Slow', 'Fast'],
    ]);
  },
);

test('a new login that is typed on both televisions in one evening is no contradiction', async () => {
  const devices = await startMembers();
  for (const device of devices) {
    const { profiles } = device.state;
    await profiles.editProfile({ ...profiles.list.find('home')!, password: 'the new one' });
    await watch(device, 'vod', `Film ${devices.indexOf(device)}`, HOUR_MS);
  }
  // In the first round the first device cannot get the second one's film yet; the second round
  // brings it.
  for (const device of [...devices, ...devices]) await switchOn(device);
  for (const device of devices) {
    expect(device.state.profiles.getProfiles()).toMatchObject([{ password: 'the new one' }]);
    expect(filmsOf(device)).toHaveLength(2);
  }
});

test('a provider that was typed in on both televisions is one, with what was liked and hidden on each', async () => {
  const devices = await startMembers();
  for (const [index, device] of devices.entries()) {
    const { profiles, collections, customization } = device.state;
    // The same provider gets the ids club-0 and club-1, and what hangs on it carries that id. One
    // id has to remain, and the keys under the other have to follow it.
    const id = `club-${index}`;
    await profiles.addProfile({ ...provider('Club'), id });
    const film = { id: `${id}:movie:${index}`, type: 'vod', name: `Film ${index}` } as const;
    await collections.addFavorite({ ...film, addedAt: index + 1 });
    const itemId = `${id}:live:${index}`;
    await customization.hideLibraryTarget({ type: 'item', section: 'live', itemId, providerId: id });
  }
  for (const device of [...devices, ...devices]) await switchOn(device);
  for (const { providerNames, state } of devices) {
    expect(providerNames).toEqual(['Home', 'Club']);
    // The film of the second device was added at 2 and stands first, its key turned from
    // club-1:movie:1 into club-0:movie:1.
    expect(state.collections.favoritesRef.current.map(({ libraryKey }) => libraryKey)).toEqual([
      'club-0:movie:1',
      'club-0:movie:0',
    ]);
    const { profiles } = state.customization.libraryCustomizationRef.current;
    expect(profiles['club-0']?.live.hiddenItemIds).toEqual(['0', '1']);
  }
});

test('each device goes on showing its own provider, whatever another one shows', async () => {
  const [one, other] = await startMembers();
  await one.addProvider('Club');
  await one.sync.syncProviderClouds();
  await switchOn(other);
  const show = async ({ state, keyValues }: SyncedDevice, id: string) => {
    state.profiles.setCurrentProfile(state.profiles.list.find(id)!);
    // Put into storage as well as into the running state, since switchOn starts the device anew.
    await keyValues.setItem(CURRENT_PROFILE_STORAGE_KEY, id);
  };
  await show(other, 'home');
  await other.sync.syncProviderClouds();
  await switchOn(one);
  await show(one, 'club');
  await watch(one, 'vod', 'Film', HOUR_MS);
  await one.sync.syncProviderClouds();
  // A file that exists in the cloud is changed by PATCH, so an equal count shows that neither
  // taking over a film nor showing different providers causes an upload.
  const writes = () => cloud.requests.filter((request) => request.startsWith('PATCH')).length;
  const before = writes();
  for (const device of [other, one, other]) await switchOn(device);
  expect(filmsOf(other)).toEqual(['Film']);
  expect([one, other].map(({ state }) => state.profiles.getCurrentProfile()?.id)).toEqual(['club', 'home']);
  expect(writes(), 'nothing is sent to and fro').toBe(before);
});

test('whoever was last in step with an earlier version is not asked, and nothing goes', async () => {
  const [one, other] = await startMembers();
  // Cuts fields out of the stored anchor. The expectation makes sure that each one was there, or
  // the test could pass without having removed anything.
  const forget = async (device: SyncedDevice, ...names: string[]) => {
    const anchor = JSON.parse((await device.keyValues.getItem(ANCHOR)) as string);
    for (const name of names) {
      expect(anchor[name]).toBeDefined();
      delete anchor[name];
    }
    await device.keyValues.setItem(ANCHOR, JSON.stringify(anchor));
  };
  await watch(one, 'vod', 'Here', HOUR_MS);
  await one.addProvider('Club');
  await one.sync.syncProviderClouds();
  await watch(other, 'vod', 'There', 2 * HOUR_MS);
  await other.addProvider('Cabin');
  // With these three gone, both sides have to be kept: Club comes in, and Cabin, which the cloud
  // does not have, stays.
  await forget(other, 'providersDigest', 'providerThings', 'things');
  await switchOn(other);
  expect(filmsOf(other)).toEqual(['There', 'Here']);
  expect(other.providerNames).toEqual(['Home', 'Club', 'Cabin']);

  await switchOn(one);
  await one.addProvider('Den');
  await one.sync.syncProviderClouds();
  await other.state.profiles.removeProfile('cabin');
  await forget(other, 'providerThings');
  await switchOn(other);
  // Cabin is back although it was removed here: with providerThings gone the removal does not
  // count, and too much is kept rather than too little.
  expect(other.providerNames).toEqual(['Home', 'Club', 'Cabin', 'Den']);
});
