import type { Off } from '../../native/off';
import { navigationStore } from './NavigationStore';
import type { GivenRoute, Route, StackState } from './stackState';

/** Usable outside components. Before the stack is mounted its calls are skipped, not queued. */
export interface RootNavigation {
  isReady(): boolean;
  getCurrentRoute(): Route | undefined;
  getRootState(): StackState;
  navigate(name: string, params?: object): void;
  resetRoot(state: { index: number; routes: readonly GivenRoute[] }): void;
  onStateChange(run: () => void): Off;
}

const store = navigationStore;

export const rootNavigation: RootNavigation = {
  isReady: () => store.isReady,
  getCurrentRoute: () => store.state.routes.at(-1),
  getRootState: () => store.state,
  navigate(name, params) {
    if (store.isReady) store.dispatch({ type: 'navigate', name, params });
  },
  resetRoot({ index, routes }) {
    if (store.isReady) store.resetRoot(index, routes);
  },
  onStateChange: (run) => store.onStateChange(run),
};
