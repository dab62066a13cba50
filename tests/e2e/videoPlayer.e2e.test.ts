import { afterAll, beforeAll, expect, test } from 'vitest';
import type { PlaybackProgress } from '../../src/player/media/PlaybackProgress';
import type { VideoPlayerProps } from '../../src/player/surface/VideoPlayerProps';
import type { PlaybackTrackGroups } from '../../src/player/tracks/PlaybackTrackGroups';
import { type HostPage, openHostPage } from '../bench/openHostPage';
import { TRACK_TONES } from '../media/encode';
import type { StreamName } from '../media/streamsToTry';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import type { PlayerStage } from './playerPage/page';
import { Viewer } from './Viewer';

declare const stage: PlayerStage;

const FILMS = [
  'HLS film',
  'Matroska with everything',
  'Long MP4 without a length',
  'HEVC of 8 seconds',
  'Audio book',
] as const;

let provider: ProviderServer;
let host: HostPage;
let viewer: Viewer;
beforeAll(async () => {
  provider = await startProviderServer({ hasStreamsToTry: true });
  host = await openHostPage('../e2e/playerPage');
  viewer = new Viewer(host.page);
  await provider.streams.prepare(...FILMS);
}, 600_000);
afterAll(async () => {
  await host.close();
  await provider.close();
});

function show(title: StreamName, props: VideoPlayerProps): Promise<void> {
  const id = `${title} on ${props.playerTypeOverride}`;
  const stream = { id, name: title, url: provider.addressOf(title), type: 'movie' as const };
  return host.page.evaluate(([stream, props]) => stage.show(stream, props), [stream, props] as const);
}
const told = <Report>(name: string) =>
  host.page.evaluate((name) => stage.told[name], name) as Promise<Report>;
const near = (tone: number) => expect.toSatisfy((heard: number) => Math.abs(heard - tone) < 10);
const patiently = { timeout: 60_000 };

test.each([
  { title: 'HLS film', playerTypeOverride: 'native', firstSound: 0, otherSound: 1 },
  { title: 'HLS film', playerTypeOverride: 'vlplayer', firstSound: 0, otherSound: 1 },
  // Its second sound is marked as the one to start with.
  { title: 'Matroska with everything', playerTypeOverride: 'vlplayer', firstSound: 1, otherSound: 2 },
] as const)('$title: a seek, other sound, subtitles, the end', async (film) => {
  const { title, playerTypeOverride, firstSound, otherSound } = film;
  await show(title, { playerTypeOverride });
  await expect.poll(() => viewer.look(), patiently).toMatchObject({ title });
  await expect.poll(() => viewer.isMoving()).toBe(true);
  await expect.poll(() => viewer.listen(), patiently).toMatchObject({ tone: near(TRACK_TONES[firstSound]) });

  const { audioTracks, textTracks } = await told<PlaybackTrackGroups>('tracks');
  const choice: VideoPlayerProps = {
    playerTypeOverride,
    seekPosition: 60_000,
    selectedAudioTrackStableKey: audioTracks[otherSound]?.stableKey,
    selectedTextTrackStableKey: textTracks.find(({ label }) => label === 'Deutsch')?.stableKey,
  };
  expect(await host.page.innerText('body')).toBe('');
  await show(title, choice);
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeGreaterThanOrEqual(60);
  await expect.poll(() => viewer.listen(), patiently).toMatchObject({ tone: near(TRACK_TONES[otherSound]) });
  await expect.poll(() => host.page.innerText('body'), patiently).toMatch(/Deutsch/);

  await show(title, { ...choice, seekPosition: 118_000 });
  const isAtEnd = async () => {
    const { currentTime, duration } = await told<PlaybackProgress>('progress');
    return currentTime === duration && duration > 110_000;
  };
  await expect.poll(isAtEnd, patiently).toBe(true);
  // From its end, a film goes on wherever somebody seeks.
  await show(title, { ...choice, seekPosition: 90_000 });
  await expect.poll(async () => (await viewer.look())?.second, patiently).toBeLessThan(100);
  await expect.poll(() => viewer.isMoving()).toBe(true);
  expect(await told('error')).toBeUndefined();
});

test.each(['native', 'vlplayer'] as const)(
  'a film of four hours from a server that names no length, on the player "%s"',
  async (player) => {
    const title = 'Long MP4 without a length';
    await show(title, { playerTypeOverride: player });
    await expect.poll(() => viewer.look(), patiently).toMatchObject({ title });
    await expect.poll(() => viewer.isMoving()).toBe(true);
    const duration = async () => (await told<PlaybackProgress | undefined>('progress'))?.duration;
    await expect.poll(duration, patiently).toBeGreaterThan(4 * 3_600_000);
  },
);

test('the system player names a picture that it cannot decode, so that the kit can take over', async () => {
  await show('HEVC of 8 seconds', { playerTypeOverride: 'native' });
  await expect.poll(() => told('error'), patiently).toMatch(/^NativeUnsupportedVideo: .*\d+x\d+ \(/);
});

test.each(['native', 'vlplayer'] as const)(
  'radio on the player "%s" has its first frame with its first sound',
  async (player) => {
    await show('Audio book', { playerTypeOverride: player });
    await expect.poll(() => told('first frame'), patiently).toBe(true);
    expect(await viewer.listen()).toMatchObject({ tone: near(TRACK_TONES[0]) });
  },
);
