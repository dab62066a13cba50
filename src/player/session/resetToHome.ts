import { rootNavigation } from '../../ui/ui';

/** Leaves nothing but the home screen, if this route is still the one on top. */
export function resetToHome(fromRouteKey: string | undefined): void {
  if (!rootNavigation.isReady() || rootNavigation.getCurrentRoute()?.key !== fromRouteKey) return;
  const home = rootNavigation.getRootState().routes.find(({ name }) => name === 'Home');
  rootNavigation.resetRoot({ index: 0, routes: [home ?? { name: 'Home' }] });
}
