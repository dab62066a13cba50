import { flushSync } from 'react-dom';
import { beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { screen } from '../../../tests/stage/player/scriptedScreen';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryKey } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';

installShellDevice(androidTv());
vi.mock('../../ui/ui', async (importOriginal) => {
  const { withScriptedPlayers } = await import('../../../tests/stage/player/scriptedScreen');
  return withScriptedPlayers(await importOriginal<object>());
});
await import('../../core/i18n/translationService');
const { focusSeekBar } = await import('../../../tests/stage/player/focusSeekBar');
const { mountPlayer } = await import('../../../tests/stage/player/mountPlayer');
const { normalizeWatchedItem } = await import('../../library/collections/collectionFields');
const { recordWatchedItem, updateRecentlyWatchedPlaybackPosition } = await import(
  '../../library/collections/recentlyWatched'
);
const { navigateToPlayer, playerPresentation } = await import('../../state/playback/playerPresentation');
const { pressRemoteKey, rootNavigation } = await import('../../ui/ui');

const MINUTE = 60;
const LENGTH = 120 * MINUTE;

let watched: RecentlyWatchedItem[] = [];
const { playback } = mountPlayer({
  collections: {
    async addRecentlyWatched(entry) {
      watched = recordWatchedItem(watched, normalizeWatchedItem(entry));
    },
    async updatePlaybackPosition(key, position, duration) {
      watched = updateRecentlyWatchedPlaybackPosition(watched, key, position, duration, Date.now());
    },
  },
});

/** The saved place in a film, in seconds. */
const placeIn = (name: string) => (watched.find((entry) => entry.name === name)?.position ?? 0) / 1000;

function setPlace(name: string, seconds: number): void {
  const key = `tv:movie:${name}` as LibraryKey;
  watched = updateRecentlyWatchedPlaybackPosition(watched, key, seconds * 1000, LENGTH * 1000, Date.now());
}

async function start(name: string): Promise<void> {
  const film: PlaybackStream = {
    id: `tv:movie:${name}`,
    name,
    type: 'vod',
    url: `http://tv.example/${name}.mp4`,
    resumePosition: placeIn(name) * 1000,
    resumeDuration: LENGTH * 1000,
  };
  const before = screen.player;
  playback.playStream(film);
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
  await expect.poll(() => screen.player !== before && screen.player?.source?.url).toBe(film.url);
}

/** The film has come, and is shown for some seconds. */
function watch(seconds: number): void {
  const player = screen.player!;
  if (player.duration === 0) {
    player.duration = LENGTH;
    flushSync(() => player.report('sourceLoad', { audioTracks: [], subtitleTracks: [], videoTracks: [] }));
    flushSync(() => screen.showFirstFrame?.());
  }
  for (let second = 0; second < seconds; second++) {
    player.currentTime += 1;
    vi.advanceTimersByTime(1000);
    const { currentTime } = player;
    flushSync(() => player.report('timeUpdate', { currentTime, bufferedPosition: currentTime }));
  }
}

beforeEach(async () => {
  vi.useFakeTimers({
    toFake: ['Date', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
    now: Date.now() + 60_000,
  });
  playback.stopStream();
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await expect.poll(() => playerPresentation.getSnapshot().mode).toBe('hidden');
  watched = ['One', 'Two'].map((name) =>
    normalizeWatchedItem({ id: `tv:movie:${name}`, name, type: 'vod', lastWatchedAt: 1 }),
  );
});

/** Chooses a place some steps of ten seconds on, and does not confirm it. */
async function choose(steps: number): Promise<void> {
  await focusSeekBar();
  for (let step = 0; step < steps; step++) pressRemoteKey('ArrowRight');
}

test('a film goes on where it was left after somebody has chosen another place meanwhile and dropped it', async () => {
  setPlace('One', 30 * MINUTE);
  await start('One');
  await choose(3);
  watch(0);
  pressRemoteKey('Escape');
  watch(6);
  expect([screen.player?.currentTime, placeIn('One')]).toEqual([30 * MINUTE + 6, 30 * MINUTE + 6]);
});

test('a film in the small player begins at its own place', async () => {
  setPlace('One', 30 * MINUTE);
  await start('One');
  watch(0);
  expect(screen.player?.currentTime).toBe(30 * MINUTE);
  playerPresentation.dispatch({ type: 'minimize' });
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await start('Two');
  watch(6);
  expect([screen.player?.currentTime, placeIn('Two')]).toEqual([6, 6]);
});

const giveWayTo = {
  'another film': () => start('Two'),
  'what is opened over it': () => rootNavigation.navigate('MediaInfo', { id: 'Two', type: 'vod' }),
};
test.each([
  ['another film', 0, 10],
  ['another film', 3, 40],
  ['what is opened over it', 0, 10],
  ['what is opened over it', 3, 40],
] as const)(
  'a film that gives way to %s keeps its place, and the one chosen %i steps on',
  async (other, steps, place) => {
    await start('One');
    watch(10);
    if (steps > 0) await choose(steps);
    await giveWayTo[other]();
    await expect.poll(() => placeIn('One')).toBe(place);
  },
);

test('a film that was left long ago keeps the place that another device has brought it to', async () => {
  await start('One');
  watch(10);
  await choose(1);
  pressRemoteKey('ArrowUp');
  await expect.poll(() => document.activeElement?.ariaLabel).toBe('Pause');
  pressRemoteKey('Escape');
  await expect.poll(() => playerPresentation.getSnapshot().mode).toBe('hidden');
  expect(placeIn('One')).toBe(20);
  setPlace('One', 50 * MINUTE);
  await start('Two');
  watch(1);
  expect(placeIn('One')).toBe(50 * MINUTE);
});

test.each([
  ['for the first time', 0, 30],
  ['again', 30 * MINUTE, 30 * MINUTE + 30],
])('a film that is opened %s and left within a second keeps the place just chosen', async (_, from, to) => {
  if (from > 0) setPlace('One', from);
  else watched = [];
  await start('One');
  watch(0);
  await choose(3);
  await start('Two');
  vi.advanceTimersByTime(2000);
  await expect.poll(() => watched.map(({ name }) => name)).toContain('Two');
  expect(placeIn('One')).toBe(to);
});
