/*
 * Checks the remote's way through the sync screen in layers: which keys are reachable for given
 * flags, where each direction leads, who stands in for a missing key, and how ProviderSyncFocus
 * moves the focus as the order changes. The first three are plain functions fed with flags or
 * lists. The last works on fake elements that write each focus request into a shared list, which
 * is emptied before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Direction, TvElement } from '../../../ui/ui';
import { buildProviderSyncFocusGraph } from './buildProviderSyncFocusGraph';
import {
  buildProviderSyncFocusOrder,
  PROVIDER_SYNC_FOCUS_KEYS,
  type ProviderSyncFocusFlags,
  type ProviderSyncFocusKey,
} from './buildProviderSyncFocusOrder';
import { ProviderSyncFocus } from './ProviderSyncFocus';
import { resolveProviderSyncFocusFallback } from './resolveProviderSyncFocusFallback';

/**
 * Every offer is off but pairing is possible, so a case names only what differs. With these flags
 * alone the order is just back.
 */
const NOTHING: ProviderSyncFocusFlags = {
  busy: false,
  syncVisible: false,
  checkVisible: false,
  createBackupVisible: false,
  restoreVisible: false,
  migrationAvailable: false,
  pairingAvailable: true,
  pairThisDeviceVisible: false,
  pairAnotherDeviceVisible: false,
  pairingSessionActive: false,
  pairingInputVisible: false,
  pairingInputComplete: false,
  automaticSyncVisible: false,
  conflictVisible: false,
  advancedVisible: false,
  advancedOpen: false,
  rotateVisible: false,
  resetEligible: false,
  resumeVisible: false,
  deleteVisible: false,
};
/**
 * A paired device with sync running. rotate and delete are visible here but stay out of the order
 * until advancedOpen is set as well.
 */
const READY = {
  syncVisible: true,
  checkVisible: true,
  pairAnotherDeviceVisible: true,
  automaticSyncVisible: true,
  advancedVisible: true,
  rotateVisible: true,
  deleteVisible: true,
};
const NEEDS_PAIRING = { checkVisible: true, pairThisDeviceVisible: true, advancedVisible: true };
const TYPED = { pairingInputVisible: true, pairingInputComplete: true };
/**
 * The ten digits and backspace in screen order. pair-approve is not among them, since it also
 * depends on a complete code and on nothing running.
 */
const DIGITS = PROVIDER_SYNC_FOCUS_KEYS.filter((key) => /digit|backspace/.test(key));

/**
 * Later flags win over NOTHING, so each case can switch off pairingAvailable too.
 */
const orderOf = (flags: Partial<ProviderSyncFocusFlags>) =>
  buildProviderSyncFocusOrder({ ...NOTHING, ...flags });

// Each row gives flags and the full expected order, so a key too many fails as well as a missing
// one. The busy rows show that an open advanced section loses its contents, and that a typed code
// loses approve and cancel but keeps its keys.
test.each<[string, Partial<ProviderSyncFocusFlags>, ProviderSyncFocusKey[]]>([
  ['signed out', { connectVisible: true }, ['back', 'connect']],
  ['ready', READY, ['back', 'sync', 'check', 'pair-another-device', 'automatic-sync', 'advanced']],
  ['ready, and busy', { ...READY, busy: true, advancedOpen: true }, ['back', 'advanced']],
  [
    'a typed code',
    { pairAnotherDeviceVisible: true, ...TYPED },
    ['back', 'pair-another-device', 'pair-input', ...DIGITS, 'pair-approve', 'pair-cancel'],
  ],
  [
    'a typed code, and busy',
    { ...READY, ...TYPED, busy: true },
    ['back', 'pair-input', ...DIGITS, 'advanced'],
  ],
  ['not paired', NEEDS_PAIRING, ['back', 'check', 'pair-this-device', 'advanced']],
  [
    'a code on the screen',
    { ...NEEDS_PAIRING, pairingSessionActive: true },
    ['back', 'check', 'pair-cancel', 'advanced'],
  ],
  [
    'a cloud that cannot pair',
    { ...NEEDS_PAIRING, ...TYPED, pairingAvailable: false },
    ['back', 'check', 'advanced'],
  ],
  [
    'a conflict',
    {
      checkVisible: true,
      conflictVisible: true,
      advancedVisible: true,
      advancedOpen: true,
      deleteVisible: true,
    },
    ['back', 'check', 'use-remote', 'replace-remote', 'advanced', 'delete'],
  ],
])('what the remote reaches: %s', (_name, flags, order) => expect(orderOf(flags)).toEqual(order));

// Each row is a walk: a start, the presses, and the key reached after each press. A press at an
// edge repeats the key, as with up and left on back.
test.each<[ProviderSyncFocusKey, Direction[], ProviderSyncFocusKey[]]>([
  ['back', ['up', 'left', 'down', 'down', 'right'], ['back', 'back', 'sync', 'check', 'check']],
  ['pair-input', ['down', 'up'], ['pair-digit-2', 'pair-input']],
  [
    'pair-digit-1',
    ['left', 'right', 'down', 'down', 'down'],
    ['pair-digit-1', 'pair-digit-2', 'pair-digit-5', 'pair-digit-8', 'pair-digit-0'],
  ],
  [
    'pair-digit-9',
    ['down', 'right', 'down', 'up'],
    ['pair-approve', 'pair-approve', 'pair-cancel', 'pair-approve'],
  ],
  ['pair-backspace', ['left', 'up'], ['pair-backspace', 'pair-digit-7']],
])('from "%s"', (start, directions, expected) => {
  // With these flags the field, the full keypad and pair-cancel are all there, so the walks can
  // enter and leave the grid.
  const graph = buildProviderSyncFocusGraph(orderOf({ ...READY, ...TYPED }));
  let key = start;
  // Every press starts from where the one before it ended. From 9, down gives pair-approve, right
  // stays there, down leaves for pair-cancel, and up returns to pair-approve.
  const way = directions.map((direction) => {
    key = graph[key]?.[direction] ?? key;
    return key;
  });
  expect(way).toEqual(expected);
});

test('above a key that is missing the keypad leads to its neighbour', () => {
  // The code is not complete, so pair-approve is missing and the last row holds only backspace and
  // 0.
  const graph = buildProviderSyncFocusGraph(orderOf({ ...READY, pairingInputVisible: true }));
  expect(graph['pair-digit-9']?.down).toBe('pair-digit-0');
  // As the last key left in the keypad, 0 has nothing to its right and leads down out of the grid.
  expect(graph['pair-digit-0']).toMatchObject({ right: 'pair-digit-0', down: 'pair-cancel' });
});

test.each<[ProviderSyncFocusKey, ProviderSyncFocusKey[], ProviderSyncFocusKey]>([
  ['sync', ['back', 'sync'], 'sync'],
  ['connect', ['back', 'check'], 'check'],
  ['pair-approve', ['back', 'pair-another-device', 'automatic-sync'], 'pair-another-device'],
  ['pair-cancel', ['back', 'automatic-sync'], 'automatic-sync'],
  ['pair-cancel', ['back', 'check'], 'back'],
  ['delete', ['back', 'check', 'advanced'], 'advanced'],
  ['migrate', ['back', 'check'], 'check'],
  ['use-remote', ['back', 'automatic-sync'], 'automatic-sync'],
  ['sync', [], 'back'],
])('in place of "%s" among %j', (key, order, expected) =>
  expect(resolveProviderSyncFocusFallback(key, order)).toBe(expected),
);

/**
 * Reassigned between tests; the fake elements read the variable at each call, so they write into
 * the current list.
 */
let moves: string[] = [];
/**
 * The fakes only record a request. They do not report a gained focus, so the tests call notice
 * themselves where it counts.
 */
const elements = new Map<string, TvElement>(
  PROVIDER_SYNC_FOCUS_KEYS.map((key) => [key, { requestTVFocus: () => moves.push(key) }]),
);
beforeEach(() => {
  moves = [];
});

test('the focus comes back to the control that people were on, unless they have moved on', () => {
  // Both orders come from the same flags apart from busy, which takes sync away and leaves back
  // and advanced.
  const ready = orderOf(READY);
  const busy = orderOf({ ...READY, busy: true });
  const focus = new ProviderSyncFocus(elements, ready);
  focus.settle(ready, false);
  focus.notice('sync');
  focus.settle(busy, true);
  focus.notice('back');
  focus.settle(ready, false);
  // One move for each settle: the start on back, back again as sync drops out, and sync once it
  // returns. splice(0) also empties the list for the next step.
  expect(moves.splice(0)).toEqual(['back', 'back', 'sync']);

  focus.settle(busy, true);
  // This time the person goes to advanced while the work runs, so its end must not pull the focus
  // away.
  focus.notice('advanced');
  focus.settle(ready, false);
  expect(moves.splice(0)).toEqual(['back']);

  const open = orderOf({ ...READY, advancedOpen: true });
  // Asked for before the settle that brings the order with delete in it.
  focus.want('delete');
  focus.settle(open, false);
  expect(moves.splice(0)).toEqual(['delete']);
  // A new instance that was told nothing still goes to delete, so the place outlives a single
  // instance.
  new ProviderSyncFocus(elements, open).settle(open, false);
  expect(moves, 'on the next visit').toEqual(['delete']);
});

test('a code entry that is opened again does not take the focus to where it was left', () => {
  const entry = orderOf({ ...READY, pairingInputVisible: true });
  const focus = new ProviderSyncFocus(elements, entry);
  focus.notice('pair-cancel');
  // pair-cancel goes away with the entry, and pair-another-device takes over. The second settle
  // has pair-cancel again but must add no move.
  focus.settle(orderOf(READY), false);
  focus.settle(entry, false);
  expect(moves).toEqual(['pair-another-device']);
});
