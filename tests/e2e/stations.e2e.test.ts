/*
 * Plays stations, films and recordings in the app's own video player, once for each of its two
 * player types, against a local provider. A page on the bench holds the player; show puts a stream
 * into it, and plays waits until the viewer recognizes the title in the picture and sees it move.
 * All tests share one provider, page and viewer, so the account and the speed are set back before
 * each test and the player is taken away after it. Besides the picture, several tests check how
 * many connections the provider saw at once.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { PlayerType } from '../../src/core/playerBackend/playerBackendTable';
import type { VideoPlayerProps } from '../../src/player/surface/VideoPlayerProps';
import { type HostPage, openHostPage } from '../bench/openHostPage';
import { CHANNELS_TO_TRY, type StreamName } from '../media/streamsToTry';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import type { PlayerStage } from './playerPage/page';
import { Viewer } from './Viewer';

/**
 * It exists in the page alone. The functions given to evaluate are sent there as text, so they may
 * use it, but nothing else from this module unless it is passed as an argument.
 */
declare const stage: PlayerStage;

const patiently = { timeout: 60_000 };
const PLAYERS: readonly PlayerType[] = ['native', 'vlplayer'];
const CHANNELS = ['Station with whole pictures', 'Station with two fields a frame'] as const;
const STALLING = ['Two fields a frame', 'Two fields a frame, from anywhere'] as const;
/**
 * The readyState of a video that has the picture for its present position and nothing after it.
 * Node has no HTMLMediaElement to take the constant from.
 */
const HAVE_CURRENT_DATA = 2;
const FILMS = [
  'Film of a station',
  'Recording of a station',
  'Recording of a station with two fields a frame',
] as const;

/**
 * Gives each player with each title: two players and three films make six cases.
 */
const both = <Title extends StreamName>(titles: readonly Title[]) =>
  PLAYERS.flatMap((player) => titles.map((title) => [player, title] as const));

let provider: ProviderServer;
let host: HostPage;
let viewer: Viewer;
// Streams are prepared here, under a limit of ten minutes, so that the time does not count against
// a single test.
beforeAll(async () => {
  provider = await startProviderServer({ hasStreamsToTry: true });
  host = await openHostPage('../e2e/playerPage');
  viewer = new Viewer(host.page);
  await provider.streams.prepare(
    ...CHANNELS,
    ...STALLING,
    ...FILMS,
    'Station that loses packets',
    'Lost packets',
  );
}, 600_000);
// If the setup failed halfway, host or provider may be undefined. The question marks let the other
// one still be closed.
afterAll(async () => {
  await host?.close();
  await provider?.close();
});
// The returned function runs after the test. It empties the player, so that its connection does
// not count in the next test, where one is all the account allows.
beforeEach(() => {
  Object.assign(provider.streams.account, { mostAtOnce: 0, connectionLimit: 1 });
  provider.streams.speed = 1;
  return () => host.page.evaluate(() => stage.show(null));
});

/**
 * The title serves as id and name, and whether the stream is live follows from the list it stands
 * in. The props come last and so win over both values set here.
 */
const show = (title: StreamName, playerTypeOverride: PlayerType, props: VideoPlayerProps = {}) =>
  host.page.evaluate(
    ([title, url, props]) => stage.show({ id: title, name: title, url, type: 'movie' }, props),
    [
      title,
      provider.addressOf(title),
      { playerTypeOverride, isLive: title in CHANNELS_TO_TRY, ...props },
    ] as const,
  );
const error = () => host.page.evaluate(() => stage.told.error);

async function plays(title: StreamName): Promise<void> {
  // An error takes the place of the title, so a failing test shows what the player said rather
  // than a mere timeout.
  await expect.poll(async () => (await error()) ?? (await viewer.look())?.title, patiently).toBe(title);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
}

test.each([...both(CHANNELS), ['vlplayer', 'HLS of a station with whole pictures'] as const])(
  'with the player "%s", "%s" plays',
  async (player, title) => {
    await show(title, player);
    await plays(title);
    expect(await error()).toBeUndefined();
    // A player that opened a second connection before giving up the first would raise this to 2.
    expect(provider.streams.account.mostAtOnce).toBe(1);
  },
);

test.each(both(['Lost packets', 'Station that loses packets']))(
  'with the player "%s", "%s" goes on for as long as people watch',
  async (player, title) => {
    // Its sound is for the other one.
    if (player === 'native' && title === 'Station that loses packets') return;
    await show(title, player);
    await plays(title);
    const start = performance.now();
    // For 25 seconds the error is looked at about once a second, so one that shows up only briefly
    // between two looks could pass. Afterwards the picture must still be the right one and move.
    while (performance.now() - start < 25_000) {
      await host.page.waitForTimeout(1000);
      expect(await error()).toBeUndefined();
    }
    await plays(title);
    expect(provider.streams.account.mostAtOnce).toBe(1);
  },
);

test.each(PLAYERS)('a provider that stalls is no fault of the computer: %s', async (player) => {
  // What was learnt of it is gone with the page.
  await host.page.reload();
  // The reload resolves before the page's script need have set up the stage, and show would fail
  // without it.
  await host.page.waitForFunction(() => 'stage' in window);
  const state = () => host.page.evaluate(() => document.querySelector('video')?.readyState);
  for (const title of STALLING) {
    await show(title, player);
    await plays(title);
    // Each title is stalled twice. At speed 0 the player uses up what it has until readyState
    // falls to 2; at speed 1 it has to go on by itself, without being shown again.
    for (let stop = 0; stop < 2; stop++) {
      provider.streams.speed = 0;
      await expect.poll(state, patiently).toBe(HAVE_CURRENT_DATA);
      provider.streams.speed = 1;
      await plays(title);
    }
  }
  // After four stalls, a station with two fields a frame must still come in its full width of
  // 1920.
  await show('Station with two fields a frame', player);
  await plays('Station with two fields a frame');
  expect(await host.page.evaluate(() => document.querySelector('video')?.videoWidth)).toBe(1920);
});

test.each(both(FILMS))('with the player "%s", "%s" plays from any place', async (player, title) => {
  // Compares the second seen in the picture with the one asked for. From 3 before to less than 15
  // after will do, so for 40 that is 37 up to 54. The leeway covers a start at an earlier picture
  // and the time spent looking.
  const isAt = async (second: number) => {
    const passed = async () => ((await viewer.look())?.second ?? 0) - second;
    await expect.poll(passed, patiently).toBeGreaterThanOrEqual(-3);
    expect(await passed()).toBeLessThan(15);
    await plays(title);
  };
  await show(title, player);
  await plays(title);
  await isAt(0);
  // The position is in milliseconds, isAt counts in seconds. This one reaches a player that
  // already shows the film; the later one, for 30, starts with an empty player.
  await show(title, player, { seekPosition: 40_000 });
  await isAt(40);
  await host.page.evaluate(() => stage.show(null));
  // As people go on with what they have begun.
  await show(title, player, { seekPosition: 30_000 });
  await isAt(30);
  expect(await error()).toBeUndefined();
});
