import type { ReactNode } from 'react';
import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, test, vi } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import { IDLE_LIBRARY_LOAD_STATUS, type LibraryLoadStatus } from '../../providers/libraryLoadStatus';
import { IDLE_LIBRARY_REFRESH_STATUS } from '../../state/loadStatus/libraryRefreshStatus';

installShellDevice(androidTv());
const { translationService } = await import('../../core/i18n/translationService');
const { SUPPORTED_LOCALES } = await import('../../core/i18n/resources');
const { LibraryLoadIndicator } = await import('./LibraryLoadIndicator');
const { LibraryRefreshBanner } = await import('./LibraryRefreshBanner');
const { HomeScreenBase } = await import('./HomeScreenBase');
const { IPTVLibraryAdultContentContext } = await import('../../state/contexts/iptvContexts');
const { NavigationStack } = await import('../../ui/ui');
const { ShellStage } = await import('../../../tests/stage/ShellStage');

function show(element: ReactNode): () => string {
  const page = document.createElement('div');
  flushSync(() => createRoot(page).render(element));
  return () => [...page.querySelectorAll('[dir=auto]')].map(({ textContent }) => textContent).join(' | ');
}
const load: LibraryLoadStatus = { ...IDLE_LIBRARY_LOAD_STATUS, isActive: true, phase: 'epg', progress: 0.3 };

test('the load panel shows the step when it is known, and what has been found', () => {
  const counts = { channels: 2, movies: 0, series: 1 };
  expect([
    show(<LibraryLoadIndicator status={{ ...load, progress: 1.2 }} />)(),
    show(<LibraryLoadIndicator status={{ ...load, profileName: 'North', counts, stepProgress: 0.5 }} />)(),
  ]).toEqual([
    'Loading provider | Loading TV guide... | Counting channels, movies and series... | Progress | 100%',
    'Loading North | Loading TV guide... | 2 channels, 0 movies and 1 series are loading | Current step | 50%',
  ]);
});

test('a start says nothing of a load: the library is there', async () => {
  const routes = [{ name: 'Home', component: () => <HomeScreenBase surface="tv" /> }];
  const home = (isInitializing: boolean) => (
    <ShellStage appState={{ isInitializing, isLoading: true, libraryLoadStatus: load }} profiles={[]}>
      <IPTVLibraryAdultContentContext value={{ hasAdultContent: false }}>
        <NavigationStack routes={routes} />
      </IPTVLibraryAdultContentContext>
    </ShellStage>
  );
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const page = document.createElement('div');
  const root = createRoot(page);
  const showLater = async (isInitializing: boolean, ms: number) => {
    flushSync(() => root.render(home(isInitializing)));
    await vi.waitFor(() => expect(vi.getTimerCount()).toBeGreaterThan(0));
    flushSync(() => vi.advanceTimersByTime(ms));
    return [page.textContent?.slice(0, 16), page.querySelector('[role=progressbar]') !== null];
  };
  expect([await showLater(true, 2000), await showLater(true, 2000), await showLater(false, 600)]).toEqual([
    ['', false],
    ['', true],
    ['Loading provider', true],
  ]);
  root.unmount();
  vi.useRealTimers();
});

const failure = { ...IDLE_LIBRARY_REFRESH_STATUS, isVisible: true, phase: 'error' as const, progress: 0.65 };

test.each(SUPPORTED_LOCALES)('the strip has room for the words of a failure (%s)', async (language) => {
  await translationService.changeLanguage(language);
  const page = document.body.appendChild(document.createElement('div'));
  const root = createRoot(page);
  flushSync(() => root.render(<LibraryRefreshBanner status={failure} />));
  const label = () => page.querySelector('[dir=auto]');
  await expect.poll(label).not.toBeNull();
  const { scrollWidth, clientWidth, scrollHeight, clientHeight } = label() as Element;
  expect([scrollWidth, scrollHeight]).toEqual([clientWidth, clientHeight]);
  root.unmount();
  await translationService.changeLanguage('en');
});

test('the strip shows a load that takes long before the refresh, at the farther of both', async () => {
  const textOfStrip = show(<LibraryRefreshBanner status={failure} />);
  const textOfBoth = show(<LibraryRefreshBanner status={failure} loadStatus={load} />);
  expect([textOfStrip(), textOfBoth()], 'not for a moment').toEqual(['', '']);
  await expect.poll(textOfStrip).toBe('Update failed. Existing data stays active. | 65%');
  await expect.poll(textOfBoth).toBe('Loading TV guide... | 65%');
});
