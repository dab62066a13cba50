import {
  createContext,
  type EffectCallback,
  useContext,
  useEffect,
  useEffectEvent,
  useInsertionEffect,
  useSyncExternalStore,
} from 'react';
import { navigationStore } from './NavigationStore';
import { createScreenNavigation, type ScreenNavigation } from './ScreenNavigation';
import type { Route } from './stackState';

export interface RouteScopeValue {
  route: Route;
  navigation: ScreenNavigation;
}

/** The route that a component stands in; views beside the stack have none. */
export const RouteContext = createContext<RouteScopeValue | null>(null);

const topNavigation = createScreenNavigation();

/** Draws the component again only when what it reads has changed: most of a covered screen does not care what is on top. */
const useTop = <T>(read: (top: Route | undefined) => T): T =>
  useSyncExternalStore(navigationStore.onDraw, () => read(navigationStore.state.routes.at(-1)));

export function useNavigation(): ScreenNavigation {
  return useContext(RouteContext)?.navigation ?? topNavigation;
}

export function useRoute(): Route {
  const scope = useContext(RouteContext);
  const route = useTop((top) => scope?.route ?? top);
  if (!route) throw new Error('useRoute was called before the stack was mounted');
  return route;
}

/** Whether this route is on top. */
export function useIsFocused(): boolean {
  const scope = useContext(RouteContext);
  return useTop((top) => !scope || scope.route.key === top?.key);
}

/** Runs while the route is on top; the clean-up comes when it is covered or removed. */
export function useFocusEffect(run: EffectCallback): void {
  const isFocused = useIsFocused();
  useEffect(() => (isFocused ? run() : undefined), [isFocused, run]);
}

/** While `hold` is true the route cannot be removed; `onRefused` gets what was refused. */
export function useRemovalHold(hold: boolean, onRefused: (action: unknown) => void): void {
  const key = useRoute().key;
  // A changed hold counts before the effects of its commit.
  const isActive = useEffectEvent(() => hold);
  const tellRefused = useEffectEvent(onRefused);
  useInsertionEffect(
    () =>
      navigationStore.hold(key, {
        isActive: () => isActive(),
        onRefused: (action) => tellRefused(action),
      }),
    [key],
  );
}
