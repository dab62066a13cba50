import { lazyComponent } from '../core/lazyComponent';
import { PlayerSessionRoute } from '../player/session/PlayerSessionRoute';
import { providerSyncPlatform } from '../sync/cloud/googleDriveProviderSyncRuntime';
import type { NavigationStackProps } from '../ui/ui';
import { HomeRoute } from './HomeRoute';
import { withScreenBoundary } from './withScreenBoundary';

const PinSetupScreenTV = lazyComponent(
  async () => (await import('../screens/settings/pin/PinSetupScreenTV')).PinSetupScreenTV,
);

const LibrarySortScreen = lazyComponent(
  async () => (await import('../editor/order/LibrarySortScreen')).LibrarySortScreen,
);

const ProviderSyncScreen = lazyComponent(async () => {
  const { ProviderSyncScreenTV } = await import('../sync/screen/ProviderSyncScreenTV');
  return () => <ProviderSyncScreenTV runtime={providerSyncPlatform} />;
});

const MediaInfoScreenTV = lazyComponent(
  async () => (await import('../screens/details/MediaInfoScreen')).MediaInfoScreenTV,
);

const SeasonScreenTV = lazyComponent(
  async () => (await import('../screens/details/SeasonScreen')).SeasonScreenTV,
);

const EpisodeScreenTV = lazyComponent(
  async () => (await import('../screens/details/EpisodeScreen')).EpisodeScreenTV,
);

const SearchScreenTV = lazyComponent(async () => {
  const { SearchScreenTVSurface } = await import('../screens/search/SearchScreenTVSurface');
  return () => <SearchScreenTVSurface isActive onReturnToSidebar={() => {}} />;
});

/** The first one is what the app starts with; the others load after it. */
export const routes: NavigationStackProps['routes'] = [
  { name: 'Home', component: HomeRoute },
  { name: 'Player', component: PlayerSessionRoute },
  { name: 'Season', component: SeasonScreenTV },
  { name: 'Episode', component: EpisodeScreenTV },
  { name: 'PinSetup', component: PinSetupScreenTV },
  { name: 'Search', component: SearchScreenTV },
  { name: 'ProviderSync', component: ProviderSyncScreen },
  { name: 'MediaInfo', component: MediaInfoScreenTV },
  { name: 'LibrarySort', component: LibrarySortScreen },
].map(({ name, component }) => ({ name, component: withScreenBoundary(component) }));
