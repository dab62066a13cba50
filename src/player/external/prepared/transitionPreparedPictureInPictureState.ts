/**
 * Moves the preparation of a small window from one state to the next, as a pure function of the
 * current state and an event. Request numbers keep late answers out: an event older than the state
 * changes nothing, save that an idle state takes a capture with any number. The session id arrives
 * with "ready" and is carried through the later steps until the state returns to idle.
 */
export interface PreparedPictureInPictureState {
  status:
    | 'idle'
    | 'capturing-snapshot'
    | 'preparing'
    | 'ready'
    | 'starting'
    | 'active'
    | 'stopping'
    | 'restoring'
    | 'failed';
  /** The request that it belongs to. */
  requestId: number;
  sessionId?: string;
  resumePositionMs?: number;
  reason?: string;
}

export type PreparedPictureInPictureEvent = { requestId: number } & (
  | { type: 'invalidate' | 'capture' | 'preparing' | 'starting' | 'active' | 'stopping' | 'restored' }
  | { type: 'replace'; previousRequestId: number; sessionId?: string }
  | { type: 'ready'; sessionId: string }
  | { type: 'stopped'; resumePositionMs?: number }
  | { type: 'failed'; resumePositionMs?: number; reason: string }
);

export const initialPreparedPictureInPictureState: PreparedPictureInPictureState = {
  status: 'idle',
  requestId: 0,
};

/** The same state when the event changes nothing. */
export function transitionPreparedPictureInPictureState(
  state: PreparedPictureInPictureState,
  event: PreparedPictureInPictureEvent,
): PreparedPictureInPictureState {
  const { requestId } = event;
  const { sessionId } = state;
  const isIdle = state.status === 'idle';
  const isNewer = requestId > state.requestId;
  // An equal or newer number resets to idle from whatever state it meets, and the session is
  // dropped.
  if (event.type === 'invalidate') return requestId < state.requestId ? state : { status: 'idle', requestId };
  if (event.type === 'capture')
    return isIdle || isNewer ? { status: 'capturing-snapshot', requestId } : state;
  if (event.type === 'replace') {
    // Hands a running session to a new request without a restart: in state 4, an event 5 that
    // names 4 as its predecessor and the same session changes the number alone.
    const isNext = isNewer && event.previousRequestId === state.requestId && event.sessionId === sessionId;
    return isNext ? { ...state, requestId } : state;
  }
  // A newer request may step in here only while idle; otherwise it has to begin with a capture or
  // a replace.
  if (requestId < state.requestId || (isNewer && !isIdle)) return state;

  switch (event.type) {
    case 'preparing':
      return { status: 'preparing', requestId };
    case 'ready':
      return { status: 'ready', requestId, sessionId: event.sessionId };
    case 'starting':
    case 'active':
    case 'stopping':
      return sessionId === undefined ? state : { status: event.type, requestId, sessionId };
    case 'stopped':
      return { status: 'restoring', requestId, sessionId, resumePositionMs: event.resumePositionMs };
    case 'failed': {
      const { resumePositionMs, reason } = event;
      // Without a session nothing was handed over, so it ends in "failed"; with one, the position
      // and the reason go along to the restore.
      return sessionId === undefined
        ? { status: 'failed', requestId, reason }
        : { status: 'restoring', requestId, sessionId, resumePositionMs, reason };
    }
    case 'restored':
      return { status: 'idle', requestId };
  }
}
