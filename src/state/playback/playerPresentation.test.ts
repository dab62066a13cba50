import { expect, test } from 'vitest';
import { createPlayerPresentationStore } from './playerPresentation';
import type { PlayerPresentationEvent, PlayerPresentationState } from './transitionPlayerPresentation';

const open = { type: 'open', params: { title: 'A' } } as const;
const source = { type: 'source', key: 'a' } as const;
const external = { type: 'external', active: true } as const;
const [minimize, restore, leave, stop] = (['minimize', 'restore', 'leave', 'stop'] as const).map((type) => ({
  type,
})) as [{ type: 'minimize' }, { type: 'restore' }, { type: 'leave' }, { type: 'stop' }];

test.each<[string, PlayerPresentationEvent[], Partial<PlayerPresentationState>, number]>([
  ['a stop with nothing open', [stop], { mode: 'hidden', logicalSessionRevision: 0 }, 0],
  ['opened, then played', [open, source], { mode: 'fullscreen', logicalSessionRevision: 1 }, 2],
  ['the same source again', [source, source], { logicalSessionRevision: 1, sourceKey: 'a' }, 1],
  ['opened twice alike', [open, open], { mode: 'fullscreen' }, 2],
  ['shrunk, then another title', [open, minimize, open], { mode: 'mini', params: open.params }, 3],
  ['grown again', [open, minimize, restore], { mode: 'fullscreen', logicalSessionRevision: 0 }, 3],
  ['left', [open, source, leave], { mode: 'hidden', params: undefined, logicalSessionRevision: 2 }, 3],
  ['left while it plays elsewhere', [open, external, leave], { mode: 'mini', params: open.params }, 3],
  ['left while small', [open, minimize, leave], { mode: 'mini' }, 2],
  ['stopped while small', [open, minimize, stop], { mode: 'hidden', logicalSessionRevision: 1 }, 3],
  ['stopped before it was opened', [source, stop], { sourceKey: undefined, logicalSessionRevision: 2 }, 2],
  ['elsewhere while hidden', [external, open], { externalPlaybackActive: false }, 1],
  [
    'may leave until it is opened again',
    [{ type: 'route-removal', allowed: true }, open],
    { allowRouteRemoval: false },
    2,
  ],
])('%s', (_name, events, expected, notices) => {
  const store = createPlayerPresentationStore();
  let noticed = 0;
  store.subscribe(() => {
    noticed += 1;
  });
  for (const event of events) store.dispatch(event);
  expect(store.getSnapshot()).toEqual({ ...store.getSnapshot(), ...expected });
  expect(noticed).toBe(notices);
});

test('the route of the player comes up unless the player stays small or plays elsewhere', () => {
  const store = createPlayerPresentationStore();
  const visited: (object | undefined)[] = [];
  const navigator = { navigate: (_name: string, params?: object) => visited.push(params) };
  store.restore(navigator);
  expect(store.open(navigator, { title: 'A' })).toBe(true);
  store.dispatch({ type: 'minimize' });
  expect(store.open(navigator, { title: 'B' })).toBe(false);
  store.restore(navigator);
  store.restore(navigator);
  store.dispatch({ type: 'external', active: true });
  expect(store.open(navigator, { title: 'C' })).toBe(false);
  expect(visited).toEqual([{ title: 'A' }, { title: 'B' }, { title: 'B' }]);
});
