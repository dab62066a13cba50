import { flushSync } from 'react-dom';
import { createRoot } from 'react-dom/client';
import { expect, onTestFinished, test } from 'vitest';
import { androidTv } from '../../../tests/androidTv';
import { installShellDevice } from '../../../tests/stage/installShellDevice';
import type { ProviderProfile } from '../../core/providerProfile';
import { clock } from '../../native/clock';

installShellDevice(androidTv(), {});
const { ShellStage } = await import('../../../tests/stage/ShellStage');
const contexts = await import('../../state/contexts/iptvContexts');
const { NavigationStack, Pressable, pressRemoteKey, useNavigation } = await import('../../ui/ui');
const { HomePartsContext } = await import('./HomeParts');
const { HomeScreenBase } = await import('./HomeScreenBase');

const PROFILES: ProviderProfile[] = [{ id: 'a', name: 'Home', type: 'm3u', url: 'http://one.tv/list' }];
const APP_STATE = { isInitializing: false, hasCheckedOnStartup: false, setHasCheckedOnStartup() {} };
const Place = ({ name }: { name: string }) => (
  <Pressable accessibilityLabel={name} hasTVPreferredFocus style={{ width: 9, height: 9 }} />
);
const Tab = () => <Place name="tile" />;
const tabs = Object.fromEntries(
  ['home', 'channels', 'movies', 'series', 'favorites', 'recent', 'search', 'settings'].map((id) => [
    id,
    Tab,
  ]),
);

let open: (route: 'Player') => void;
function Home() {
  const navigation = useNavigation();
  open = (route) => navigation.navigate(route, {} as never);
  return <HomeScreenBase surface="tv" />;
}
const ROUTES = [
  { name: 'Home', component: Home },
  { name: 'Player', component: () => <Place name="film" /> },
  { name: 'PinSetup', component: () => <Place name="New PIN" /> },
];

const Stage = ({ hasAdultContent }: { hasAdultContent: boolean }) => (
  <ShellStage appState={APP_STATE} profiles={PROFILES}>
    <contexts.IPTVLibraryAdultContentContext value={{ hasAdultContent }}>
      <HomePartsContext value={{ welcome: Tab, tabs } as never}>
        <NavigationStack routes={ROUTES} />
      </HomePartsContext>
    </contexts.IPTVLibraryAdultContentContext>
  </ShellStage>
);

test('the first adult title of a refresh asks for a PIN once the film is left, not in the middle of it', async () => {
  const page = document.body.appendChild(document.createElement('div'));
  page.style.cssText = 'display: flex; width: 960px; height: 540px; position: relative';
  const root = createRoot(page);
  onTestFinished(() => root.unmount());
  const focused = () => document.activeElement?.ariaLabel ?? document.activeElement?.textContent;
  flushSync(() => root.render(<Stage hasAdultContent={false} />));
  await expect.poll(focused).toBe('tile');
  flushSync(() => open('Player'));
  await expect.poll(focused).toBe('film');

  flushSync(() => root.render(<Stage hasAdultContent />));
  await new Promise((resolve) => clock.nextFrame(() => resolve(null)));
  expect(focused()).toBe('film');
  pressRemoteKey('Escape');
  await expect.poll(focused).toBe('New PIN');
});
