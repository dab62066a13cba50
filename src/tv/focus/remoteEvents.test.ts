/*
 * Runs the remote event normalizer on written-out event sequences with fixed times, so that time
 * windows are tested without waiting. The play helper gives its events one session, since the
 * outcome of a key or pan depends on what came before it. Where an event leads to no action, its
 * diagnostic reason stands in the result, which shows which rule refused it.
 */
import { expect, test } from 'vitest';
import {
  createTVRemoteNavigationSession,
  normalizeTVRemoteNavigationEvent,
  type TVRemoteDiagnostic,
  type TVRemoteNormalizeOptions,
} from './normalizeTVRemoteNavigationEvent';

/** Plays events to one listener: [time, type, key phase or body]; gives its answers with their reasons. */
function play(options: TVRemoteNormalizeOptions, events: [number, string, (number | object)?][]): string[] {
  const session = createTVRemoteNavigationSession();
  return events.map(([now, eventType, more]) => {
    let reason = '';
    const event = typeof more === 'object' ? { eventType, body: more } : { eventType, eventKeyAction: more };
    const onDiagnostic = (diagnostic: TVRemoteDiagnostic) => {
      reason = diagnostic.reason;
    };
    // The options come after the session, so a test can take it away with session: undefined. The
    // time and the listener come last and cannot be replaced.
    const action = normalizeTVRemoteNavigationEvent(event, { session, ...options, now, onDiagnostic });
    return action === 'unknown' ? reason : action;
  });
}

const appleTV = { platformOS: 'tvos', isTV: true };

// The release at 2000 belongs to the presses before it and gives nothing. Those at 2100 and 2500
// have no press of their own and count as one. For rewind, the press at 2600 and the release at
// 2610 both act.
test('one press is one action, held keys repeat, and a late release stands for a press', () => {
  const told = play({}, [
    [1000, 'right', 0],
    [1400, 'right', 2],
    [2000, 'right', 1],
    [2100, 'right', 1],
    [2500, 'right', 1],
    [2600, 'rewind', 0],
    [2610, 'rewind', 1],
  ]);
  expect(told).toEqual([
    'right',
    'right',
    'key-up-after-key-down',
    'right',
    'right',
    'previousChannel',
    'previousChannel',
  ]);
  expect(normalizeTVRemoteNavigationEvent({ eventType: 'left', eventKeyAction: 'Up' })).toBe('left');
});

test('only the page and channel keys may be spelled freely', () => {
  // Blanks, case and separators are forgiven in ' Channel_UP ' but not in ' select' or 'Select'. A
  // plain object used as a lookup table would find its inherited toString, so that name must stay
  // unknown too.
  const types = [' Channel_UP ', 'page-down', 'centerUp', 'menu', ' select', 'Select', 'toString', 'pan'];
  const actions = types.map((eventType) => normalizeTVRemoteNavigationEvent({ eventType }));
  expect(actions).toEqual([
    'zapUp',
    'pageDown',
    'select',
    'back',
    'unknown',
    'unknown',
    'unknown',
    'unknown',
  ]);
});

test('a swipe is one action, and the key that it also sends is none', () => {
  // A sideways way of 39 is too short, and 60 against 40 is not sideways enough; 61 against 40 is,
  // even when it arrives as text. The left key at 1050 falls within the accepted gesture and is
  // dropped, while the one at 1400 comes after its end and counts.
  const told = play(appleTV, [
    [1000, 'pan', { state: 'Began', x: -80 }],
    [1010, 'pan', { state: 'Changed', x: -39, y: 0 }],
    [1020, 'pan', { state: 'Changed', x: -60, y: 40 }],
    [1030, 'pan', { state: 'Changed', x: '-61', y: 40 }],
    [1040, 'pan', { state: 'Changed', x: -90, y: 0 }],
    [1050, 'left', 0],
    [1060, 'pan', { state: 'Ended' }],
    [1400, 'left', 0],
    [1410, 'pan', { state: 'Changed', x: -90 }],
    [1420, 'pan', { state: 'Changed', x: 90 }],
  ]);
  expect(told).toEqual([
    'pan-began',
    'pan-threshold-or-dominance',
    'pan-threshold-or-dominance',
    'left',
    'pan-sequence-already-accepted',
    'terminal-key-after-pan',
    'pan-terminal',
    'left',
    'pan-after-key',
    'context-does-not-own-action',
  ]);
});

test('movements without a gesture give way to keys and to each other', () => {
  const left = { x: -50 };
  // The pan 299 ms after the key is refused and the one at 300 ms accepted. After that, 219 ms is
  // still a repeat and 220 ms a new move.
  const told = play({ ...appleTV, context: 'live-player' }, [
    [1000, 'up', 0],
    [1299, 'pan', left],
    [1300, 'pan', left],
    [1519, 'pan', left],
    [1520, 'pan', left],
  ]);
  expect(told).toEqual(['up', 'pan-after-directional-key', 'left', 'stateless-pan-repeat', 'left']);
  expect(play({ ...appleTV, context: 'player' }, [[1, 'pan', left]])).toEqual([
    'context-does-not-own-action',
  ]);
  expect(play({ platformOS: 'android', isTV: true }, [[1, 'pan', left]])).toEqual(['not-apple-tv']);
  expect(play({ ...appleTV, session: undefined }, [[1, 'pan', left]])).toEqual(['missing-owner-session']);
});

test('a diagnostic holds what the event told', () => {
  const diagnostics: TVRemoteDiagnostic[] = [];
  const onDiagnostic = (diagnostic: TVRemoteDiagnostic) => void diagnostics.push(diagnostic);
  const event = { eventType: 'pan', body: { state: 'Changed', x: 50, velocityX: 'fast' } };
  normalizeTVRemoteNavigationEvent(event, { ...appleTV, now: 5, owner: 'player', onDiagnostic });
  // An event without a type makes no diagnostic, so the list holds one entry. A velocity that is
  // not a number must not come through as a value.
  normalizeTVRemoteNavigationEvent({}, { onDiagnostic });
  expect(diagnostics).toEqual([
    {
      eventType: 'pan',
      timestamp: 5,
      panState: 'Changed',
      translationX: 50,
      panDirection: 'right',
      normalizedAction: 'unknown',
      context: 'content',
      owner: 'player',
      decision: 'ignored',
      reason: 'missing-owner-session',
    },
  ]);
});
