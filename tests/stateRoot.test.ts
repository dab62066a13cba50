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
}, 60_000);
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
