import {
  type ComponentType,
  type ReactNode,
  useEffect,
  useInsertionEffect,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react';
import { StyleSheet, View } from 'react-native';
import { clock } from '../../native/clock';
import { closeAppWindow } from '../../native/closeAppWindow';
import { FocusRoot } from '../focus/FocusNode';
import { FocusRootContext, focusEngine } from '../focus/remote';
import { navigationStore } from './NavigationStore';
import { RouteContext } from './routeContext';
import { createScreenNavigation, type ScreenNavigation } from './ScreenNavigation';
import type { Route } from './stackState';

export interface NavigationStackProps {
  /** The first route is the one that the app starts with. */
  routes: readonly { name: string; component: ComponentType }[];
  onReady?(): void;
  /** Views beside the stack, above every route. */
  children?: ReactNode;
}

/** Draws all routes of the stack; the covered ones keep their state, their layout and their scroll offsets. */
export function NavigationStack({ routes: table, onReady, children }: NavigationStackProps) {
  const [beside] = useState(() => new FocusRoot('beside'));
  useState(() => navigationStore.start(table[0]?.name ?? ''));
  const { routes } = useSyncExternalStore(navigationStore.onDraw, () => navigationStore.state);
  const [roots] = useState(() => new Map<string, FocusRoot>());
  for (const { key } of routes) if (!roots.has(key)) roots.set(key, createRoot(key));

  // Before the layout phase, in which a menu that closes would give focus back to the screen that it has just left.
  useInsertionEffect(() => {
    for (const { key } of routes.slice(0, -1)) (roots.get(key) as FocusRoot).covered = true;
  }, [routes, roots]);
  // In the layout phase: a screen that is uncovered has its focus back before its effects see new parameters.
  useLayoutEffect(() => {
    const live = new Set(routes.map(({ key }) => key));
    for (const key of [...roots.keys()]) if (!live.has(key)) roots.delete(key);
    focusEngine.setRoutes([...live].map((key) => roots.get(key) as FocusRoot));
  }, [routes, roots]);
  useTransitions(routes);
  const reportReady = useRef(onReady);
  useEffect(() => {
    navigationStore.isReady = true;
    reportReady.current?.();
    return () => {
      navigationStore.isReady = false;
    };
  }, []);

  const components = useMemo(() => new Map(table.map(({ name, component }) => [name, component])), [table]);
  return (
    <View style={styles.fill}>
      {routes.map((route, index) => (
        <RouteView
          key={route.key}
          route={route}
          root={roots.get(route.key) as FocusRoot}
          component={components.get(route.name)}
          covered={index < routes.length - 1}
        />
      ))}
      <FocusRootContext value={beside}>{children}</FocusRootContext>
    </View>
  );
}

function createRoot(key: string): FocusRoot {
  const root = new FocusRoot('route');
  root.onBack = () => {
    if (navigationStore.state.index > 0) navigationStore.dispatch({ type: 'goBack', key });
    else closeAppWindow();
  };
  return root;
}

/** Nothing moves, but screens take keys only after the end of a transition. */
function useTransitions(routes: readonly Route[]): void {
  const top = routes.at(-1)?.key ?? '';
  const before = useRef(top);
  useEffect(() => {
    if (before.current === top) return;
    before.current = top;
    navigationStore.announceTransition(top, 'transitionStart');
    // The first frame brings the layout events of the route.
    let cancel = clock.nextFrame(() => {
      cancel = clock.nextFrame(() => navigationStore.announceTransition(top, 'transitionEnd'));
    });
    return () => cancel();
  }, [top]);
}

interface RouteViewProps {
  route: Route;
  root: FocusRoot;
  component?: ComponentType;
  covered: boolean;
}

function RouteView({ route, root, component: Screen, covered }: RouteViewProps) {
  const navigation = useMemo(() => createScreenNavigation({ key: route.key }), [route.key]);
  const scope = useMemo(() => ({ route, navigation }), [route, navigation]);
  const screen = useMemo(() => (Screen ? <Screen /> : null), [Screen]);
  const props = { inert: covered } as object;
  return (
    <View {...props} style={[styles.route, covered && styles.covered]}>
      <FocusRootContext value={root}>
        <RouteContext value={scope}>{screen}</RouteContext>
      </FocusRootContext>
    </View>
  );
}

/** Gives a view beside the stack a route of its own. */
export function RouteScope(props: { route: Route; navigation: ScreenNavigation; children: ReactNode }) {
  const { route, navigation, children } = props;
  const scope = useMemo(() => ({ route, navigation }), [route, navigation]);
  return <RouteContext value={scope}>{children}</RouteContext>;
}

const styles = StyleSheet.create({
  fill: { flex: 1, backgroundColor: '#000000' },
  route: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, backgroundColor: '#000000' },
  covered: { visibility: 'hidden' } as object,
});
