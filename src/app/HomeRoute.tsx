import { lazyComponent } from '../core/lazyComponent';
import { FavoritesTab } from '../screens/collections/FavoritesTab';
import { RecentTab } from '../screens/collections/RecentTab';
import { HomeDashboard } from '../screens/home/HomeDashboard';
import { LiveTVFlow } from '../screens/live/LiveTVFlow';
import { MoviesTab, SeriesTab } from '../screens/posters/PosterTab';
import { type HomeParts, HomePartsContext } from '../screens/shell/HomeParts';
import { HomeScreenTV } from '../screens/shell/HomeScreenTV';

const parts: HomeParts = {
  // With a provider there is nothing to welcome.
  welcome: lazyComponent(async () => (await import('../screens/welcome/WelcomeScreen')).WelcomeScreen),
  tabs: {
    home: HomeDashboard,
    channels: LiveTVFlow,
    movies: MoviesTab,
    series: SeriesTab,
    favorites: FavoritesTab,
    recent: RecentTab,
    search: lazyComponent(async () => (await import('../screens/search/SearchTab')).SearchTab),
    settings: lazyComponent(
      async () => (await import('../screens/settings/SettingsScreenBase')).SettingsScreenBase,
    ),
  },
};

/** The home screen with the screens that it frames. */
export function HomeRoute() {
  return (
    <HomePartsContext value={parts}>
      <HomeScreenTV />
    </HomePartsContext>
  );
}
