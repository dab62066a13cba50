import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PlayerType } from '../../src/core/playerBackend/playerBackendTable';
import { type HostPage, openHostPage } from '../bench/openHostPage';
import { CHANNELS_TO_TRY, type StreamName } from '../media/streamsToTry';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { createSlowConverter } from '../slowConverter';
import type { PlayerStage } from './playerPage/page';
import { Viewer } from './Viewer';

declare const stage: PlayerStage;

const patiently = { timeout: 60_000, interval: 20 };
const CHANNELS = [
  'Two fields a frame',
  'HLS of two fields a frame',
  'Two fields a frame, from anywhere',
] as const;
const OF_STATIONS = [
  'Station with two fields a frame',
  'Recording of a station with two fields a frame',
  'HLS of two fields a frame',
] as const;

const weak = createSlowConverter(undefined, 'send_frame');
const weakest = createSlowConverter();
let provider: ProviderServer;
beforeAll(async () => {
  provider = await startProviderServer({ hasStreamsToTry: true, account: { connectionLimit: 1 } });
  await provider.streams.prepare(...CHANNELS, ...OF_STATIONS);
}, 600_000);
afterAll(async () => {
  await provider?.close();
  weak.remove();
  weakest.remove();
});

/** In front of a computer that has just been switched on. */
async function sitDown(computer: typeof weak) {
  const host: HostPage = await computer.foundBy(() => openHostPage('../e2e/playerPage'));
  const viewer = new Viewer(host.page);
  return {
    viewer,
    error: () => host.page.evaluate(() => stage.told.error),
    width: () => host.page.evaluate(() => document.querySelector('video')?.videoWidth),
    /** @returns how long it has taken, in milliseconds */
    async watch(title: StreamName, playerTypeOverride: PlayerType): Promise<number> {
      const start = performance.now();
      await host.page.evaluate(
        ([title, url, props]) => stage.show({ id: title, name: title, url, type: 'movie' }, props),
        [title, provider.addressOf(title), { playerTypeOverride, isLive: title in CHANNELS_TO_TRY }] as const,
      );
      await expect.poll(async () => (await viewer.look())?.title, patiently).toBe(title);
      return performance.now() - start;
    },
    async leave(): Promise<void> {
      await host.page.evaluate(() => stage.show(null));
      await expect.poll(() => computer.isRunning(), patiently).toBe(false);
      await host.close();
    },
  };
}

test.each<PlayerType>(['native', 'vlplayer'])(
  'where whole pictures take too long, people get small ones without combs: %s',
  async (player) => {
    const { watch, viewer, width, error, leave } = await sitDown(weak);
    const waits: number[] = [];
    for (const title of OF_STATIONS) {
      waits.push(await watch(title, player));
      await expect.poll(width, patiently).toBe(960);
      await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
      expect(await viewer.combs(), title).toBeLessThan(5);
    }
    expect(waits[2]).toBeLessThan(waits[0]!);
    expect(await error()).toBeUndefined();
    expect(provider.streams.account.mostAtOnce).toBe(1);
    await leave();
  },
);

test.each<PlayerType>(['native', 'vlplayer'])(
  'a channel of which any picture would take too long begins as it comes, and the third one at once: %s',
  async (player) => {
    const { watch, viewer, error, leave } = await sitDown(weakest);
    const waits: number[] = [];
    for (const title of CHANNELS) {
      const { length } = provider.requests;
      waits.push(await watch(title, player));
      await expect.poll(() => viewer.combs(), { ...patiently, message: title }).toBeGreaterThan(10);
      await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
      if (!title.startsWith('HLS')) expect(provider.requests.length - length).toBe(1);
    }
    expect(waits[2]).toBeLessThan(waits[0]! - 2000);
    expect(await error()).toBeUndefined();
    expect(provider.streams.account.mostAtOnce).toBe(1);
    await leave();
  },
);
