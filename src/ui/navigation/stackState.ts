/** The stack of routes as data: each action gives the next state, and nothing else happens here. */

export interface Route {
  key: string;
  name: string;
  params?: Record<string, unknown>;
}

/** The last route is on top. */
export interface StackState {
  index: number;
  routes: Route[];
}

export interface GivenRoute {
  /** With the key of a mounted route that route stays as it is; without one it is new. */
  key?: string;
  name: string;
  params?: object;
}

export type StackAction =
  | { type: 'navigate'; name: string; params?: object }
  | { type: 'popTo'; name: string; params?: object }
  | { type: 'goBack'; key?: string }
  | { type: 'reset'; index: number; routes: readonly GivenRoute[] }
  | { type: 'setParams'; key: string; change: object };

const stackOf = (routes: Route[]): StackState => ({ index: routes.length - 1, routes });

function createRoute({ key, name, params }: GivenRoute, newKey: (name: string) => string): Route {
  const route: Route = { key: key ?? newKey(name), name };
  if (params) route.params = params as Record<string, unknown>;
  return route;
}

/** Given parameters replace the record: a field that is left out means "none". */
const withParams = (route: Route, params?: object): Route =>
  params ? { ...route, params: params as Record<string, unknown> } : route;

function mergeParams(route: Route, change: object): Route {
  const params = { ...route.params, ...change };
  for (const [name, value] of Object.entries(params)) if (value === undefined) delete params[name];
  return { ...route, params };
}

export function reduceStack(
  state: StackState,
  action: StackAction,
  newKey: (name: string) => string,
): StackState {
  const { routes } = state;
  switch (action.type) {
    case 'navigate':
    case 'popTo': {
      const at = routes.findIndex(({ name }) => name === action.name);
      const found = routes[at];
      if (found) {
        const next = withParams(found, action.params);
        if (next === found && at === routes.length - 1) return state;
        return stackOf([...routes.slice(0, at), next]);
      }
      // Going back to a route that is not there puts it in the place of the top one.
      const below = action.type === 'popTo' ? routes.slice(0, -1) : routes;
      return stackOf([...below, createRoute(action, newKey)]);
    }
    case 'goBack': {
      const at = action.key ? routes.findIndex(({ key }) => key === action.key) : routes.length - 1;
      return at > 0 ? stackOf(routes.filter((_, index) => index !== at)) : state;
    }
    case 'reset': {
      const given = action.routes.slice(0, action.index + 1);
      return given.length ? stackOf(given.map((route) => createRoute(route, newKey))) : state;
    }
    case 'setParams':
      return stackOf(
        routes.map((route) => (route.key === action.key ? mergeParams(route, action.change) : route)),
      );
  }
}
