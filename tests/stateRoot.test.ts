import { afterAll, beforeAll, expect, test } from 'vitest';
import type { ProviderProfile, ProviderType } from '../src/core/providerProfile';
import { type HostPage, openHostPage } from './bench/openHostPage';
import type { ScreenState } from './bench/statePage/page';
import { type ProviderServer, startProviderServer } from './provider/startProviderServer';

declare const shown: ScreenState;

let server: ProviderServer;
let app: HostPage;
beforeAll(async () => {
  server = await startProviderServer({ size: { channels: 60, movies: 20, series: 6 } });
  app = await openHostPage('statePage');
});
afterAll(async () => {
  await app.close();
  await server.close();
});

const started = () =>
  app.page.waitForFunction(() => typeof shown !== 'undefined' && !shown.app.isInitializing);

async function restart(): Promise<void> {
  await app.page.reload();
  await started();
}

test.each(['xtream', 'stalker', 'm3u', 'linkvane'] as const)(
  'screens see a provider come, change and go: %s',
  async (type: ProviderType) => {
    const { page } = app;
    await started();
    const profile: ProviderProfile = { id: type, name: 'Home', type, ...server.accounts[type] };
    const other: ProviderProfile = { id: 'other', name: 'Other', type: 'm3u', ...server.accounts.m3u };

    await page.evaluate(async (added) => {
      await shown.profiles.addProfile(added);
      await shown.profiles.loadProfile(added);
    }, profile);
    // Today's panel is asked for the channels that somebody looks at.
    if (type !== 'stalker' || server.portal.kind !== 'new panel')
      await page.waitForFunction(() => Object.keys(shown.nowNext.epg).length > 0);
    const loaded = await page.evaluate(async () => {
      const [channel] = await shown.access.queryLiveChannels({ limit: 1 });
      await shown.collections.addFavorite({ ...channel!, type: 'live', addedAt: 1 });
      return {
        current: shown.profiles.currentProfile?.id,
        counts: Object.fromEntries(shown.access.libraryCounts),
        error: shown.app.error,
      };
    });
    expect(loaded).toEqual({
      current: type,
      counts: { [type]: { channels: 60, movies: 20, series: 6 } },
      error: null,
    });

    await page.evaluate(async (added) => {
      await shown.profiles.addProfile(added);
      await shown.profiles.loadProfile(added);
    }, other);
    expect(await page.evaluate(() => shown.profiles.currentProfile?.id)).toBe('other');
    await page.evaluate(async (edited) => {
      await shown.profiles.removeProfile('other');
      await shown.profiles.loadProfile(edited);
      await shown.profiles.editProfile({ ...shown.profiles.currentProfile!, name: 'Living room' });
      await shown.profiles.loadProfile(edited, true);
    }, profile);
    await page.waitForFunction(() => shown.app.libraryRefreshStatus.phase === 'complete');

    await restart();
    await page.waitForFunction(() => shown.collections.favorites.length === 1);
    const { name, providerInfo } = await page.evaluate(() => shown.profiles.currentProfile!);
    expect([name, providerInfo?.channelsCount]).toEqual(['Living room', 60]);

    await page.evaluate((id) => shown.profiles.removeProfile(id), type);
    await restart();
    const left = await page.evaluate(() => [shown.profiles.profiles, shown.collections.favorites]);
    expect(left).toEqual([[], []]);
  },
  60_000,
);

test('screens follow the favourites, their lock and the revision', async () => {
  const { page } = app;
  await started();
  const view = () =>
    page.evaluate(() => ({
      names: shown.collections.favorites.map(({ name }) => name),
      revision: shown.access.libraryRevision,
    }));
  const waitForFavorites = (count: number) =>
    page.waitForFunction((expected) => shown.collections.favorites.length === expected, count);

  await page.evaluate(async () => {
    await shown.parental.setPinCode('1234');
    await shown.parental.unlockAdultContent('1234');
    await shown.collections.addFavorite({ id: 'a:live:1', type: 'live', name: 'News', addedAt: 1 });
  });
  await waitForFavorites(1);
  const before = await view();
  await page.evaluate(() =>
    shown.collections.addFavorite({ id: 'a:live:2', type: 'live', name: 'Late', addedAt: 2, isAdult: true }),
  );
  await waitForFavorites(2);
  expect(await view()).toEqual({ names: ['Late', 'News'], revision: before.revision + 1 });

  await page.evaluate(() => shown.parental.lockAdultContent());
  await waitForFavorites(1);
  expect(await view()).toEqual({ names: ['News'], revision: before.revision + 2 });
  // The hidden one is still stored.
  await restart();
  await page.evaluate(() => shown.parental.unlockAdultContent('1234'));
  await waitForFavorites(2);
  await page.evaluate(() => shown.profiles.clearProviderData());
});
