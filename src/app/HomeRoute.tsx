/*
 * Chooses the screens that the home screen frames and hands them down through a context, so that
 * HomeScreenTV need not import them. The welcome, search and settings screens are loaded by
 * dynamic imports, the other tabs together with this module. Welcome and settings also get their
 * sync part here, bound to the one sync platform.
 */
import { lazyComponent } from '../core/lazyComponent';
import { FavoritesListTVSurface } from '../screens/collections/FavoritesListTVSurface';
import { RecentlyWatchedListTVSurface } from '../screens/collections/RecentlyWatchedListTVSurface';
import { HomeDashboard } from '../screens/home/HomeDashboard';
import { LiveTVFlow } from '../screens/live/LiveTVFlow';
import { MovieListTVSurface, SeriesListTVSurface } from '../screens/posters/PosterTab';
import { type HomeParts, HomePartsContext } from '../screens/shell/HomeParts';
import { HomeScreenTV } from '../screens/shell/HomeScreenTV';
import { providerSyncPlatform } from '../sync/cloud/googleDriveProviderSyncRuntime';

/**
 * Built once for the module. Inside HomeRoute each render would make new lazy component types, and
 * React would unmount the screens and lose their state.
 */
const parts: HomeParts = {
  // With a provider there is nothing to welcome.
  welcome: lazyComponent(async () => {
    // Both modules are requested together, so the wait is that of the slower one and not the sum
    // of the two.
    const [{ WelcomeScreen }, { ProviderSyncWelcomeBase }] = await Promise.all([
      import('../screens/welcome/WelcomeScreen'),
      import('../sync/screen/ProviderSyncWelcomeBase'),
    ]);
    // Made once on loading: as the same element comes back on each render, React can skip the card
    // when only its parent has changed.
    const syncCard = <ProviderSyncWelcomeBase runtime={providerSyncPlatform} />;
    return () => <WelcomeScreen syncCard={syncCard} />;
  }),
  tabs: {
    home: HomeDashboard,
    channels: LiveTVFlow,
    movies: MovieListTVSurface,
    series: SeriesListTVSurface,
    favorites: FavoritesListTVSurface,
    recent: RecentlyWatchedListTVSurface,
    search: lazyComponent(
      async () => (await import('../screens/search/SearchScreenTVSurface')).SearchScreenTVSurface,
    ),
    settings: lazyComponent(async () => {
      const [{ SettingsScreenBase }, { SettingRow }, { ProviderSyncSettingsBase }] = await Promise.all([
        import('../screens/settings/SettingsScreenBase'),
        import('../screens/settings/SettingRow'),
        import('../sync/screen/ProviderSyncSettingsBase'),
      ]);
      // The settings screen's own row component is passed in, so the sync part need not import it.
      const syncRow = <ProviderSyncSettingsBase Row={SettingRow} runtime={providerSyncPlatform} />;
      // The tab's props go through untouched, and syncRow comes last so that none of them can
      // replace it.
      return (props) => <SettingsScreenBase {...props} syncRow={syncRow} />;
    }),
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
