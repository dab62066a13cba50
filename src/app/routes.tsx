import { lazyComponent } from '../core/lazyComponent';
import { PlayerRoute } from '../player/session/PlayerRoute';
import type { NavigationStackProps } from '../ui/ui';
import { EmptyScreen } from './EmptyScreen';
import { HomeRoute } from './HomeRoute';
import { withScreenBoundary } from './withScreenBoundary';

const PinSetupScreenTV = lazyComponent(
  async () => (await import('../screens/settings/pin/PinSetupScreenTV')).PinSetupScreenTV,
);

/** The first one is what the app starts with; the others load after it. */
export const routes: NavigationStackProps['routes'] = [
  { name: 'Home', component: HomeRoute },
  { name: 'Player', component: PlayerRoute },
  { name: 'Season', component: () => <EmptyScreen icon="video-library" titleKey="series" /> },
  { name: 'Episode', component: () => <EmptyScreen icon="video-library" titleKey="episode" /> },
  { name: 'PinSetup', component: PinSetupScreenTV },
  { name: 'Search', component: () => <EmptyScreen icon="search" titleKey="search" /> },
  { name: 'ProviderSync', component: () => <EmptyScreen icon="cloud-sync" titleKey="providerSync.title" /> },
  { name: 'MediaInfo', component: () => <EmptyScreen icon="info" titleKey="info" /> },
  { name: 'LibrarySort', component: () => <EmptyScreen icon="sort" titleKey="librarySort.title" /> },
].map(({ name, component }) => ({ name, component: withScreenBoundary(component) }));
