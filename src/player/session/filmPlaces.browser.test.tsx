import { type ComponentProps, useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { ScriptedSystemPlayer } from '../../../tests/stage/ScriptedSystemPlayer';
import type { RecentlyWatchedItem } from '../../library/collectionTypes';
import type { LibraryKey } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { SystemPlayer, VideoSource } from '../../native/systemPlayer';
import type { SystemVideoView } from '../../ui/ui';

installShellDevice(androidTv());
/** The player on screen. It plays what a test lets it play. */
let player: ScriptedSystemPlayer;
let showFirstFrame: (() => void) | undefined;
vi.mock('../../ui/ui', async (importOriginal) => {
  const { useMemo } = await import('react');
  return {
    ...(await importOriginal<object>()),
    useSystemPlayer: (source: VideoSource, setUp: (player: SystemPlayer) => void) =>
      useMemo(() => {
        player = new ScriptedSystemPlayer(source);
        setUp(player);
        return player;
      }, [source, setUp]),
    SystemVideoView({ onFirstFrame }: ComponentProps<typeof SystemVideoView>) {
      showFirstFrame = onFirstFrame;
      return null;
    },
  };
});
await import('../../core/i18n/translationService');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { normalizeWatchedItem } = await import('../../library/collections/collectionFields');
const { recordWatchedItem, updateRecentlyWatchedPlaybackPosition } = await import(
  '../../library/collections/recentlyWatched'
);
const { PlaybackController } = await import('../../state/playback/PlaybackController');
const { navigateToPlayer, playerPresentation } = await import('../../state/playback/playerPresentation');
const { IPTVCollectionsContext, IPTVGuideContext, IPTVParentalContext, IPTVPlaybackContext } = await import(
  '../../state/contexts/iptvContexts'
);
const { NavigationStack, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { PlayerSessionHost } = await import('./PlayerSessionHost');
const { PlayerSessionProvider } = await import('./PlayerSessionProvider');
const { PlayerSessionRoute } = await import('./PlayerSessionRoute');

const MINUTE = 60;
const LENGTH = 120 * MINUTE;
const routes = [
  { name: 'Home', component: () => null },
  { name: 'Player', component: PlayerSessionRoute },
  { name: 'MediaInfo', component: () => null },
];
const playback = new PlaybackController(async (stream) => stream);
let watched: RecentlyWatchedItem[] = [];
const collections = {
  async addRecentlyWatched(entry: never) {
    watched = recordWatchedItem(watched, normalizeWatchedItem(entry));
  },
  async updatePlaybackPosition(key: LibraryKey, position: number, duration: number) {
    watched = updateRecentlyWatchedPlaybackPosition(watched, key, position, duration, Date.now());
  },
};

function House() {
  const [, setTurn] = useState(0);
  useEffect(() => playback.published.subscribe(() => setTurn((turn) => turn + 1)), []);
  return (
    <ShellStage profiles={[]}>
      <IPTVCollectionsContext value={collections as never}>
        <IPTVGuideContext value={{ loadEpgWindowForChannels: async () => {} } as never}>
          <IPTVPlaybackContext value={{ ...playback, ...playback.published.get() } as never}>
            <IPTVParentalContext value={{ isAdultUnlocked: true, lockedChannels: [] } as never}>
              <PlayerSessionProvider>
                <NavigationStack routes={routes}>
                  <PlayerSessionHost />
                </NavigationStack>
              </PlayerSessionProvider>
            </IPTVParentalContext>
          </IPTVPlaybackContext>
        </IPTVGuideContext>
      </IPTVCollectionsContext>
    </ShellStage>
  );
}
const frame = document.body.appendChild(document.createElement('div'));
frame.style.cssText = 'position: fixed; inset: 0; display: flex';
flushSync(() => createRoot(frame).render(<House />));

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
  const before = player;
  playback.playStream(film);
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
  await expect.poll(() => player !== before && player.source?.url).toBe(film.url);
}

/** The film has come, and is shown for some seconds. */
function watch(seconds: number): void {
  if (player.duration === 0) {
    player.duration = LENGTH;
    flushSync(() => player.report('sourceLoad', { audioTracks: [], subtitleTracks: [], videoTracks: [] }));
    flushSync(() => showFirstFrame?.());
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

const focusedName = () => document.activeElement?.ariaLabel;

/** Chooses a place some steps of ten seconds on, and does not confirm it. */
async function choose(steps: number): Promise<void> {
  await expect
    .poll(() => {
      if (focusedName() !== 'Pause') pressRemoteKey('Enter');
      return focusedName();
    })
    .toBe('Pause');
  pressRemoteKey('ArrowDown');
  await expect.poll(() => document.activeElement?.getAttribute('data-testid')).toBe('player-seek-bar');
  for (let step = 0; step < steps; step++) pressRemoteKey('ArrowRight');
}

test('a film goes on where it was left after somebody has chosen another place meanwhile and dropped it', async () => {
  setPlace('One', 30 * MINUTE);
  await start('One');
  await choose(3);
  watch(0);
  pressRemoteKey('Escape');
  watch(6);
  expect([player.currentTime, placeIn('One')]).toEqual([30 * MINUTE + 6, 30 * MINUTE + 6]);
});

test('a film in the small player begins at its own place', async () => {
  setPlace('One', 30 * MINUTE);
  await start('One');
  watch(0);
  expect(player.currentTime).toBe(30 * MINUTE);
  playerPresentation.dispatch({ type: 'minimize' });
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await start('Two');
  watch(6);
  expect([player.currentTime, placeIn('Two')]).toEqual([6, 6]);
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
  await expect.poll(focusedName).toBe('Pause');
  pressRemoteKey('Escape');
  await expect.poll(() => playerPresentation.getSnapshot().mode).toBe('hidden');
  expect(placeIn('One')).toBe(20);
  setPlace('One', 50 * MINUTE);
  await start('Two');
  watch(1);
  expect(placeIn('One')).toBe(50 * MINUTE);
});
