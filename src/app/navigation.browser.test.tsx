import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { androidTv } from '../../tests/androidTv';
import { installShellDevice } from '../../tests/stage/installShellDevice';
import type { LibraryChannel } from '../library/libraryTypes';
import type { IPTVCollectionsValue, IPTVLibraryAccessValue } from '../state/contexts/contextValues';

let openLink = (_url: string) => {};
const link = (kind: string, id: string) => `de.orvani.redizevodeziz://top-shelf?kind=${kind}&id=${id}`;
installShellDevice(androidTv(), {
  links: {
    getInitialUrl: async () => link('favorite', 'film'),
    subscribe(run) {
      openLink = run;
      return () => {};
    },
  },
});
const { ThemeProvider } = await import('../core/theme/ThemeProvider');
const { NavigationStack, Pressable, pressRemoteKey, rootNavigation } = await import('../ui/ui');
const {
  IPTVCollectionsContext,
  IPTVGuideContext,
  IPTVLibraryAccessContext,
  IPTVPlaybackContext,
  IPTVProviderDataActionsContext,
} = await import('../state/contexts/iptvContexts');
const { splash } = await import('../native/splash');
const { ErrorBoundary } = await import('./ErrorBoundary');
const { TopShelfDeepLinkHandler } = await import('./TopShelfDeepLinkHandler');
const { withScreenBoundary } = await import('./withScreenBoundary');

const page = document.body.appendChild(document.createElement('div'));
page.style.cssText = 'display: flex; height: 600px; position: relative';
let root: Root;
beforeEach(() => {
  root = createRoot(page, { onCaughtError() {} });
});
afterEach(() => {
  root.unmount();
  splash.hide();
  vi.restoreAllMocks();
});
const route = () => {
  const { name, params } = rootNavigation.getCurrentRoute() ?? {};
  return [name, params];
};

let isBroken = false;
function Details() {
  if (isBroken) throw new Error('Request to http://alice:s3cret@host.example/live/alice/s3cret/1.ts failed');
  return <Pressable hasTVPreferredFocus testID="mended" />;
}

test('a screen that fails shows no login, tries again, and can be left for home', async () => {
  isBroken = true;
  const routes = [
    { name: 'Home', component: () => <Pressable hasTVPreferredFocus testID="home" /> },
    { name: 'Details', component: withScreenBoundary(Details) },
  ];
  const logged = vi.spyOn(console, 'error').mockReturnValue();
  flushSync(() =>
    root.render(
      <ThemeProvider>
        <NavigationStack routes={routes} />
      </ThemeProvider>,
    ),
  );
  const focused = () => {
    const { dataset, ariaLabel } = document.activeElement as HTMLElement;
    return dataset.testid ?? ariaLabel;
  };
  await expect.poll(focused).toBe('home');
  rootNavigation.navigate('Details');
  await expect.poll(focused).toBe('Try again');
  expect(page.textContent).toContain('Request to http://***/live/***/***/1.ts failed');
  pressRemoteKey('Enter');
  await expect.poll(focused).toBe('Try again');
  expect(logged.mock.calls.map(([what]) => what)).toEqual(['Uncaught error:', 'Uncaught error:']);
  expect(String(logged.mock.calls)).not.toContain('s3cret');

  pressRemoteKey('ArrowRight');
  pressRemoteKey('Enter');
  await expect.poll(focused).toBe('home');
  expect(rootNavigation.getRootState().routes).toHaveLength(1);

  rootNavigation.navigate('Details');
  await expect.poll(focused).toBe('Try again');
  isBroken = false;
  pressRemoteKey('Enter');
  await expect.poll(focused).toBe('mended');
});

test('what fails before the first screen is not hidden by the splash', async () => {
  isBroken = true;
  vi.spyOn(console, 'error').mockImplementation(() => {
    throw new Error('Nor can it be printed');
  });
  splash.hold({ picture: '', pictureSize: 1, backgroundColor: 'black' });
  root.render(
    <ThemeProvider>
      <ErrorBoundary>
        <Details />
      </ErrorBoundary>
    </ThemeProvider>,
  );
  await expect.poll(() => page.textContent).toContain('Try again');
  expect(document.querySelector('[data-testid=splash]')).toBeNull();
});

test('a launcher link waits for its item, the newest one counts, and each is followed once', async () => {
  const played: string[] = [];
  const playStream = ({ name }: { name: string }) => {
    played.push(name);
    return true;
  };
  const routes = ['Home', 'Player', 'MediaInfo'].map((name) => ({ name, component: () => null }));
  const show = (
    favorites: object[],
    getChannelById: (id: string) => Promise<LibraryChannel | null>,
    navigationReady = true,
  ) =>
    flushSync(() =>
      root.render(
        <IPTVPlaybackContext value={{ playStream } as never}>
          <IPTVLibraryAccessContext
            value={
              { getChannelById, getMovieById: async () => null } as Partial<IPTVLibraryAccessValue> as never
            }
          >
            <IPTVCollectionsContext
              value={{ favorites, recentlyWatched: [] } as Partial<IPTVCollectionsValue> as never}
            >
              <IPTVGuideContext value={{} as never}>
                <IPTVProviderDataActionsContext value={{} as never}>
                  <TopShelfDeepLinkHandler navigationReady={navigationReady} />
                </IPTVProviderDataActionsContext>
              </IPTVGuideContext>
              <NavigationStack routes={routes} />
            </IPTVCollectionsContext>
          </IPTVLibraryAccessContext>
        </IPTVPlaybackContext>,
      ),
    );
  const film = { libraryKey: 'film', id: '7', type: 'vod', name: 'The Film', providerId: 'p' };
  const channel = (id: string) => ({ id, name: `Channel ${id}`, url: 'http://host/1.ts' }) as LibraryChannel;

  show([], async () => null);
  await new Promise((resolve) => setTimeout(resolve));
  expect(route(), 'nothing is loaded yet').toEqual(['Home', undefined]);
  show([film], async () => null);
  await expect
    .poll(route)
    .toEqual(['MediaInfo', { id: '7', type: 'vod', title: 'The Film', cover: undefined, providerId: 'p' }]);

  rootNavigation.navigate('Home');
  const lookups = new Map<string, (found: LibraryChannel) => void>();
  const slowly = (id: string) => new Promise<LibraryChannel>((resolve) => lookups.set(id, resolve));
  show([film], slowly);
  for (const id of ['first', 'second']) {
    openLink(link('live', id));
    await expect.poll(() => lookups.has(id)).toBe(true);
  }
  openLink('de.orvani.redizevodeziz://elsewhere?kind=live&id=third');
  for (const [id, answer] of lookups) answer(channel(id));
  await expect.poll(() => route()[0]).toBe('Player');
  expect(route()[1]).toMatchObject({ focusChannelId: 'second', returnTab: 'recent', returnScreen: 'Home' });
  show([film], async (id) => channel(id));
  expect(played).toEqual(['Channel second']);
});
