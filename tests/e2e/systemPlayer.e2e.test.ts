import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import type { PlaybackProgress } from '../../src/player/media/PlaybackProgress';
import type { VideoPlayerProps } from '../../src/player/surface/VideoPlayerProps';
import type { PlaybackTrackGroups } from '../../src/player/tracks/PlaybackTrackGroups';
import { type HostPage, openHostPage } from '../bench/openHostPage';
import { CHANNELS_TO_TRY, type StreamName } from '../media/streamsToTry';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import type { PlayerStage } from './playerPage/page';
import { Viewer } from './Viewer';
import { watchShapes } from './watchShapes';

declare const stage: PlayerStage;

const patiently = { timeout: 60_000 };
const STREAMS = [
  'Transport stream',
  'HLS in three qualities',
  'MP4',
  'Clock that jumps back',
  'Stream that falls silent',
  'Stream that ends',
  'Stream that breaks off',
  'Film that breaks off',
] as const;

let provider: ProviderServer;
let host: HostPage;
let viewer: Viewer;
beforeAll(async () => {
  provider = await startProviderServer({ hasStreamsToTry: true });
  host = await openHostPage('../e2e/playerPage');
  viewer = new Viewer(host.page);
  await provider.streams.prepare(...STREAMS);
}, 600_000);
afterAll(async () => {
  await host.close();
  await provider.close();
});
beforeEach(() => {
  Object.assign(provider.streams.account, { mostAtOnce: 0, connectionLimit: 1 });
  return () => host.page.evaluate(() => stage.show(null));
});

const show = (title: StreamName, props: VideoPlayerProps = {}) =>
  host.page.evaluate(
    ([title, url, props]) => stage.show({ id: title, name: title, url, type: 'movie' }, props),
    [
      title,
      provider.addressOf(title),
      { playerTypeOverride: 'native', isLive: title in CHANNELS_TO_TRY, ...props },
    ] as const,
  );
/** What was learnt of the computer is gone with the page. */
const reload = async () => {
  await host.page.reload();
  await host.page.waitForFunction(() => 'stage' in window);
};
/** A busy machine sees and hears some seconds late itself. */
const soundIsInStep = () =>
  expect.poll(async () => Math.abs(await viewer.soundDelay()), patiently).toBeLessThan(0.15);
const told = (name: string) => host.page.evaluate((name) => stage.told[name], name);

test.each<[StreamName, string]>([
  ['Refused with 403', 'HTTP 403'],
  ['Encrypted channel', 'The stream is encrypted'],
  ['Garbage', 'no audio or video'],
  ['Web page', 'no audio or video'],
  ['Playlist of other schemes', 'no audio or video'],
  ['Redirect to another scheme', 'no audio or video'],
  ['Smooth Streaming film', 'no audio or video'],
  ['H.264 with AC-3', 'MediaCodecAudioRenderer error, format_supported=NO_UNSUPPORTED_TYPE'],
  // The app gives both to the other player.
  ['HLS of a station with whole pictures', 'Decoder init failed'],
  ['Stream that breaks off', 'The stream has broken off'],
  ['Stream that ends', 'The stream has broken off'],
  ['Stream that falls silent', 'The stream has broken off'],
  ['Film that breaks off', 'The stream has broken off'],
])('"%s" ends in "%s"', async (title, message) => {
  await show(title);
  await expect.poll(() => told('error'), patiently).toBe(message);
  await expect.poll(() => provider.streams.connections).toEqual([]);
});

test.each<[StreamName, number]>([
  // Five seconds are sent at once, and the jump comes after another eight.
  ['Clock that jumps back', 16],
  ['Clock that jumps forward', 16],
  // It changes every ten seconds.
  ['Picture of two sizes', 25],
])('"%s" plays on with its sound in step, over the same connection', async (title, seconds) => {
  await provider.streams.prepare(title);
  await show(title);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  const { length } = provider.requests;
  const played = async () => ((await told('progress')) as PlaybackProgress | undefined)?.currentTime;
  await expect.poll(played, patiently).toBeGreaterThan(seconds * 1000);
  await soundIsInStep();
  expect(provider.requests.length).toBe(length);
  expect(await told('error')).toBeUndefined();
});

test.each<[StreamName, number]>([
  ['Two fields a frame', 0],
  ['Two fields a frame, from anywhere', 0],
  // For longer than its playlist reaches back.
  ['HLS of two fields a frame', 30],
  ['HLS of two fields a frame, with a key', 0],
  ['Film of two fields a frame', 0],
  ['Recording of two fields a frame', 0],
])('"%s" has no combs', async (title, seconds) => {
  await reload();
  await provider.streams.prepare(title);
  await show(title);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  // A line that is made of its neighbours may be a little shorter.
  await expect.poll(() => viewer.combs(), patiently).toBeLessThan(5);
  await soundIsInStep();
  const played = () => host.page.evaluate(() => document.querySelector('video')!.currentTime);
  await expect.poll(played, patiently).toBeGreaterThanOrEqual(seconds);
  expect(await told('error')).toBeUndefined();
  // At a second try, the host still has all of a film as short as this one.
  expect(provider.streams.account.mostAtOnce).toBeLessThanOrEqual(1);
});

test.each<StreamName>(['HLS of two fields a frame, with subtitles', 'HLS film of two fields a frame'])(
  '"%s" has its subtitles in time and no combs, also behind a clock that begins anew',
  async (title) => {
    await reload();
    await provider.streams.prepare(title);
    await show(title);
    await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
    const { textTracks } = (await told('tracks')) as PlaybackTrackGroups;
    const german = textTracks.find(({ label }) => label === 'Deutsch')?.stableKey;
    await show(title, { selectedTextTrackStableKey: german });
    /** Seconds since the text was due; each is there for four. */
    const delay = async () => {
      const [, minute, second] = /^Deutsch (\d+):(\d+)$/.exec(await host.page.innerText('body')) ?? [];
      const seen = (await viewer.look())?.second;
      return seen === undefined ? Number.NaN : (seen - Number(minute) * 60 - Number(second) + 60) % 60;
    };
    const start = performance.now();
    while (performance.now() - start < 25_000) {
      await expect.poll(delay, patiently).toBeLessThan(4.5);
      await host.page.waitForTimeout(1000);
    }
    expect(await viewer.combs()).toBeLessThan(5);
    expect(await told('error')).toBeUndefined();
  },
);

test.each<[StreamName, number]>([
  ['HLS whose server is away for 6 seconds', 20],
  ['HLS of two fields whose server is away for 6 seconds', 20],
])('"%s" plays on', async (title, seconds) => {
  await provider.streams.prepare(title);
  await show(title);
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  const first = (await viewer.look())!.second;
  await expect.poll(async () => ((await viewer.look())!.second - first + 60) % 60, patiently).toBe(seconds);
  expect(await told('error')).toBeUndefined();
});

test('a picture that changes its size and shape goes on over the same connection', async () => {
  await provider.streams.prepare('Picture of two sizes');
  await show('Picture of two sizes');
  await expect.poll(() => viewer.isMoving(), patiently).toBe(true);
  const { length } = provider.requests;
  expect(await watchShapes(viewer)).toEqual(['1.33', '1.78']);
  expect(provider.requests.length).toBe(length);
});

test('ten zaps in two seconds leave one stream, with never more than one connection', async () => {
  const channels = ['Transport stream', 'HLS in three qualities', 'MP4'] as const;
  for (let zap = 0; zap < 10; zap++) {
    await show(channels[zap % 3]!);
    await host.page.waitForTimeout(200);
  }
  await expect.poll(async () => (await viewer.look())?.title, patiently).toBe('Transport stream');
  expect(provider.streams.account.mostAtOnce).toBe(1);
  expect(await told('error')).toBeUndefined();
  await host.page.evaluate(() => stage.show(null));
  await expect.poll(() => provider.streams.connections, { timeout: 5_000 }).toEqual([]);
});
