import { createRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { ShellStageProps } from '../../../tests/stage/ShellStage';
import type { LiveTabSurfaceProps } from '../../browse/tabSurface';
import type { TvContentSurfaceHandle } from '../../tv/focus/TvContentSurfaceHandle';

installShellDevice(androidTv({ isTV: false, isAndroidTV: false, raw: {} }));
const { NavigationStack, rootNavigation } = await import('../../ui/ui');
const { LiveChannelRow, LiveRowHostContext } = await import('./LiveChannelRow');
const { LiveTVFlow } = await import('./LiveTVFlow');
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const contexts = await import('../../state/contexts/iptvContexts');

const CATEGORIES = ['News', 'Sport'].map((name) => ({
  categoryId: name,
  name,
  count: 1,
  providerId: 'tv',
  providerName: 'TV',
  kind: 'live',
  isAdult: false,
}));
const channelOf = (categoryId: string) => {
  const key = `tv:live:${categoryId}`;
  return { id: key, libraryKey: key, providerId: 'tv', name: `${categoryId} One`, categoryId };
};
const access = {
  activeProviderId: 'tv',
  listCategories: async () => CATEGORIES,
  queryLiveChannels: async ({ categoryId = '' }) => [channelOf(categoryId)],
  getChannelById: async (id: string) => channelOf(id.slice('tv:live:'.length)),
};
const guide = {
  epg: {},
  hasCatchup: () => false,
  loadEpgWindowForChannels: async () => ({}),
  getEpgBoundsForChannels: async () => null,
};

const played: string[] = [];
const playback = {
  currentStream: null,
  playStream({ id }: { id: string }) {
    played.push(id);
    return false;
  },
};
const parental = { isAdultUnlocked: false, isChannelLocked: () => false };

const handle = createRef<TvContentSurfaceHandle>();
let showGuide = () => {};
function Home() {
  const [forcedViewMode, setMode] = useState<LiveTabSurfaceProps['forcedViewMode']>('list');
  showGuide = () => setMode('epg');
  return (
    <LiveTVFlow
      ref={handle}
      forcedViewMode={forcedViewMode}
      initialSelectedGroup={undefined}
      isActive
      onReturnToSidebar={() => {}}
      onSelectedGroupChange={() => {}}
      returnTab="channels"
      tvSelectSuppressionKey={0}
    />
  );
}
const ROUTES = [{ name: 'Home', component: Home }];

const CATEGORY_LIST = 'Select category News';
const BACK_BAR = 'Go back to categories';
const isShown = (label: string) => document.querySelector(`[aria-label="${label}"]`) !== null;
const shows = (...labels: string[]) =>
  expect
    .poll(() => [CATEGORY_LIST, BACK_BAR, 'News One', 'Sport One', 'Channel: Sport One'].filter(isShown))
    .toEqual(labels);
const goBack = () => flushSync(() => handle.current?.closeTransientUi?.());

function showHome(library: object = access, appState?: ShellStageProps['appState']) {
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'display: flex; position: fixed; inset: 0';
  const root = createRoot(frame);
  flushSync(() =>
    root.render(
      <ShellStage appState={appState} profiles={[{ id: 'tv', name: 'TV', type: 'm3u' }]}>
        <contexts.IPTVLibraryAccessContext value={library as never}>
          <contexts.IPTVGuideContext value={guide as never}>
            <contexts.IPTVPlaybackContext value={playback as never}>
              <contexts.IPTVParentalContext value={parental as never}>
                <contexts.IPTVLibraryEditorContext value={{ revision: 1 } as never}>
                  <NavigationStack routes={ROUTES} />
                </contexts.IPTVLibraryEditorContext>
              </contexts.IPTVParentalContext>
            </contexts.IPTVPlaybackContext>
          </contexts.IPTVGuideContext>
        </contexts.IPTVLibraryAccessContext>
      </ShellStage>,
    ),
  );
  return () => {
    root.unmount();
    frame.remove();
  };
}

test('on a phone the categories and their channels take turns; a wide one has room for both', async () => {
  await page.viewport(400, 800);
  const close = showHome();
  await shows(CATEGORY_LIST);
  await page.getByLabelText(CATEGORY_LIST).click();
  await shows(BACK_BAR, 'News One');
  expect(goBack()).toBe(true);
  await shows(CATEGORY_LIST);
  expect(goBack(), 'the home screen goes on').toBe(false);

  rootNavigation.navigate('Home', { returnGroupId: 'News', focusChannelId: 'tv:live:Sport' });
  await shows(BACK_BAR, 'Sport One');
  await page.viewport(700, 800);
  await shows(CATEGORY_LIST, 'Sport One');

  flushSync(() => showGuide());
  await shows(BACK_BAR, 'Channel: Sport One');
  await page.getByLabelText('Sport One. No EPG data').click();
  expect(played, 'nothing is known of what is on').toEqual(['tv:live:Sport']);
  await page.viewport(800, 400);
  await shows('Channel: Sport One');
  expect(goBack()).toBe(true);
  await shows(CATEGORY_LIST);
  close();
});

test('a guide that was moved by hand stays there while it is used, and goes on with the clock once it was left open', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2025, 5, 2, 12, 10) });
  onTestFinished(() => void vi.useRealTimers());
  await page.viewport(400, 800);
  onTestFinished(showHome());
  await shows(CATEGORY_LIST);
  await page.getByLabelText('Select category Sport').click();
  await shows(BACK_BAR, 'Sport One');
  flushSync(() => showGuide());
  await shows(BACK_BAR, 'Channel: Sport One');
  const lookOf = (jump: string) =>
    getComputedStyle(document.querySelector(`[aria-label="${jump}"]`)!).backgroundColor;
  const isAt = (jump: string) => lookOf(jump) !== lookOf('+2h');
  const pass = (minutes: number) => {
    vi.setSystemTime(Date.now() + minutes * 60_000);
    flushSync(() => void document.dispatchEvent(new Event('visibilitychange')));
  };
  await page.getByLabelText('Evening').click();
  for (const minutes of [40, 40]) {
    pass(minutes);
    expect(isAt('Evening')).toBe(true);
    const channel = document.querySelector('[aria-label="Channel: Sport One"]');
    channel?.dispatchEvent(new WheelEvent('wheel', { bubbles: true, deltaX: 50 }));
  }
  pass(8 * 60);
  await expect.poll(() => isAt('Now Playing')).toBe(true);
});

test('on a phone without categories something says why', async () => {
  await page.viewport(400, 800);
  const nothing = { ...access, listCategories: async () => [] };
  const placeholders = () =>
    [...document.querySelectorAll<HTMLElement>('div')].filter(({ offsetHeight }) => offsetHeight === 72)
      .length;
  const closeLoading = showHome(nothing, { isLoading: true });
  await expect.poll(placeholders).toBe(3);
  closeLoading();
  const close = showHome(nothing);
  await expect.element(page.getByText('No channels available')).toBeVisible();
  await shows();
  expect(goBack(), 'the home screen goes on').toBe(false);
  close();
});

const ROW = {
  id: '1',
  number: 1,
  hasCatchup: false,
  isAdult: false,
  isFavorite: false,
  isPlaying: false,
  metrics: {
    channelRowHeight: 64,
    channelPaddingVertical: 8,
    logoWidth: 42,
    logoHeight: 30,
  },
};

test('the list says that the programmes may still come while the guide loads', async () => {
  const frame = document.body.appendChild(document.createElement('div'));
  const root = createRoot(frame);
  const textWhile = (isGuideLoading: boolean) => {
    flushSync(() =>
      root.render(
        <ShellStage profiles={[]}>
          <contexts.IPTVEpgLibraryContext value={{ epg: {}, isGuideLoading }}>
            <LiveRowHostContext value={{ getRefCallback: () => () => {} } as never}>
              <LiveChannelRow {...ROW} name="One" />
            </LiveRowHostContext>
          </contexts.IPTVEpgLibraryContext>
        </ShellStage>,
      ),
    );
    return frame.textContent;
  };
  await expect.poll(() => textWhile(true)).toContain('Loading EPG');
  expect(textWhile(false)).toContain('No EPG data');
  root.unmount();
});

test('the name of a channel has room before that of its provider', async () => {
  const frame = document.body.appendChild(document.createElement('div'));
  frame.style.cssText = 'display: flex; flex-direction: column; width: 360px';
  const root = createRoot(frame);
  flushSync(() =>
    root.render(
      <ShellStage profiles={[]}>
        <LiveRowHostContext value={{ getRefCallback: () => () => {} } as never}>
          <LiveChannelRow
            {...ROW}
            name="Bundesliga Konferenz 1"
            programEnd={2}
            programStart={1}
            programTitle="Bayern - Dortmund"
            providerName="Television of the house"
          />
        </LiveRowHostContext>
      </ShellStage>,
    ),
  );
  const name = page.getByText('Bundesliga Konferenz 1', { exact: true });
  await expect.element(name).toBeVisible();
  const { scrollWidth, clientWidth } = name.element();
  expect(scrollWidth, 'nothing of it is cut off').toBe(clientWidth);
  await expect.element(page.getByText('Television of the house')).toBeVisible();
  root.unmount();
});
