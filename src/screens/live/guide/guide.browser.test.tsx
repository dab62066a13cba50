import { type ReactNode, useContext, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { androidTv } from '../../../../tests/androidTv';
import { installShellDevice } from '../../../../tests/stage/installShellDevice';
import type { EpgProgram, EpgRecord } from '../../../library/epgTypes';
import type { LibraryChannel } from '../../../library/libraryTypes';

installShellDevice(androidTv());
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../../../ui/ui');
const { resetTvFocusMemory } = await import('../../../tv/focus/TvFocusMemory');
const { miniPlayerFocusTarget } = await import('../../../state/playback/miniPlayerFocusTarget');
const { playerPresentation } = await import('../../../state/playback/playerPresentation');
const { LiveTVFlow } = await import('../LiveTVFlow');
const { ShellStage } = await import('../../../../tests/stage/ShellStage');
const contexts = await import('../../../state/contexts/iptvContexts');

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const NOON = new Date(2026, 5, 2, 12).getTime();

const CATEGORIES = [
  { categoryId: 'n', name: 'News', count: 260 },
  { categoryId: 's', name: 'Sport', count: 5 },
].map((category) => ({ ...category, providerId: 'tv', providerName: 'TV', kind: 'live', isAdult: false }));

const CHANNELS = CATEGORIES.flatMap(({ categoryId, name, count }) =>
  Array.from({ length: count }, (_, index) => ({
    id: `tv:live:${categoryId}${index + 1}`,
    libraryKey: `tv:live:${categoryId}${index + 1}`,
    providerId: 'tv',
    name: `${name} ${index + 1}`,
    categoryId,
  })),
) as (LibraryChannel & { libraryKey: string })[];
/** Each test has its own, and may change them. */
let channels = CHANNELS;

/** An hour each, named after it. Sport begins with its third channel. */
function programsOf({ id }: LibraryChannel, fromMs: number, toMs: number): EpgProgram[] {
  if (id === 'tv:live:s1' || id === 'tv:live:s2') return [];
  return [0, 40 * 24].flatMap((later) =>
    Array.from({ length: 48 }, (_, hour) => {
      const start = NOON + (later + hour - 24) * HOUR;
      return {
        id: `${later + hour}`,
        channelId: id,
        title: `${(hour + 12) % 24} h`,
        start,
        end: start + HOUR,
      };
    }).filter(({ start, end }) => end > fromMs && start < toMs),
  );
}
const record = (list: readonly LibraryChannel[], fromMs: number, toMs: number): EpgRecord =>
  Object.fromEntries(list.map((channel) => [channel.id, programsOf(channel, fromMs, toMs)]));

let publishGuide = (_reachesMs: number, _beginsMs?: number) => {};
let growGuide = publishGuide;
let readingTakesMs = 0;
let readingFails = false;
let failedReadings = 0;
let loadLibrary = (_isUpdating: boolean) => {};

const playStream = vi.fn(() => false);

type GuideRequest = [...Parameters<typeof record>, { rowsAway(channel: LibraryChannel): number }];
let rowsInView = () => [false];

const NOTHING_KNOWN = { epg: {}, isGuideLoading: true };

function GuideStage({ children }: { children: ReactNode }) {
  const [guide, setGuide] = useState({
    epg: {},
    loadedEpg: {},
    beginsMs: NOON - 24 * HOUR,
    reachesMs: NOON + 24 * HOUR,
  });
  publishGuide = (reachesMs, beginsMs = NOON - 24 * HOUR) =>
    setGuide({ epg: {}, loadedEpg: {}, beginsMs, reachesMs });
  growGuide = (reachesMs) => setGuide({ ...guide, epg: {}, reachesMs });
  const [isUpdating, setUpdating] = useState(false);
  loadLibrary = setUpdating;
  const appState = useContext(contexts.IPTVAppStateContext);
  const [access] = useState(() => ({
    activeProviderId: 'tv',
    listCategories: async () => CATEGORIES,
    queryLiveChannels: async ({ categoryId = '', offset = 0, limit = 100 }) =>
      channels.filter((channel) => channel.categoryId === categoryId).slice(offset, offset + limit),
    getChannelById: async () => null,
  }));
  const guideValue = {
    epg: guide.epg,
    loadedEpg: guide.loadedEpg,
    hasCatchup: () => false,
    async loadEpgWindowForChannels(...[shown, from, to, { rowsAway }]: GuideRequest) {
      rowsInView = () => shown.map((channel) => rowsAway(channel) === 0);
      if (readingTakesMs > 0) await new Promise((resolve) => setTimeout(resolve, readingTakesMs));
      if (readingFails) {
        failedReadings += 1;
        throw new Error('The provider is away');
      }
      return record(shown, from, to);
    },
    getEpgBoundsForChannels: async () => ({ minStart: guide.beginsMs, maxEnd: guide.reachesMs }),
  };
  const favorites = ['tv:live:n2', 'tv:live:n230'].map((libraryKey) => ({ libraryKey }));
  const [known] = useState(() => ({
    epg: record(channels, NOON, NOON + HOUR),
    isGuideLoading: false,
  }));
  const nowAndNext = isUpdating ? NOTHING_KNOWN : known;
  const collections = useContext(contexts.IPTVCollectionsContext);
  const playback = { currentStream: null, playStream };
  const parental = useContext(contexts.IPTVParentalContext);
  return (
    <contexts.IPTVAppStateContext value={{ ...appState, isUpdating } as never}>
      <contexts.IPTVLibraryAccessContext value={access as never}>
        <contexts.IPTVGuideContext value={guideValue as never}>
          <contexts.IPTVEpgLibraryContext value={nowAndNext}>
            <contexts.IPTVCollectionsContext value={{ ...collections, favorites } as never}>
              <contexts.IPTVPlaybackContext value={playback as never}>
                <contexts.IPTVLibraryEditorContext value={{ revision: 1 } as never}>
                  <contexts.IPTVParentalContext
                    value={{ ...parental, isChannelLocked: () => false } as never}
                  >
                    {children}
                  </contexts.IPTVParentalContext>
                </contexts.IPTVLibraryEditorContext>
              </contexts.IPTVPlaybackContext>
            </contexts.IPTVCollectionsContext>
          </contexts.IPTVEpgLibraryContext>
        </contexts.IPTVGuideContext>
      </contexts.IPTVLibraryAccessContext>
    </contexts.IPTVAppStateContext>
  );
}

let chooseProvider = () => {};

function Guide() {
  const [choices, setChoices] = useState(0);
  chooseProvider = () => setChoices(choices + 1);
  return (
    <LiveTVFlow
      forcedViewMode="epg"
      initialSelectedGroup="News"
      isActive
      onReturnToSidebar={() => {}}
      onSelectedGroupChange={() => {}}
      returnTab="channels"
      tvSelectSuppressionKey={choices}
    />
  );
}
const ROUTES = [
  { name: 'Home', component: Guide },
  { name: 'Player', component: () => <Pressable accessibilityLabel="player" hasTVPreferredFocus /> },
];

const press = (...keys: string[]) => {
  for (const key of keys) pressRemoteKey(key);
};
const passTo = (timeMs: number) => {
  vi.setSystemTime(timeMs);
  flushSync(() => void document.dispatchEvent(new Event('visibilitychange')));
};
/** Without the times, which follow the place where the test runs. */
const focused = () => document.activeElement?.ariaLabel?.replace(/, from.*/, '');
const has = (name: string) => expect.poll(focused).toBe(name);

/** There are pages of channels to load on the way. */
const PATIENTLY = { interval: 10, timeout: 30_000 };

const page = document.createElement('div');
page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
let root: Root;
beforeEach(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: NOON + 10 * MINUTE });
  channels = structuredClone(CHANNELS);
  readingTakesMs = 0;
  readingFails = false;
  failedReadings = 0;
  playStream.mockClear();
  resetTvFocusMemory();
  document.body.append(page);
  root = createRoot(page);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
        <GuideStage>
          <NavigationStack routes={ROUTES} />
        </GuideStage>
      </ShellStage>,
    ),
  );
  await vi.waitFor(() => {
    if (!focused()?.includes('News 1')) press('ArrowDown');
    expect(focused()).toBe('News 1, 12 h');
  }, PATIENTLY);
});
afterEach(() => {
  root.unmount();
  page.remove();
  vi.useRealTimers();
});

const chooseSport = async () => {
  press('ArrowLeft', 'ArrowLeft', 'ArrowLeft');
  await has('Select category News');
  press('ArrowDown', 'Enter');
  await has('Sport 3, 12 h');
};

test('left leads to the channel and on to the categories; another one begins with what is on', async () => {
  press('ArrowLeft', 'ArrowLeft');
  expect(focused()).toBe('Channel: News 1');
  press('ArrowLeft');
  await has('Select category News');
  press('ArrowDown', 'Enter');
  await has('Sport 3, 12 h');
  press('ArrowUp');
  expect(focused(), 'nothing is known of it').toBe('Channel: Sport 2');

  press('ArrowUp', 'ArrowUp', 'ArrowLeft');
  await has('Select category Sport');
  press('Escape');
  await has('Channel: Sport 1');
  press('ArrowDown', 'ArrowDown');
  expect(focused()).toBe('Sport 3, 12 h');
});

test('the press that chose another provider in the sidebar plays nothing; a later one does', async () => {
  press('ArrowLeft', 'ArrowLeft');
  expect(focused()).toBe('Channel: News 1');
  const play = () => {
    press('Enter');
    expect(playStream).toHaveBeenCalled();
  };
  await vi.waitFor(play, PATIENTLY);
  playStream.mockClear();
  flushSync(chooseProvider);
  press('Enter');
  expect(playStream).not.toHaveBeenCalled();
  await vi.waitFor(play, PATIENTLY);
});

test('until a new guide has been read, rows keep their programmes, and of a channel without any nothing is said', async () => {
  await chooseSport();
  const text = () => document.body.textContent;
  await expect.poll(text).toContain('No EPG data');
  expect(text()).toContain('14 h');
  readingTakesMs = 1500;
  publishGuide(NOON + 24 * HOUR);
  await expect.poll(text).toContain('Loading EPG');
  expect(text()).not.toContain('No EPG data');
  expect(text()).toContain('14 h');
  readingTakesMs = 0;
  await expect.poll(text).toContain('No EPG data');

  readingFails = true;
  publishGuide(NOON + 24 * HOUR);
  await expect.poll(() => failedReadings).toBeGreaterThan(0);
  // The next try may be minutes away.
  await expect.poll(text).not.toContain('Loading EPG');
  readingFails = false;
  publishGuide(NOON + 24 * HOUR);
  await expect.poll(text).toContain('14 h');
});

test('a new guide leads back to now, what comes of more channels does not', async () => {
  await chooseSport();
  press('ArrowRight', 'ArrowRight', 'ArrowRight');
  expect(focused()).toBe('Sport 3, 15 h');
  await expect.poll(() => document.body.textContent).toMatch(/Next: [^-]+- 16 h/);
  growGuide(NOON + 36 * HOUR);
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect(focused()).toBe('Sport 3, 15 h');
  publishGuide(NOON + 48 * HOUR);
  await has('Sport 3, 12 h');

  press('ArrowLeft', 'ArrowLeft', 'ArrowLeft');
  await has('Select category Sport');
  press('ArrowUp', 'Enter');
  await has('News 1, 12 h');
  press('ArrowRight', 'ArrowRight', 'ArrowRight');
  await vi.waitFor(() => {
    press('PageDown');
    expect(focused()).toBe('News 260, 15 h');
  }, PATIENTLY);
  // Slow providers are asked for these first.
  await expect.poll(() => [rowsInView()[0], rowsInView().at(-1)]).toEqual([false, true]);
});

test('favourites alone are looked for on all pages, and a category without any is no dead end', async () => {
  press('ArrowRight', 'ArrowRight', 'ArrowRight', 'PageDown');
  const button = () => document.querySelector<HTMLElement>('[aria-label="Favorites only"]');
  button()?.click();
  const rows = () => [...document.querySelectorAll('[aria-label^="Channel: "]')].map((row) => row.ariaLabel);
  await expect.poll(rows).toEqual(['Channel: News 2, Favorite', 'Channel: News 230, Favorite']);
  press('ArrowDown', 'ArrowDown');
  expect(focused()).toBe('News 230, 15 h');
  press('PageUp');
  await has('News 2, 15 h');

  press(...Array(6).fill('ArrowLeft'));
  await has('Select category News');
  press('ArrowDown', 'Enter');
  await has('EPG grid view');
  await expect.poll(() => document.body.textContent).toContain('No channels available in this category');
  press('ArrowDown', 'ArrowLeft');
  await has('Select category Sport');
  press('ArrowUp', 'Enter');
  await has('News 2, 12 h');
  button()?.click();
  await has('Favorites only');
  await expect.poll(rows).toContain('Channel: News 3');
  press('ArrowDown');
  expect(focused()).toBe('News 2, 12 h');
});

test('nothing lies beside the last button above the hours but the small player', async () => {
  document.querySelector<HTMLElement>('[aria-label="Favorites only"]')?.focus();
  press('ArrowRight');
  expect(focused()).toBe('Favorites only');
  const small = document.createElement('div');
  const smallRoot = createRoot(document.body.appendChild(small));
  onTestFinished(() => {
    playerPresentation.dispatch({ type: 'stop' });
    smallRoot.unmount();
    small.remove();
  });
  const place = { position: 'fixed', left: 1000, top: 400, width: 80, height: 80 } as const;
  flushSync(() =>
    smallRoot.render(
      <Pressable ref={miniPlayerFocusTarget.set} accessibilityLabel="small player" style={place as object} />,
    ),
  );
  playerPresentation.dispatch({ type: 'open', params: {} });
  flushSync(() => playerPresentation.dispatch({ type: 'minimize' }));
  press('ArrowRight');
  await has('small player');
});

test('while a library loads that knows nothing yet of what is on, the buttons have the focus', async () => {
  press('ArrowDown');
  expect(focused()).toBe('News 2, 12 h');
  loadLibrary(true);
  await has('Now Playing');
  expect(document.body.textContent).toContain('Loading EPG');
  loadLibrary(false);
  await has('News 2, 12 h');
  press('ArrowUp');
  expect(focused()).toBe('News 1, 12 h');
});

test('after two hours in the player the remote is on what runs by then', async () => {
  const openedAt = Date.now();
  rootNavigation.navigate('Player');
  await has('player');
  passTo(openedAt + 2 * HOUR);
  press('Escape');
  await has('News 1, 14 h');
});

test('a guide that is left open goes on with the clock: a press would play the evening before', async () => {
  const openedAt = Date.now();
  press('ArrowRight', 'ArrowRight');
  expect(focused()).toBe('News 1, 14 h');
  passTo(openedAt + 30 * MINUTE);
  expect(focused(), 'somebody may still look at it').toBe('News 1, 14 h');
  passTo(openedAt + 50 * MINUTE);
  document.activeElement?.dispatchEvent(new WheelEvent('wheel', { bubbles: true, deltaY: 9 }));
  passTo(openedAt + 80 * MINUTE);
  expect(focused(), 'two fingers have moved it').toBe('News 1, 14 h');
  passTo(openedAt + 8 * HOUR);
  await has('News 1, 20 h');

  const day = openedAt + 40 * 24 * HOUR;
  passTo(day);
  publishGuide(day + 24 * HOUR);
  await has('News 1, 12 h');
  press('ArrowRight');
  await has('News 1, 13 h');
});

test('a guide that begins with what comes next does not say that it is on', async () => {
  press('ArrowRight');
  expect(focused()).toBe('News 1, 13 h');
  publishGuide(NOON + 20 * HOUR, NOON + HOUR);
  await has('News 1, 12 h');
  expect(document.activeElement?.ariaLabel).toMatch(/live now$/);
});

const letGuideRunOut = async () => {
  publishGuide(NOON - 2 * HOUR);
  await has('News 1, 9 h');
};

test('a guide that has run out stands at its last programme', async () => {
  await letGuideRunOut();
  expect(document.activeElement?.ariaLabel).toMatch(/live now$/);
});

test('what a portal told for yesterday is no guide that has run out: today comes while somebody looks at it', async () => {
  await letGuideRunOut();
  for (const channel of channels) channel.playbackLocator = { source: 'stalker-api' } as never;
  publishGuide(NOON - 8 * HOUR);
  await has('News 1, 12 h');
  for (const channel of channels) channel.playbackLocator = undefined;
  await letGuideRunOut();
});

test('recordings alone are no guide that has run out: whoever looks through them stays there', async () => {
  await letGuideRunOut();
  for (const channel of channels) channel.tvArchive = 1;
  publishGuide(NOON);
  await has('News 1, 12 h');
  press('ArrowLeft');
  await has('News 1, 11 h');
  for (const minutes of [5, 10]) {
    publishGuide(NOON + minutes * MINUTE);
    await new Promise((resolve) => setTimeout(resolve, 100));
    expect(focused()).toBe('News 1, 11 h');
  }
});
