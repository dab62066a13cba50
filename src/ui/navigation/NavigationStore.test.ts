import { expect, test } from 'vitest';
import { NavigationStore } from './NavigationStore';
import type { StackAction } from './stackState';

function storeAt(...names: string[]) {
  const store = new NavigationStore();
  store.start(names[0] ?? 'Home');
  for (const name of names.slice(1)) store.dispatch({ type: 'navigate', name });
  return store;
}

const shown = (store: NavigationStore) =>
  store.state.routes.map(({ key, params }) => (params ? `${key} ${JSON.stringify(params)}` : key)).join(', ');

test.each<[string, StackAction[], string]>([
  [
    'a new name is pushed',
    [{ type: 'navigate', name: 'Season', params: { id: 1 } }],
    'Home-1, Player-2, Season-3 {"id":1}',
  ],
  [
    'on the top route only the parameters change: a given record replaces, none keeps',
    [
      { type: 'navigate', name: 'Player', params: { id: 1, from: 'Home' } },
      { type: 'navigate', name: 'Player', params: { id: 2 } },
      { type: 'navigate', name: 'Player' },
    ],
    'Home-1, Player-2 {"id":2}',
  ],
  [
    'a name further down comes up',
    [{ type: 'navigate', name: 'Home', params: { tab: 'live' } }],
    'Home-1 {"tab":"live"}',
  ],
  [
    'going back to a route that is not there puts it on top',
    [{ type: 'popTo', name: 'Season' }],
    'Home-1, Season-3',
  ],
  ['the first route stays', [{ type: 'goBack' }, { type: 'goBack' }], 'Home-1'],
  [
    'a reset keeps the routes that it names by key',
    [{ type: 'reset', index: 1, routes: [{ key: 'Home-1', name: 'Home' }, { name: 'Player' }] }],
    'Home-1, Player-3',
  ],
  [
    'several owners clear their fields in one turn',
    [
      { type: 'setParams', key: 'Home-1', change: { a: 1, b: 2, c: 3 } },
      { type: 'setParams', key: 'Home-1', change: { a: undefined } },
      { type: 'setParams', key: 'Home-1', change: { c: undefined } },
    ],
    'Home-1 {"b":2}, Player-2',
  ],
])('%s', (_, actions, expected) => {
  const store = storeAt('Home', 'Player');
  for (const action of actions) store.dispatch(action);
  expect(shown(store)).toBe(expected);
});

test('a hold refuses every removal of its route but a reset of the root; what it refused can pass it', async () => {
  const store = storeAt('Home', 'Player', 'Season');
  const refused: unknown[] = [];
  let isHeld = true;
  store.hold('Player-2', { isActive: () => isHeld, onRefused: (action) => refused.push(action) });
  store.dispatch({ type: 'goBack' });
  expect(shown(store), 'another route may go').toBe('Home-1, Player-2');
  store.dispatch({ type: 'goBack' });
  store.dispatch({ type: 'navigate', name: 'Home' });
  store.dispatch({ type: 'reset', index: 0, routes: [{ name: 'Home' }] });
  expect([shown(store), refused.length]).toEqual(['Home-1, Player-2', 0]);
  await Promise.resolve();
  expect(refused.length).toBe(3);
  store.dispatch(refused[1] as StackAction);
  expect(shown(store)).toBe('Home-1');

  store.dispatch({ type: 'navigate', name: 'Player' });
  store.resetRoot(0, [{ name: 'Home' }]);
  expect(store.state.routes).toHaveLength(1);
  isHeld = false;
});
