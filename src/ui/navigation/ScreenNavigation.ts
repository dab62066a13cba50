import type { Off } from '../../native/off';
import { ANY_ROUTE, navigationStore, type TransitionEvent } from './NavigationStore';
import type { GivenRoute, Route, StackState } from './stackState';

export interface ScreenNavigation {
  navigate(name: string, params?: object): void;
  canGoBack(): boolean;
  goBack(): void;
  popTo(name: string, params?: object): void;
  reset(state: { index: number; routes: readonly GivenRoute[] }): void;
  getState(): StackState;
  /** Merges into the newest record; `undefined` removes a member. */
  setParams(change: object): void;
  setOptions(options: object): void;
  /** Runs an action that a hold has refused, past that hold. */
  dispatch(heldAction: unknown): void;
  on(event: TransitionEvent, run: (event: { closing: boolean }) => void): Off;
}

/** What a screen steers the stack with; without a route of its own it acts on the top one. */
export function createScreenNavigation(route?: Pick<Route, 'key'>): ScreenNavigation {
  const store = navigationStore;
  const key = () => route?.key ?? store.state.routes.at(-1)?.key ?? '';
  return {
    navigate: (name, params) => store.dispatch({ type: 'navigate', name, params }),
    canGoBack: () => store.state.index > 0,
    goBack: () => store.dispatch({ type: 'goBack', key: key() }),
    popTo: (name, params) => store.dispatch({ type: 'popTo', name, params }),
    reset: ({ index, routes }) => store.dispatch({ type: 'reset', index, routes }),
    getState: () => store.state,
    setParams: (change) => store.dispatch({ type: 'setParams', key: key(), change }),
    setOptions() {},
    dispatch: (heldAction) => store.dispatch(heldAction as Parameters<typeof store.dispatch>[0]),
    on: (event, run) =>
      store.onTransition(route?.key ?? ANY_ROUTE, (announced) => {
        if (announced === event) run({ closing: false });
      }),
  };
}
