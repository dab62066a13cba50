import { afterAll, expect, test, vi } from 'vitest';
import { openHousehold } from '../../../tests/cloud/openHousehold';
import { pair, type SyncedDevice } from '../../../tests/cloud/SyncedDevice';
import { startProviderServer } from '../../../tests/provider/startProviderServer';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';

const HOUR_MS = 3_600_000;

const { startDevice } = await openHousehold();
const options = { size: { channels: 40, movies: 2, series: 1 }, sharesGuideIds: true };
const [former, next] = await Promise.all([startProviderServer(options), startProviderServer(options)]);
afterAll(() => Promise.all([former.close(), next.close()]));

const listOf = ({ state }: SyncedDevice) => state.profiles.list.find('tv')!;
const channelsOf = ({ state }: SyncedDevice) => state.access.queryLiveChannels();

/** Where the first favourite plays, and whether a locked channel is open. */
async function look(device: SyncedDevice, locked: string) {
  const { access, collections } = device.state;
  const [favorite] = collections.favoritesRef.current;
  const channel = await access.getChannelById(favorite!.libraryKey);
  const isOpen = (await channelsOf(device)).some(({ name }) => name === locked);
  return { server: channel && new URL(channel.url).origin, isOpen };
}

test.each([
  [
    'has another address, typed on one',
    ({ state }: SyncedDevice, list: ReturnType<typeof listOf>) =>
      state.profiles.editProfile({ ...list, ...next.accounts.m3u }),
  ],
  [
    'leads elsewhere, and one has read it',
    ({ state }: SyncedDevice, list: ReturnType<typeof listOf>) => {
      former.moveStreams(`${next.origin}/media`);
      return state.loadProfile(list, true);
    },
  ],
])('favourites and locks hold on both televisions when the playlist %s', async (_how, move) => {
  const one = await startDevice();
  await one.state.profiles.addProfile({ id: 'tv', name: 'Home', type: 'm3u', ...former.accounts.m3u });
  await one.state.loadProfile(listOf(one));
  const [favorite, locked] = await channelsOf(one);
  await one.state.collections.addFavorite({ id: favorite!.id, type: 'live', name: 'Mine', addedAt: 1 });
  const target = { type: 'item', section: 'live', providerId: 'tv', itemId: locked!.id } as const;
  await one.state.customization.protectLibraryTarget(target);
  await one.sync.enableProviderSync();
  const other = await startDevice();
  await pair(other, one);
  const isAsItWas = { server: former.origin, isOpen: false };
  await vi.waitFor(async () => expect(await look(other, locked!.name)).toEqual(isAsItWas));

  await move(one, listOf(one));
  await one.sync.syncProviderClouds();
  other.clockError = HOUR_MS;
  await other.start();
  const hasMoved = { server: next.origin, isOpen: false };
  expect(await look(one, locked!.name)).toEqual(hasMoved);
  await vi.waitFor(async () => expect(await look(other, locked!.name)).toEqual(hasMoved));
});

test('a locked group is shut on both televisions when one has read its new name', async () => {
  const one = await startDevice();
  await one.state.profiles.addProfile({ id: 'tv', name: 'Home', type: 'm3u', ...next.accounts.m3u });
  await one.state.loadProfile(listOf(one));
  const [channel] = await channelsOf(one);
  const categoryKey = getLibraryCategoryKey('live', channel!);
  const target = { type: 'category', section: 'live', providerId: 'tv', categoryKey } as const;
  await one.state.customization.protectLibraryTarget(target);
  await one.sync.enableProviderSync();
  const other = await startDevice();
  await pair(other, one);
  const groupsOf = async ({ state }: SyncedDevice) =>
    (await state.access.listCategories('live')).map(({ name }) => name);
  const groups = await groupsOf(one);
  expect(groups).not.toContain(channel!.group);
  await vi.waitFor(async () => expect(await groupsOf(other)).toEqual(groups));

  next.changePlaylist({ groupOf: (category) => `VIP ${category}` });
  await one.state.loadProfile(listOf(one), true);
  await one.sync.syncProviderClouds();
  other.clockError = HOUR_MS;
  await other.start();
  const renamed = groups.map((name) => `VIP ${name}`);
  expect(await groupsOf(one)).toEqual(renamed);
  await vi.waitFor(async () => expect(await groupsOf(other)).toEqual(renamed));
});
