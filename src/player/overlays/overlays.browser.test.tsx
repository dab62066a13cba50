import { cloneElement, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { afterEach, expect, onTestFinished, test } from 'vitest';
import { page as browser } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { DrawerChannel } from '../live/liveDrawerRules';
import type { ManagedPlayerSession } from '../session/ManagedPlayerSession';

installShellDevice(androidTv());
await import('../../core/i18n/translationService');
const { SettingsProvider } = await import('../../core/settings/SettingsProvider');
const { ThemeProvider } = await import('../../core/theme/ThemeProvider');
const { Pressable, pressRemoteKey, View } = await import('../../ui/ui');
const { ManagedPlayerSessionContext } = await import('../session/ManagedPlayerSession');
const { IPTVEpgLibraryContext, IPTVGuideContext } = await import('../../state/contexts/iptvContexts');
const { PlayerScene } = await import('../../../tests/stage/player/PlayerScene');
const { PlayerChannelDrawer } = await import('./PlayerChannelDrawer');
const { PlayerFailureOverlay } = await import('./PlayerFailureOverlay');
const { PlayerMiniControls } = await import('./PlayerMiniControls');
const { TrackPanel } = await import('./TrackPanel');

const nothing = () => {};
const find = (name: string) => document.querySelector<HTMLElement>(`[data-testid="${name}"]`);
const lastChannel = () => document.querySelector('[aria-label="Last channel"]');
const focused = () => {
  const { ariaLabel, dataset } = document.activeElement as HTMLElement;
  return ariaLabel ?? dataset.testid;
};
/** What has the focus after each press. */
const after = async (...keys: string[]) => {
  const names = [];
  for (const key of keys) {
    pressRemoteKey(key === 'OK' ? 'Enter' : `Arrow${key}`);
    await new Promise(requestAnimationFrame);
    names.push(focused());
  }
  return names;
};

const page = document.body.appendChild(document.createElement('div'));
page.style.cssText = 'position: fixed; inset: 0; display: flex';
const root = createRoot(page);
function show(content: React.ReactNode) {
  flushSync(() =>
    root.render(
      <ThemeProvider>
        <SettingsProvider>{content}</SettingsProvider>
      </ThemeProvider>,
    ),
  );
}
afterEach(() => show(null));

const FILM = { currentTime: 2_820_000, duration: 7_920_000 };
const film = (
  <PlayerScene
    actionKeys={['overlay:pause', 'overlay:rate', 'overlay:audio', 'overlay:minimize']}
    canSeek
    progress={FILM}
    texts={{ playbackTitle: 'A film', metadataItems: [] }}
  />
);

test('a film: along the actions, which say what they do, down to the seek bar and back', async () => {
  show(film);
  await expect.poll(focused).toBe('Pause');
  expect(await after('Left', 'Up', 'OK', 'Right')).toEqual([
    'Pause',
    'Pause',
    'Play',
    'Playback speed: 1.25×',
  ]);
  await expect.poll(() => find('player-action-caption')?.textContent).toBe('Playback speed: 1.25×');
  expect(await after('Right', 'Right', 'Right')).toEqual([
    'Audio tracks: English · en',
    'Minimize',
    'Minimize',
  ]);
  expect(await after('Down')).toEqual(['47:00 / 47:00 / 2:12:00']);
  expect(await after('Down', 'Up')).toEqual(['47:00 / 47:00 / 2:12:00', 'Minimize']);
  expect(lastChannel(), 'a film has no channel before it').toBeNull();
});

test('a row of actions that does not fit keeps its width while the times below change', async () => {
  const { innerWidth, innerHeight } = window;
  const actionKeys = ['pause', 'rate', 'timing', 'chapters', 'audio', 'text'].map(
    (name) => `overlay:${name}`,
  );
  await browser.viewport(480, 360);
  const width = async (currentTime: number) => {
    show(cloneElement(film, { actionKeys, progress: { ...FILM, currentTime } }));
    await expect.poll(() => find('player-current-time')?.textContent).toMatch(/^1:00:00|00:10$/);
    // What is measured in one frame moves the row in the next.
    for (const _ of [1, 2, 3]) await new Promise(requestAnimationFrame);
    return find('player-control-bar')?.offsetWidth;
  };
  const atFirst = await width(3_600_000);
  expect([atFirst, await width(10_000)]).toEqual([expect.any(Number), atFirst]);
  await browser.viewport(innerWidth, innerHeight);
});

test('a live channel has nothing below its actions, and above them the channel before', async () => {
  const channel = (previousChannelId?: string) => (
    <PlayerScene
      actionKeys={['overlay:pause', 'overlay:guide', 'overlay:minimize']}
      canSeek={false}
      previousChannelId={previousChannelId}
      texts={{ playbackTitle: 'A channel', metadataItems: [] }}
    />
  );
  show(channel());
  await expect.poll(focused).toBe('Pause');
  expect(await after('Right', 'Down')).toEqual(['Live-TV', 'Live-TV']);
  expect(await after('Up', 'Left', 'Down')).toEqual(['Last channel', 'Last channel', 'Pause']);
  show(channel('in another category'));
  expect(lastChannel(), 'no key leads to it').toBeNull();
  expect(await after('Up')).toEqual(['Pause']);
});

const panel = {
  bottom: 183,
  mobileMaxHeight: 0,
  sideOffsets: { left: 0, right: 0 },
  hasSideActionRail: false,
};

test('where what is on now is not known, the player says what comes next, as the list of channels does', async () => {
  const start = Date.now() + 3_600_000;
  const nextProgram = { id: 'film', channelId: '1', title: 'Film', start, end: start + 1 };
  const texts = { currentProgram: null, nextProgram, noGuideText: 'No guide', metadataItems: [] };
  const news = { id: '1', name: 'News' } as never;
  show(<PlayerScene actionKeys={['overlay:pause']} canSeek={false} currentChannel={news} texts={texts} />);
  await expect.poll(() => find('player-info-bar')?.textContent).toMatch(/Next: .* - Film/);
});

test.each([
  ['a few', 10, 8],
  ['many', 500, 400],
])('%s chapters: the one that plays has the focus, and the panel keeps it', async (_, count, current) => {
  const chosen: unknown[] = [];
  show(
    <View style={{ flex: 1 }}>
      <Pressable style={{ height: 40 }} testID="outside" />
      <TrackPanel
        {...panel}
        chapterCount={count}
        currentChapter={current}
        mode="chapters"
        onClose={nothing}
        onSelect={({ id }) => chosen.push(id)}
        options={[]}
      />
    </View>,
  );
  await expect.poll(focused).toBe(`Chapter ${current + 1}`);
  expect(document.querySelectorAll('[aria-label^=Chapter]').length).toBeLessThan(40);
  const next = `Chapter ${current + 2}`;
  expect(await after('Left', 'Right', 'Down', 'OK')).toEqual([
    `Chapter ${current + 1}`,
    `Chapter ${current + 1}`,
    next,
    next,
  ]);
  expect(chosen).toEqual([current + 1]);
});

function Delays() {
  const [delay, setDelay] = useState(0);
  return (
    <TrackPanel
      {...panel}
      mode="timing"
      onClose={nothing}
      onSelect={({ id }) => setDelay(delay + (id === 'later' ? 100 : -100))}
      options={['earlier', 'later'].map((id) => ({
        id,
        label: id,
        secondaryLabel: `${delay} ms`,
        selected: false,
      }))}
    />
  );
}

test('delays change under the focus', async () => {
  show(<Delays />);
  await expect.poll(focused).toBe('earlier, 0 ms');
  expect(await after('Down', 'OK', 'OK', 'OK')).toEqual([
    'later, 0 ms',
    'later, 100 ms',
    'later, 200 ms',
    'later, 300 ms',
  ]);
});

test('a failed film keeps the focus on what can be done about it', async () => {
  const log: string[] = [];
  show(
    <>
      <Pressable style={{ width: 40, height: 40 }} testID="outside" />
      <PlayerFailureOverlay
        alternatives={[{ id: 'other', label: 'Other version' }]}
        alternativesLabel=""
        backLabel="Back"
        message=""
        onBack={nothing}
        onRetry={() => log.push('again')}
        onSelectAlternative={(id) => log.push(id)}
        retryLabel="Try again"
        title="Playback failed"
      />
    </>,
  );
  await expect.poll(focused).toBe('Try again');
  expect(await after('Left', 'Right', 'Down', 'OK', 'Up', 'Up', 'OK')).toEqual([
    ...Array(4).fill('Try again'),
    ...Array(3).fill('Other version'),
  ]);
  expect(log).toEqual(['again', 'other']);
});

function Drawer({ channels, load }: { channels: DrawerChannel[]; load?(asked: DrawerChannel[]): unknown }) {
  const guide = { loadEpgWindowForChannels: async (asked: DrawerChannel[]) => load?.(asked) ?? {} };
  return (
    <IPTVGuideContext value={useState(guide)[0] as never}>
      <IPTVEpgLibraryContext value={{ epg: {}, isGuideLoading: false }}>
        <PlayerChannelDrawer
          channels={channels}
          currentChannelId={channels.at(-1)?.id}
          epg={{}}
          hasMore={false}
          isLoadingMore={false}
          loadMoreFailed={false}
          onClose={nothing}
          onLoadMore={nothing}
          onSelect={nothing}
          retryLabel=""
          title=""
        />
      </IPTVEpgLibraryContext>
    </IPTVGuideContext>
  );
}

test('the channels to choose from lie above the overlay, which stays up', async () => {
  const channel = { id: '1', name: 'One', libraryKey: 'tv:live:1' } as DrawerChannel;
  show(<View style={{ flex: 1 }}>{film}</View>);
  await expect.poll(focused).toBe('Pause');
  show(
    <View style={{ flex: 1 }}>
      {film}
      <Drawer channels={[channel]} />
    </View>,
  );
  const lowest = document.elementFromPoint(100, window.innerHeight - 20);
  expect(find('player-channel-drawer')?.contains(lowest)).toBe(true);
  await expect.poll(focused).toBe('One, No EPG data');
});

test('a portal is asked for the channels of the drawer that are in view, whose guide loads until then', async () => {
  const channels = Array.from({ length: 40 }, (_, index) => {
    const playbackLocator = { source: 'stalker-api' };
    return { id: `${index}`, name: `${index}`, libraryKey: `tv:live:${index}`, playbackLocator };
  }) as DrawerChannel[];
  const asked: string[] = [];
  let answer = nothing;
  const load = (rows: DrawerChannel[]) => {
    asked.push(...rows.map(({ id }) => id));
    return new Promise((resolve) => (answer = () => resolve({})));
  };
  // So high, it shows more rows than are asked for ahead.
  const { innerWidth, innerHeight } = window;
  await browser.viewport(1920, 1080);
  onTestFinished(() => browser.viewport(innerWidth, innerHeight));
  show(<Drawer channels={channels} load={load} />);
  await expect.poll(focused).toBe('39, Loading EPG');
  await expect.poll(() => asked).toContain('39');
  expect(asked).not.toContain('20');
  answer();
  await expect.poll(focused).toBe('39, No EPG data');
});

function Small({ log }: { log: string[] }) {
  const [miniPlayerControlsFocused, setMiniPlayerControlsFocused] = useState(false);
  const session = {
    miniPlayerControlsFocused,
    setMiniPlayerControlsFocused,
  } as Partial<ManagedPlayerSession> as ManagedPlayerSession;
  return (
    <ManagedPlayerSessionContext value={session}>
      <Pressable hasTVPreferredFocus style={{ width: 100, height: 200 }} testID="library" />
      <View style={{ width: 300, height: 200 }}>
        <PlayerMiniControls
          onClose={() => log.push('close')}
          onRestore={() => log.push('restore')}
          onTogglePause={() => log.push('pause')}
          paused={false}
          title=""
        />
      </View>
    </ManagedPlayerSessionContext>
  );
}

test('the small player shows its buttons to whoever comes to them, and its key works from everywhere', async () => {
  const log: string[] = [];
  show(<Small log={log} />);
  const state = () => document.querySelector<HTMLElement>('[data-testid^=mini]')?.dataset.testid;
  await expect.poll(focused).toBe('library');
  expect(state()).toBe('mini-player-controls-browse');
  pressRemoteKey('MediaPlayPause');
  expect(log).toEqual(['pause']);
  expect(await after('Right', 'Right', 'OK')).toEqual(['Pause', 'Restore player', 'Restore player']);
  expect([log, state()]).toEqual([['pause', 'restore'], 'mini-player-controls-focused']);
  await after('Left', 'Left');
  expect(state()).toBe('mini-player-controls-browse');
});
