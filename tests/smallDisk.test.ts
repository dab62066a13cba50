import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ProviderProfile } from '../src/core/providerProfile';
import { installNativeModules } from '../src/native/nativeModules';
import { createHostModules } from './createHostModules';
import { type ProviderServer, startProviderServer } from './provider/startProviderServer';
import { mountSmallDisk } from './smallDisk';

const KEPT_FREE = 128;

const disk = mountSmallDisk(180);
let modules: ReturnType<typeof createHostModules>;
let server: ProviderServer;

beforeAll(async () => {
  if (!disk) return;
  modules = createHostModules({ dataDirectory: disk.folder });
  installNativeModules(modules);
  server = await startProviderServer({ size: { channels: 200, movies: 300, series: 20 } });
});
afterAll(async () => {
  if (!disk) return;
  await server.close();
  await modules.close();
  disk.remove();
});

const why = disk ? '' : ' (left out: only root may mount the small disk that it needs)';

test.skipIf(!disk)(
  `providers leave the room that people's settings need, and give theirs back${why}`,
  async () => {
    if (!disk) return;
    const { closeIptvState, openIptvState } = await import('./openIptvState');
    let state = await openIptvState();
    const freeBefore = disk.freeMegabytes();
    const told: (string | null)[] = [];
    const load = async (id: string, channels: number) => {
      server.setCatalogue({ channels, movies: 300, series: 20 });
      const profile: ProviderProfile = { id, name: id, type: 'm3u', ...server.accounts.m3u };
      await state.profiles.addProfile(profile);
      const leastFree = disk.watch();
      await state.loadProfile(profile);
      told.push(state.status.published.get().error);
      expect(leastFree()).toBeGreaterThan(KEPT_FREE - 1);
      await state.collections.addFavorite({ id: `${id}:live:1001`, type: 'live', name: id, addedAt: 1 });
    };
    await load('small', 200);
    await load('large', 1_500);
    expect(told).toEqual([null, expect.stringContaining('no room')]);

    closeIptvState();
    state = await openIptvState();
    const names = ['small', 'large'];
    expect(state.profiles.getProfiles().map(({ id }) => id)).toEqual(names);
    expect(
      state.collections.published
        .get()
        .favorites.map(({ name }) => name)
        .sort(),
    ).toEqual(names.sort());
    for (const id of names) await state.profiles.removeProfile(id);
    await expect.poll(disk.freeMegabytes).toBeGreaterThan(freeBefore - 1);
    closeIptvState();
  },
);
