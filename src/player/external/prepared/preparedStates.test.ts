/*
 * Runs single events against the two state machines, for AirPlay and for the small window, and
 * compares the state that comes back. Each row is a start, an event and an outcome, and no row
 * depends on another. Many rows turn on the request number: whether an event belongs to the
 * current attempt, to an older one or to a newer one.
 */
import { expect, test } from 'vitest';
import {
  type PreparedAirPlayEvent,
  type PreparedAirPlayState,
  transitionPreparedAirPlayState,
} from './transitionPreparedAirPlayState';
import {
  type PreparedPictureInPictureEvent,
  type PreparedPictureInPictureState,
  transitionPreparedPictureInPictureState,
} from './transitionPreparedPictureInPictureState';

/**
 * 'ignored' stands for the very same state object, not for an equal one.
 */
type Outcome<State> = Partial<State> | 'ignored';

const READY = { requestId: 3, sessionId: 's' };

// The start is always request 3, so events numbered 2, 3 and 4 are older, current and newer. A
// capture needs a newer number unless the state is idle, where even 1 is accepted.
test.each<[status: PreparedAirPlayState['status'], PreparedAirPlayEvent, Outcome<PreparedAirPlayState>]>([
  ['idle', { type: 'capture', requestId: 1 }, { status: 'capturing-snapshot', requestId: 1 }],
  ['ready', { type: 'capture', requestId: 3 }, 'ignored'],
  ['ready', { type: 'capture', requestId: 4 }, { status: 'capturing-snapshot', requestId: 4 }],
  ['ready', { type: 'invalidate', requestId: 2 }, 'ignored'],
  ['ready', { type: 'invalidate', requestId: 3 }, { status: 'idle', requestId: 3 }],
  ['idle', { type: 'picker-visible', requestId: 3 }, 'ignored'],
  ['ready', { type: 'external-active', requestId: 4 }, 'ignored'],
  ['ready', { type: 'external-active', requestId: 3 }, { ...READY, status: 'external-active' }],
  ['external-active', { type: 'external-active', requestId: 3 }, 'ignored'],
  [
    'preparing',
    { type: 'picker-cancelled', requestId: 3, resumePositionMs: 9 },
    { ...READY, status: 'restoring', resumePositionMs: 9 },
  ],
  [
    'external-active',
    { type: 'failed', requestId: 3, reason: 'hot' },
    { ...READY, status: 'restoring', reason: 'hot' },
  ],
  ['restoring', { type: 'restored', requestId: 3 }, { status: 'idle', requestId: 3 }],
])('AirPlay, %s: %j', (status, event, outcome) => {
  // The session is set even for 'idle', so the rows that end idle also prove that it is dropped.
  const state = { ...READY, status };
  const next = transitionPreparedAirPlayState(state, event);
  // `toBe` compares identity, so a copy with equal fields would fail. `toEqual` skips undefined
  // fields, which lets the rows leave out what a transition sets to undefined.
  if (outcome === 'ignored') expect(next).toBe(state);
  else expect(next).toEqual(outcome);
});

type SmallWindow = PreparedPictureInPictureState;

// Full states are given here, because some outcomes depend on the session: a failure while ready
// leads to 'restoring', one while preparing without a session to 'failed'. A replacement moves
// request 3 to 5 and keeps the session, provided that both the previous number and the session
// match.
test.each<[SmallWindow, PreparedPictureInPictureEvent, Outcome<SmallWindow>]>([
  [
    { status: 'idle', requestId: 3 },
    { type: 'capture', requestId: 1 },
    { status: 'capturing-snapshot', requestId: 1 },
  ],
  [{ status: 'failed', requestId: 3 }, { type: 'capture', requestId: 3 }, 'ignored'],
  [{ status: 'preparing', requestId: 3 }, { type: 'starting', requestId: 3 }, 'ignored'],
  [{ status: 'ready', ...READY }, { type: 'active', requestId: 4 }, 'ignored'],
  [
    { status: 'ready', ...READY },
    { type: 'active', requestId: 3 },
    { status: 'active', ...READY },
  ],
  [
    { status: 'ready', ...READY },
    { type: 'failed', requestId: 3, reason: 'hot', resumePositionMs: 9 },
    { status: 'restoring', ...READY, reason: 'hot', resumePositionMs: 9 },
  ],
  [
    { status: 'preparing', requestId: 3 },
    { type: 'failed', requestId: 3, reason: 'hot' },
    { status: 'failed', requestId: 3, reason: 'hot' },
  ],
  [
    { status: 'active', ...READY },
    { type: 'replace', requestId: 5, previousRequestId: 3, sessionId: 's' },
    { status: 'active', ...READY, requestId: 5 },
  ],
  [
    { status: 'active', ...READY },
    { type: 'replace', requestId: 5, previousRequestId: 2, sessionId: 's' },
    'ignored',
  ],
  [
    { status: 'active', ...READY },
    { type: 'replace', requestId: 5, previousRequestId: 3, sessionId: 'other' },
    'ignored',
  ],
])('the small window, %j: %j', (state, event, outcome) => {
  const next = transitionPreparedPictureInPictureState(state, event);
  if (outcome === 'ignored') expect(next).toBe(state);
  else expect(next).toEqual(outcome);
});
