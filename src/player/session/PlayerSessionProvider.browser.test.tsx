import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { AdultContentQuestion } from '../../state/libraryAccess/ItemClassifier';

installShellDevice(androidTv());
const { PlaybackController } = await import('../../state/playback/PlaybackController');
const { IPTVCollectionsContext, IPTVLibraryAccessContext, IPTVParentalContext, IPTVPlaybackContext } =
  await import('../../state/contexts/iptvContexts');
const { navigateToPlayer, playerPresentation } = await import('../../state/playback/playerPresentation');
const { NavigationStack, pressRemoteKey, rootNavigation } = await import('../../ui/ui');
const { useManagedPlayerSession } = await import('./ManagedPlayerSession');
const { PlayerSessionRoute } = await import('./PlayerSessionRoute');
const { PlayerSessionProvider } = await import('./PlayerSessionProvider');
const { useDeparture } = await import('./useDeparture');
const { rememberTvFocusedCategory } = await import('../../tv/focus/rememberTvFocus');
const { getTvFocusMemory } = await import('../../tv/focus/TvFocusMemory');

const routes = [
  { name: 'Home', component: () => null },
  { name: 'Player', component: PlayerSessionRoute },
  { name: 'MediaInfo', component: () => null },
];
const stack = () => rootNavigation.getRootState().routes.map(({ name }) => name);
const mode = () => playerPresentation.getSnapshot().mode;

let parental = { isAdultUnlocked: false, lockedChannels: [] as string[] };
let judge = async (_item: AdultContentQuestion): Promise<boolean> => false;
const playback = new PlaybackController(async (stream) => stream);
let draw = () => {};
let backs = 0;
let canLeave = false;
let categoryId: string | undefined;

function Player() {
  const { presentation, isRouteFocused, registerBackHandler } = useManagedPlayerSession();
  const { leavePlayer } = useDeparture({
    state: {
      videoPlayerRef: { current: null },
      currentTimeRef: { current: 0 },
      progress: { get: () => ({ duration: 0 }) },
      setPlaybackSurfaceActive() {},
    },
    played: { getReturn: () => ({ params: {}, categoryId }) },
    surface: { stopPlaybackSurface() {} },
    presentation,
    isFullscreen: presentation.mode === 'fullscreen' && isRouteFocused,
  } as unknown as Parameters<typeof useDeparture>[0]);
  useEffect(() =>
    registerBackHandler(() => {
      backs += 1;
      if (canLeave) leavePlayer();
    }),
  );
  return null;
}

function House() {
  const [, setTurn] = useState(0);
  draw = () => flushSync(() => setTurn((turn) => turn + 1));
  useEffect(() => playback.published.subscribe(() => setTurn((turn) => turn + 1)), []);
  const [resolveAdultContent] = useState(() => (item: AdultContentQuestion) => judge(item));
  return (
    <IPTVPlaybackContext value={{ ...playback, ...playback.published.get() } as never}>
      <IPTVParentalContext value={parental as never}>
        <IPTVLibraryAccessContext value={{ resolveAdultContent } as never}>
          <PlayerSessionProvider>
            <NavigationStack routes={routes}>
              <IPTVCollectionsContext value={{} as never}>
                <Player />
              </IPTVCollectionsContext>
            </NavigationStack>
          </PlayerSessionProvider>
        </IPTVLibraryAccessContext>
      </IPTVParentalContext>
    </IPTVPlaybackContext>
  );
}
const page = document.body.appendChild(document.createElement('div'));
page.style.cssText = 'display: flex; height: 600px; position: relative';
flushSync(() => createRoot(page).render(<House />));

const channel: PlaybackStream = {
  id: 'tv:live:1',
  name: 'One',
  type: 'live',
  url: 'http://host/1.ts',
  providerId: 'tv',
};
const recording: PlaybackStream = { ...channel, id: 'tv:live:1_catchup_1000', type: 'vod' };

async function open(stream: PlaybackStream): Promise<void> {
  playback.playStream(stream);
  navigateToPlayer(rootNavigation, { returnTab: 'home' });
  await expect.poll(() => playback.published.get().isResolving).toBe(false);
}

beforeEach(async () => {
  vi.useRealTimers();
  canLeave = false;
  parental = { isAdultUnlocked: false, lockedChannels: [] };
  judge = async () => false;
  draw();
  playback.stopStream();
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await expect.poll(mode).toBe('hidden');
});

test('an opened player is one new session, and back leads through it', async () => {
  const revision = playerPresentation.getRevision();
  await open(channel);
  await expect.poll(() => playerPresentation.getSnapshot().sourceKey).toBe('["tv","tv:live:1"]');
  expect([mode(), playerPresentation.getRevision() - revision, stack()]).toEqual([
    'fullscreen',
    1,
    ['Home', 'Player'],
  ]);

  backs = 0;
  pressRemoteKey('Escape');
  await expect.poll(() => backs).toBe(1);
  expect(stack(), 'the route is held until the player lets it go').toEqual(['Home', 'Player']);
  playerPresentation.dispatch({ type: 'route-removal', allowed: true });
  await Promise.resolve();
  pressRemoteKey('Escape');
  await expect.poll(stack).toEqual(['Home']);
});

test('back leads out of a player that has only just opened, each time', async () => {
  canLeave = true;
  for (const opening of ['first', 'second', 'third']) {
    // Two exits at once would count as one press.
    vi.setSystemTime(Date.now() + 1000);
    playback.playStream(channel);
    navigateToPlayer(rootNavigation, {});
    // The player's route is drawn, and the player has not heard of it yet.
    flushSync(() => {});
    pressRemoteKey('Escape');
    await expect.poll(() => [...stack(), mode()], { message: opening }).toEqual(['Home', 'hidden']);
  }
});

test('after a film live television opens where it was left, not in the category of that name', async () => {
  const memory = getTvFocusMemory();
  rememberTvFocusedCategory(memory, 'News');
  // Long after the exits of the tests before.
  vi.setSystemTime(Date.now() + 60_000);
  canLeave = true;
  categoryId = 'Kids';
  await open({ ...channel, type: 'vod' });
  pressRemoteKey('Escape');
  await expect.poll(stack).toEqual(['Home']);
  expect(memory.lastOpenedCategoryId).toBe('News');
});

test.each([
  ['ends the playback', false, 'hidden', null],
  ['leaves the picture that is on another screen', true, 'mini', channel.id],
])('a screen that takes the place of the player %s', async (_, isElsewhere, modeThen, playing) => {
  await open(channel);
  playerPresentation.dispatch({ type: 'external', active: isElsewhere });
  rootNavigation.resetRoot({ index: 0, routes: [{ name: 'Home' }] });
  await expect.poll(mode).toBe(modeThen);
  await expect.poll(() => playback.published.get().currentStream?.id ?? null).toBe(playing);
});

test('details that a link opens over a film lead back to the screen below it', async () => {
  await open({ ...channel, type: 'vod' });
  rootNavigation.navigate('MediaInfo', { id: 'tame', type: 'vod' });
  await expect.poll(stack).toEqual(['Home', 'MediaInfo']);
  expect(mode()).toBe('hidden');
});

test.each([
  ['a locked channel', channel],
  ['a recording of it that is played again', recording],
])('%s is not played, whether or not adult titles are unlocked', async (_, stream) => {
  parental = { isAdultUnlocked: true, lockedChannels: [channel.id] };
  draw();
  playback.playStream(stream);
  navigateToPlayer(rootNavigation, {});
  await expect.poll(() => playback.published.get().currentStream).toBeNull();
  await expect.poll(stack).toEqual(['Home']);
  expect(mode()).toBe('hidden');
});

test('locking adult titles ends one that plays, and nothing else', async () => {
  judge = async ({ id }) => id === 'film';
  parental = { ...parental, isAdultUnlocked: true };
  draw();
  await open({ ...channel, id: 'film', type: 'vod' });
  expect(stack()).toEqual(['Home', 'Player']);
  parental = { ...parental, isAdultUnlocked: false };
  draw();
  await expect.poll(stack).toEqual(['Home']);
  expect(playback.published.get().currentStream).toBeNull();

  await open(channel);
  await expect.poll(() => playerPresentation.getSnapshot().sourceKey).toContain(channel.id);
  expect(mode()).toBe('fullscreen');
});

test('a judgement that comes after another stream was started ends neither', async () => {
  let answer = (_isAdult: boolean) => {};
  judge = ({ id }) => (id === 'slow' ? new Promise((resolve) => (answer = resolve)) : Promise.resolve(false));
  await open({ ...channel, id: 'slow' });
  await open(channel);
  answer(true);
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect([playback.published.get().currentStream?.id, mode()]).toEqual([channel.id, 'fullscreen']);
});

test('details of an adult title give way to the home screen', async () => {
  judge = async ({ id }) => id === 'adult';
  rootNavigation.navigate('MediaInfo', { id: 'tame', type: 'vod' });
  rootNavigation.navigate('MediaInfo', { id: 'adult', type: 'vod' });
  await expect.poll(stack).toEqual(['Home']);
  rootNavigation.navigate('MediaInfo', { id: 'tame', type: 'vod' });
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(stack()).toEqual(['Home', 'MediaInfo']);
});
