import { afterAll, beforeAll, expect, test } from 'vitest';
import type { VLPlayerKitBridge, VLPlayerKitProgress } from '../../src/native/playerKit';
import type { VLPlayerKitViewProps } from '../../src/ui/ui';
import { type HostPage, openHostPage } from '../bench/openHostPage';
import { TRACK_TONES } from '../media/encode';
import type { StreamName } from '../media/streamsToTry';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import type { KitStage } from './kitPage/page';
import { Viewer } from './Viewer';
import { watchShapes } from './watchShapes';

declare const stage: KitStage;

let provider: ProviderServer;
let host: HostPage;
let viewer: Viewer;
beforeAll(async () => {
  provider = await startProviderServer({ hasStreamsToTry: true });
  host = await openHostPage('../e2e/kitPage');
  viewer = new Viewer(host.page);
}, 600_000);
afterAll(async () => {
  await host?.close();
  await provider?.close();
});

const show = (props: VLPlayerKitViewProps) => host.page.evaluate((props) => stage.show(props), props);
const names = () => host.page.evaluate(() => stage.names);
const last = (name: string) => host.page.evaluate((name) => stage.last[name], name);
const call = <Name extends keyof VLPlayerKitBridge>(name: Name, ...values: unknown[]) =>
  host.page.evaluate(
    ([name, values]) =>
      (stage.playerKit as Record<string, (...values: unknown[]) => unknown>)[name]?.(...values),
    [name, values] as const,
  );
const near = (tone: number) => expect.toSatisfy((heard: number) => Math.abs(heard - tone) < 10);
/** For a machine with much else to do. */
const PATIENCE = { timeout: 60_000 };
const looks = (sight: object) => expect.poll(() => viewer.look(), PATIENCE).toMatchObject(sight);
const sounds = (track: 0 | 1 | 2) =>
  expect.poll(() => viewer.listen(), PATIENCE).toMatchObject({ tone: near(TRACK_TONES[track]) });

async function play(title: StreamName, props: VLPlayerKitViewProps = {}): Promise<VLPlayerKitViewProps> {
  await provider.streams.prepare(title);
  const all = { streamUrl: provider.addressOf(title), ...props };
  await show(all);
  return all;
}

test('a film with everything: seeks, tracks, subtitles, delays, chapters', { timeout: 300_000 }, async () => {
  const title = 'Matroska with everything';
  let film = await play(title);
  const change = (props: VLPlayerKitViewProps) => {
    film = { ...film, ...props };
    return show(film);
  };
  await looks({ title });
  expect(await viewer.isMoving()).toBe(true);
  await sounds(1);
  expect((await names()).slice(0, 6)).toEqual([
    'load',
    'tracks',
    'state',
    'first frame',
    'state',
    'progress',
  ]);
  expect(await last('load')).toMatchObject({ videoCodec: 'hevc', audioCodec: 'eac3', container: 'matroska' });
  expect(await last('tracks')).toMatchObject({
    audioTracks: [
      { id: 0, language: 'eng' },
      { id: 1, selected: true },
      { id: 2, title: 'Commentary' },
    ],
    textTracks: [
      { codec: 'subrip' },
      { codec: 'ass' },
      { codec: 'dvb_subtitle' },
      { codec: 'hdmv_pgs_subtitle' },
    ],
    selectedTextTrackId: null,
  });

  await change({ seekPosition: 61_000, selectedAudioTrackId: 2, selectedTextTrackId: 0 });
  await looks({ title, second: expect.toSatisfy((second) => second >= 61 && second < 75) });
  await sounds(2);
  const text = host.page.getByText(/^English subtitle 1:\d\d$/);
  await text.waitFor();
  // So early that the next one is there.
  const shown = await text.textContent();
  await change({ subtitleDelayMs: -5000, paused: true });
  await expect.poll(() => text.textContent(), PATIENCE).not.toBe(shown);
  await change({ selectedTextTrackId: 3, paused: false });
  await looks({ subtitles: 'pgs' });
  expect(await text.count()).toBe(0);
  await change({ selectedTextTrackId: 2 });
  await looks({ subtitles: 'dvb' });
  await change({ selectedTextTrackId: null, audioDelayMs: 2000, selectedAudioTrackId: 0 });
  await looks({ subtitles: undefined });
  await sounds(0);

  expect(await call('selectVLPlayerKitChapter', 0)).toBe(true);
  expect(await last('progress')).toMatchObject({ currentTime: 0 });
  await looks({ second: expect.toSatisfy((second) => second < 10) });
  await expect.poll(() => last('state'), PATIENCE).toMatchObject({ chapterCount: 3, currentChapter: 0 });
  expect(await call('selectVLPlayerKitChapter', 3)).toBe(false);
  const once = (await names()).filter((name) => name === 'load' || name === 'first frame');
  expect(once).toEqual(['load', 'first frame']);
});

test('playback comes to the last place that was asked for, whatever else is chosen', {
  timeout: 300_000,
}, async () => {
  let film = await play('Matroska with everything');
  await expect.poll(names, PATIENCE).toContain('first frame');
  let seed = 11;
  const choose = (count: number) => {
    seed = (seed * 1103515245 + 12345) % 2 ** 31;
    return Math.floor((seed / 2 ** 31) * count);
  };
  const changes: (() => VLPlayerKitViewProps)[] = [
    () => ({ selectedAudioTrackId: choose(3) }),
    () => ({ selectedTextTrackId: choose(4) }),
    () => ({ seekPosition: choose(110_000) }),
  ];
  for (let round = 0; round < 12; round++) {
    for (let step = 0; step < 3; step++) {
      film = { ...film, ...changes[choose(3)]!() };
      await show(film);
      await host.page.waitForTimeout([0, 5, 60, 300][choose(4)]!);
    }
    const place = choose(110);
    film = { ...film, seekPosition: place * 1000 };
    await show(film);
    await looks({ second: expect.toSatisfy((second) => second >= place - 1 && second < place + 10) });
  }
});

test('a film plays to its end, and again from where somebody seeks', { timeout: 300_000 }, async () => {
  const film = await play('HEVC of 8 seconds', { playbackRate: 4 });
  const ended = async () => {
    const { currentTime, duration } = (await last('progress')) as VLPlayerKitProgress;
    return currentTime === duration && duration;
  };
  await expect.poll(ended, PATIENCE).toBeGreaterThan(7900);
  // The screen was dark meanwhile.
  await host.page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await host.page.waitForTimeout(1000);
  expect(await ended()).toBeGreaterThan(7900);
  await show({ ...film, seekPosition: 2000, playbackRate: 0.5 });
  await looks({ second: 2 });
  await expect.poll(() => viewer.isMoving(), PATIENCE).toBe(true);
  await show({ ...film, seekPosition: 8000 });
  await looks({ second: 7 });
  await expect.poll(ended, PATIENCE).toBeGreaterThan(7900);
  await show({});
  await show({ ...film, seekPosition: 8000 });
  await looks({ second: 7 });
});

test('a film in pieces of MP4 goes on where somebody left it, and where somebody seeks', {
  timeout: 300_000,
}, async () => {
  const title = 'HLS film in HEVC';
  const film = await play(title, { seekPosition: 70_000 });
  const plays = async (from: number) => {
    await looks({ title, second: expect.toSatisfy((second) => second >= from && second < from + 10) });
    await expect.poll(() => viewer.isMoving(), PATIENCE).toBe(true);
    const difference = async () => {
      const { currentTime } = (await last('progress')) as VLPlayerKitProgress;
      return Math.abs(currentTime / 1000 - (await viewer.look())!.second);
    };
    await expect.poll(difference, PATIENCE).toBeLessThan(2);
  };
  await plays(70);
  await show({ ...film, seekPosition: 31_000 });
  await plays(31);
});

test('a film that begins with sound shows its picture', { timeout: 300_000 }, async () => {
  const title = 'HLS film that begins with sound';
  await play(title);
  await looks({ title });
  await expect.poll(() => viewer.isMoving(), PATIENCE).toBe(true);
  await sounds(0);
});

test('a recording that is sent as it goes plays on when somebody seeks in it', {
  timeout: 300_000,
}, async () => {
  const recording = await play('MPEG-2 interlaced');
  const position = async () => ((await last('progress')) as VLPlayerKitProgress | undefined)?.currentTime;
  await expect.poll(position, PATIENCE).toBeGreaterThan(1000);
  await show({ ...recording, seekPosition: 1_800_000 });
  await expect.poll(position, PATIENCE).toBeGreaterThan(8000);
  expect(await position()).toBeLessThan(60_000);
});

test('playback is handed over and taken back', { timeout: 300_000 }, async () => {
  await play('H.264 with AC-3', { seekPosition: 30_000 });
  await looks({ second: expect.toSatisfy((second) => second >= 30) });
  const handoff = await call('pauseVLPlayerKitForExternalPlayback');
  expect(handoff).toMatchObject({ inputReleased: true, paused: false });
  await expect.poll(() => provider.streams.connections).toEqual([]);
  const resume = { ...(handoff as object), resumePositionMs: 90_000, resumePaused: false };
  await call('resumeVLPlayerKitAfterExternalPlayback', resume);
  await looks({ second: expect.toSatisfy((second) => second >= 90) });
  await play('Audio book');
  await expect.poll(names, PATIENCE).toContain('first frame');
  await expect(call('resumeVLPlayerKitAfterExternalPlayback', resume)).rejects.toThrow('another stream');
});

test.each<StreamName>(['Notice before a channel', 'Notice before a channel in pieces'])(
  'live: "%s" can be read to its end',
  { timeout: 300_000 },
  async (title) => {
    await play(title, { lowLatencyLive: true });
    // Its title is that of no channel.
    await looks({ title: undefined, second: expect.toSatisfy((second) => second >= 7) });
    await expect.poll(() => viewer.look(), { timeout: 60_000 }).toMatchObject({ title });
    expect(await names()).not.toContain('error');
  },
);

test.each<StreamName>(['Notice in place of a channel', 'Notice in place of a channel in pieces'])(
  'live: "%s" is shown once, and is no rival who watches',
  { timeout: 300_000 },
  async (title) => {
    await play(title, { lowLatencyLive: true });
    await looks({ title, second: expect.toSatisfy((second) => second >= 7) });
    const error = 'The provider sends a notice in place of the stream';
    await expect.poll(() => last('error'), { timeout: 60_000 }).toEqual({ error });
  },
);

test.each<[StreamName, 'picture' | 'sound', number]>([
  ['MPEG-2 interlaced', 'picture', 2],
  ['HLS with a key', 'picture', 2],
  ['Radio as MP3', 'sound', 2],
  // It happens to them after eight seconds.
  ['Clock that jumps back', 'picture', 12],
  ['Stream that breaks off', 'picture', 12],
])('live: "%s"', { timeout: 300_000 }, async (title, kind, seconds) => {
  provider.streams.account.connectionLimit = 1;
  await play(title, { lowLatencyLive: true });
  await sounds(0);
  if (kind === 'picture') await looks({ title });
  await expect.poll(names, PATIENCE).toContain('first frame');
  await expect
    .poll(() => last('progress'), { timeout: 60_000 })
    .toMatchObject({
      currentTime: expect.toSatisfy((time) => time > seconds * 1000),
      duration: 0,
    });
  await sounds(0);
  if (kind === 'picture') expect(await viewer.isMoving()).toBe(true);
  expect(await last('error')).toBeUndefined();
  await show({});
  await expect.poll(() => provider.streams.connections, { timeout: 5_000, interval: 50 }).toEqual([]);
});

test.each<StreamName>(['Between 4:3 and 16:9', 'MPEG-2 between 4:3 and 16:9', 'Picture of two sizes'])(
  '"%s" is shown in each of its shapes',
  { timeout: 300_000 },
  async (title) => {
    await play(title, { lowLatencyLive: true });
    await looks({ title });
    const { length } = provider.requests;
    expect(await watchShapes(viewer)).toEqual(['1.33', '1.78']);
    expect(provider.requests.length).toBe(length);
  },
);

test.each<[StreamName, VLPlayerKitViewProps, string]>([
  ['Refused with 403', { lowLatencyLive: true }, 'HTTP 403'],
  ['Encrypted channel', { lowLatencyLive: true }, 'The stream is encrypted'],
  ['Web page', {}, 'no audio or video'],
  ['Garbage', { lowLatencyLive: true }, 'no audio or video'],
  ['Playlist of empty pieces', { lowLatencyLive: true }, 'no audio or video'],
  ['HEVC film that breaks off', { playbackRate: 4 }, 'The server does not answer'],
])('"%s" is an error', { timeout: 300_000 }, async (title, props, error) => {
  await play(title, props);
  await expect.poll(() => last('error'), { timeout: 60_000 }).toEqual({ error });
  expect((await names()).includes('first frame')).toBe(title.includes('film'));
});
