import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PlayerType } from '../../src/core/playerBackend/playerBackendTable';
import { type HostPage, openHostPage } from '../bench/openHostPage';
import type { StreamName } from '../media/streamsToTry';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createSlowConverter } from '../slowConverter';
import type { PlayerStage } from './playerPage/page';
import { Viewer } from './Viewer';

declare const stage: PlayerStage;

const patiently = { timeout: 50_000, interval: 20 };
const CHANNELS = [
  'Two fields a frame',
  'HLS of two fields a frame',
  'Two fields a frame, from anywhere',
] as const;

const slow = createSlowConverter();
let provider: ProviderServer;
let host: HostPage;
let viewer: Viewer;
beforeAll(async () => {
  provider = await startProviderServer({ hasStreamsToTry: true, account: { connectionLimit: 1 } });
  host = await slow.foundBy(() => openHostPage('../e2e/playerPage'));
  viewer = new Viewer(host.page);
  await provider.streams.prepare(...CHANNELS);
}, 180_000);
afterAll(async () => {
  await host?.close();
  await provider?.close();
  slow.remove();
});

const show = (title: StreamName, playerTypeOverride: PlayerType) =>
  host.page.evaluate(
    ([title, url, playerTypeOverride]) =>
      stage.show({ id: title, name: title, url, type: 'live' }, { playerTypeOverride, isLive: true }),
    [title, provider.addressOf(title), playerTypeOverride] as const,
  );

test.each<PlayerType>(['native', 'vlplayer'])(
  'a channel whose whole pictures would take too long begins as it comes, and the third one at once: %s',
  async (player) => {
    // What was learnt of the computer is gone with the page.
    await host.page.reload();
    await host.page.waitForFunction(() => 'stage' in window);
    const waits: number[] = [];
    for (const title of CHANNELS) {
      const { length } = provider.requests;
      const start = performance.now();
      await show(title, player);
      await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(title);
      waits.push(performance.now() - start);
      expect(await viewer.combs(), title).toBeGreaterThan(10);
      await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
      if (!title.startsWith('HLS')) expect(provider.requests.length - length).toBe(1);
    }
    expect(waits[2]).toBeLessThan(waits[0]! - 2000);
    expect(await host.page.evaluate(() => stage.told.error)).toBeUndefined();
    expect(provider.streams.account.mostAtOnce).toBe(1);
    await host.page.evaluate(() => stage.show(null));
    await expect.poll(() => slow.isRunning(), patiently).toBe(false);
  },
);
