/*
 * Sends a run of back presses to the home screen on a simulated television and checks which of
 * them load a provider, do nothing or raise the question before closing. `Stage` holds the loading
 * flag and the current profile in React state, and the test changes them from outside through
 * `change`. Time is a mocked clock that `pressAfter` moves, so the gaps between presses are exact.
 * Each press builds on those before it, so their order matters.
 */
import { useState } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { ProviderProfile } from '../../core/providerProfile';
import type { IPTVAppStateValue, IPTVProfilesValue } from '../../state/contexts/contextValues';

const close = vi.fn(async () => {});
// Has to run before the modules below load, since code that picks its styles by platform does so
// once, on load. Static imports would be evaluated ahead of this call, hence the awaited ones.
installShellDevice(androidTv(), { appWindow: { close } });
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const { clock } = await import('../../native/clock');
const contexts = await import('../../state/contexts/iptvContexts');
const { NavigationStack, Pressable, pressRemoteKey } = await import('../../ui/ui');
const { HomePartsContext } = await import('./HomeParts');
const { HomeScreenBase } = await import('./HomeScreenBase');

const PROFILES: ProviderProfile[] = [{ id: 'a', name: 'Home', type: 'm3u', url: 'http://one.tv/list' }];
const Tab = () => <Pressable accessibilityLabel="tile" style={{ width: 9, height: 9 }} />;
const parts = {
  welcome: () => <Pressable accessibilityLabel="Add New Provider" hasTVPreferredFocus />,
  tabs: {
    home: Tab,
    channels: Tab,
    movies: Tab,
    series: Tab,
    favorites: Tab,
    recent: Tab,
    search: Tab,
    settings: Tab,
  },
};
const ROUTES = [{ name: 'Home', component: () => <HomeScreenBase surface="tv" /> }];

/**
 * Set at each render of `Stage`, so it can be called only after the first one.
 */
let change: (next: { isLoading?: boolean; currentProfile?: ProviderProfile | null }) => void;
const loaded: string[] = [];

/** A load of a provider takes until the test ends it. */
function Stage() {
  const [state, setState] = useState({ isLoading: false, currentProfile: PROFILES[0] ?? null });
  // `flushSync` commits the change before the call returns, so the next key press meets the new
  // state. Keys left out keep their values.
  change = (next) => flushSync(() => setState((now) => ({ ...now, ...next })));
  const appState = {
    ...state,
    isInitializing: false,
    hasCheckedOnStartup: false,
    setHasCheckedOnStartup() {},
  };
  const profiles = {
    profiles: PROFILES,
    currentProfile: state.currentProfile,
    isAllProvidersScope: false,
    libraryScope: { type: 'profile', profileId: 'a' },
    // The promise resolves at once but the flag stays up, so the screen remains loading until the
    // test lowers it.
    async loadProfile({ id }: ProviderProfile) {
      loaded.push(id);
      setState((now) => ({ ...now, isLoading: true }));
      return { refreshFailed: false };
    },
  } as Partial<IPTVProfilesValue> as IPTVProfilesValue;
  return (
    <ShellStage appState={appState as Partial<IPTVAppStateValue>} profiles={PROFILES}>
      <contexts.IPTVProfilesContext value={profiles}>
        <contexts.IPTVLibraryAdultContentContext value={{ hasAdultContent: false } as never}>
          <HomePartsContext value={parts as never}>
            <NavigationStack routes={ROUTES} />
          </HomePartsContext>
        </contexts.IPTVLibraryAdultContentContext>
      </contexts.IPTVProfilesContext>
    </ShellStage>
  );
}

test('whoever presses back too often on the list of providers is asked before the app closes', async () => {
  // The question is raised only where `fillsScreen()` holds, and no test window is smaller than a
  // screen of 1 by 1.
  vi.spyOn(screen, 'width', 'get').mockReturnValue(1);
  vi.spyOn(screen, 'height', 'get').mockReturnValue(1);
  let now = 0;
  vi.spyOn(clock, 'monotonicNow').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  onTestFinished(() => root.unmount());
  flushSync(() => root.render(<Stage />));
  const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
  const pressAfter = (ms: number, key = 'Escape') => {
    now += ms;
    pressRemoteKey(key);
  };
  const question = () => document.querySelector('[role=alertdialog]');
  await expect.poll(focused).toBe('Home');

  change({ currentProfile: null });
  await expect.poll(focused).toBe('Add New Provider');
  // At 5000 no press came before, so this one is not hurried and goes back into the provider.
  pressAfter(5_000);
  expect(loaded).toEqual(['a']);
  pressAfter(400);
  // At 6300 it is 1300 after the first press but 900 after the latest. Each press restarts the
  // 1000 ms, so this one is swallowed too.
  pressAfter(900);
  expect([question(), close.mock.calls.length]).toEqual([null, 0]);
  // At 8300 the gap is 2000 and the load leaves nowhere to go back to, so the question appears.
  pressAfter(2_000);
  await expect.poll(focused).toBe('Cancel');
  pressAfter(100);
  await expect.poll(question).toBeNull();
  change({ isLoading: false });
  await expect.poll(focused).toBe('Add New Provider');
  // At 8500 it is at most 200 after the last press that counted, hence still hurried.
  pressAfter(100);
  pressAfter(2_000);
  await expect.poll(focused).toBe('Cancel');
  expect([loaded, close.mock.calls.length]).toEqual([['a'], 0]);
  // Moves from Cancel to the button that closes the app, which Enter then presses.
  pressAfter(100, 'ArrowRight');
  pressAfter(100, 'Enter');
  await expect.poll(() => close.mock.calls.length).toBe(1);
});
