/**
 * Moves one AirPlay attempt from snapshot to playback and back, as a pure function from state and
 * event to the next state. Request numbers are checked before the event's own rule, so late news
 * of an older attempt cannot disturb a newer one. Accepted events build a fresh object with just
 * the fields that the new status needs, and the rest is dropped.
 */
export interface PreparedAirPlayState {
  status:
    | 'idle'
    | 'capturing-snapshot'
    | 'preparing'
    | 'ready'
    | 'picker-visible'
    | 'external-active'
    | 'restoring';
  /** The attempt that it belongs to. */
  requestId: number;
  sourceUrl?: string;
  sessionId?: string;
  hlsUrl?: string;
  actualStartPositionMs?: number;
  resumePositionMs?: number;
  reason?: string;
}

export type PreparedAirPlayEvent = { requestId: number } & (
  | { type: 'invalidate' | 'capture' | 'picker-visible' | 'external-active' | 'restored' }
  | { type: 'preparing'; sourceUrl: string }
  | { type: 'ready'; sessionId: string; hlsUrl: string; actualStartPositionMs: number }
  | { type: 'picker-cancelled' | 'external-ended'; resumePositionMs: number }
  | { type: 'failed'; reason: string; resumePositionMs?: number }
);

export const initialPreparedAirPlayState: PreparedAirPlayState = { status: 'idle', requestId: 0 };

/** The same state when the event changes nothing. */
export function transitionPreparedAirPlayState(
  state: PreparedAirPlayState,
  event: PreparedAirPlayEvent,
): PreparedAirPlayState {
  const { requestId } = event;
  const { sessionId, hlsUrl, actualStartPositionMs } = state;
  const isIdle = state.status === 'idle';
  // Works from any status, but not for an older request. The idle state keeps the event's number.
  if (event.type === 'invalidate') return requestId < state.requestId ? state : { status: 'idle', requestId };
  // While idle any number may start an attempt, even a lower one; otherwise it must be higher, so
  // a repeated capture of request 3 changes nothing.
  if (event.type === 'capture')
    return isIdle || requestId > state.requestId ? { status: 'capturing-snapshot', requestId } : state;
  // Older events are dropped, and newer ones count just while idle. With request 3 ready, an event
  // numbered 4 is ignored; with 3 idle, 'preparing' numbered 4 is taken up.
  if (requestId < state.requestId || (requestId > state.requestId && !isIdle)) return state;

  switch (event.type) {
    case 'preparing':
      return { status: 'preparing', requestId, sourceUrl: event.sourceUrl };
    case 'ready': {
      // The event's type becomes the status, and its other fields, the request number included,
      // become the state.
      const { type: status, ...stream } = event;
      return { status, ...stream };
    }
    case 'picker-visible':
      if (state.status !== 'ready' && state.status !== 'picker-visible') return state;
      return { status: 'picker-visible', requestId, sessionId, hlsUrl, actualStartPositionMs };
    case 'external-active':
      if (state.status !== 'ready' && state.status !== 'picker-visible') return state;
      // The session is kept for the way back, while `hlsUrl` is left behind.
      return { status: 'external-active', requestId, sessionId, actualStartPositionMs };
    case 'picker-cancelled':
    case 'external-ended':
      return { status: 'restoring', requestId, sessionId, resumePositionMs: event.resumePositionMs };
    case 'failed': {
      const { reason, resumePositionMs } = event;
      // Failure leads through 'restoring' too, so the session stays known until 'restored' clears
      // it. The position may be undefined here.
      return { status: 'restoring', requestId, sessionId, resumePositionMs, reason };
    }
    case 'restored':
      return { status: 'idle', requestId };
  }
}
