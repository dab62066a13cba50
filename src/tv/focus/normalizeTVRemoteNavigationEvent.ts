/*
 * Reduces raw remote events to single navigation actions, so that a press, its release and a swipe
 * reported alongside it don't move the focus twice. An event's type and body are read first, then
 * judged: back and select pass at once, directional keys and swipes are compared with what the
 * listener's session accepted last. Accepted directional input is written back to that session, so
 * events must arrive in order and with the same session object. Every verdict can be followed
 * through onDiagnostic, including refusals.
 */
import { isTV as deviceIsTV, platformOS as devicePlatformOS } from '../../core/device/runtimePlatform';
import { clock } from '../../native/clock';
import {
  DIRECTIONAL_TYPES,
  isBackLikeTVEventType,
  isDirectionalTVRemoteNavigationAction,
  isSelectLikeTVEventType,
  normalizeTVRemoteEventType,
  type TVRemoteNavigationAction,
} from './tvRemoteEventTypes';

/** As the device sends it; nothing about its fields is certain. */
export interface RawTVRemoteEvent {
  eventType?: unknown;
  eventKeyAction?: unknown;
  body?: unknown;
}

export type TVRemoteContext = 'content' | 'player' | 'live-player' | 'drawer' | 'overlay';

/** What a listener accepted last. Each listener keeps one of its own for as long as it lives. */
export interface TVRemoteNavigationSession {
  lastPanActionAcceptedAt: number;
  lastDirectionalKeyAt: number;
  activePan: boolean;
  /** The swipe in progress has had its action. */
  panActionAccepted: boolean;
  /** Its key went down and has yet to come up. */
  activeKeyDownAction: TVRemoteNavigationAction | null;
  lastAcceptedAction: TVRemoteNavigationAction;
  lastAcceptedEventType: string | null;
  lastAcceptedSource: 'key' | 'pan' | null;
  lastAcceptedAt: number;
}

export const createTVRemoteNavigationSession = (): TVRemoteNavigationSession => ({
  lastPanActionAcceptedAt: 0,
  lastDirectionalKeyAt: Number.NEGATIVE_INFINITY,
  activePan: false,
  panActionAccepted: false,
  activeKeyDownAction: null,
  lastAcceptedAction: 'unknown',
  lastAcceptedEventType: null,
  lastAcceptedSource: null,
  lastAcceptedAt: Number.NEGATIVE_INFINITY,
});

/**
 * The action is 'unknown' unless the decision is 'accepted', so callers that look at the action
 * alone still ignore duplicates.
 */
interface Verdict {
  action: TVRemoteNavigationAction;
  decision: 'accepted' | 'deduplicated' | 'ignored';
  reason: string;
}

export interface TVRemoteDiagnostic {
  eventType: string;
  eventKeyAction?: number | string;
  timestamp: number;
  panState?: string;
  translationX?: number;
  translationY?: number;
  velocityX?: number;
  velocityY?: number;
  panDirection?: 'left' | 'right' | 'unknown';
  normalizedAction: TVRemoteNavigationAction;
  context: TVRemoteContext;
  owner?: string;
  decision: Verdict['decision'];
  reason: string;
}

export interface TVRemoteNormalizeOptions {
  now?: number;
  /** Without one nothing is de-duplicated, and swipes are refused. */
  session?: TVRemoteNavigationSession;
  context?: TVRemoteContext;
  platformOS?: string;
  isTV?: boolean;
  /** Names the listener in diagnostics. */
  owner?: string;
  onDiagnostic?(diagnostic: TVRemoteDiagnostic): void;
}

/** In the touch surface's own units. */
export const TV_REMOTE_PAN_MIN_HORIZONTAL_DISTANCE = 40;
export const TV_REMOTE_PAN_HORIZONTAL_DOMINANCE_RATIO = 1.5;
/** A key and a swipe of one action, or a key's press and release, are one press within this time. */
const SAME_ACTION_MS = 350;
/**
 * Applies to a directional key of any direction, but only to swipes that come without a gesture
 * state.
 */
const PAN_AFTER_KEY_MS = 300;
const STATELESS_PAN_REPEAT_MS = 220;

/**
 * Limits swipes only; keys are accepted in every context. An empty list refuses all swipes there.
 */
const PAN_ACTIONS: Record<TVRemoteContext, readonly TVRemoteNavigationAction[]> = {
  content: ['left'],
  player: [],
  'live-player': ['left', 'right'],
  drawer: ['left'],
  overlay: [],
};

const PAN_ENDS = new Set(['Ended', 'Cancelled', 'Canceled', 'Failed']);

const accepted = (action: TVRemoteNavigationAction, reason: string): Verdict => ({
  action,
  decision: 'accepted',
  reason,
});
const deduplicated = (reason: string): Verdict => ({ action: 'unknown', decision: 'deduplicated', reason });
const ignored = (reason: string): Verdict => ({ action: 'unknown', decision: 'ignored', reason });

/** Turns a raw event into the one thing that the user asked for, or into "unknown" when it asks for nothing new. */
export function normalizeTVRemoteNavigationEvent(
  event: RawTVRemoteEvent,
  options: TVRemoteNormalizeOptions = {},
): TVRemoteNavigationAction {
  // Without a type in text form there is nothing to judge, and no diagnostic is sent either.
  if (typeof event.eventType !== 'string' || !event.eventType) return 'unknown';
  // A type that the normalizer doesn't know keeps its raw text, so the diagnostic for an
  // unsupported event can still name it.
  const type = normalizeTVRemoteEventType(event.eventType) ?? event.eventType;
  const now = options.now ?? clock.now();
  const context = options.context ?? 'content';
  const pan = readPan(event.body);
  const verdict = judge(type, event.eventKeyAction, pan, now, context, options);
  // Runs after the judging, so the session already holds the new state when the listener is told.
  options.onDiagnostic?.(describe(type, event.eventKeyAction, pan, now, context, options.owner, verdict));
  return verdict.action;
}

/** For grids that open their drawer from the left edge. */
export const isTVLeftNavigationEvent = (
  event: RawTVRemoteEvent,
  session: TVRemoteNavigationSession,
): boolean => normalizeTVRemoteNavigationEvent(event, { session }) === 'left';

/**
 * Works without a session because select is accepted before the session is looked at.
 */
export const isTVRemoteSelectEvent = (event: RawTVRemoteEvent): boolean =>
  normalizeTVRemoteNavigationEvent(event) === 'select';

function judge(
  type: string,
  phase: unknown,
  pan: Pan,
  now: number,
  context: TVRemoteContext,
  options: TVRemoteNormalizeOptions,
): Verdict {
  const { session, isTV = deviceIsTV, platformOS = devicePlatformOS } = options;
  // Back and select come before any look at phase or session, so they are never de-duplicated.
  // Only swipes depend on the platform and need a session.
  if (isBackLikeTVEventType(type)) return accepted('back', 'back-event');
  if (isSelectLikeTVEventType(type)) return accepted('select', 'select-event');
  const action = DIRECTIONAL_TYPES.get(type);
  if (action) return judgeKey(action, type, phase, now, session);
  if (type !== 'pan') return ignored('unsupported-event');
  if (!isTV || (platformOS !== 'ios' && platformOS !== 'tvos')) return ignored('not-apple-tv');
  if (!session) return ignored('missing-owner-session');
  return judgePan(pan, now, context, session);
}

function judgeKey(
  action: TVRemoteNavigationAction,
  type: string,
  phase: unknown,
  now: number,
  session: TVRemoteNavigationSession | undefined,
): Verdict {
  const verdict = accepted(action, 'directional-key');
  // Without a session, or for an action that isn't directional, the key is accepted and nothing is
  // noted.
  if (!session || !isDirectionalTVRemoteNavigationAction(action)) return verdict;
  const isRecent = session.lastAcceptedAction === action && now - session.lastAcceptedAt < SAME_ACTION_MS;
  const isRelease = phase === 1 || phase === 'up' || phase === 'Up';
  // The first test catches a long hold: left down at 1000 and up at 3000 is one press, though 350
  // ms have long passed. The second catches releases whose press wasn't marked as held. A release
  // that meets neither goes on and counts as a press.
  if (isRelease && (session.activeKeyDownAction === action || isRecent)) {
    session.activeKeyDownAction = null;
    return deduplicated('key-up-after-key-down');
  }
  // After a swipe to the left accepted at 1000, a left key at 1200 is dropped, while one at 1350
  // counts again.
  if (isRecent && session.lastAcceptedSource === 'pan') return deduplicated('terminal-key-after-pan');
  // Only an explicit press marks the key as held. A key without a phase is accepted but leaves
  // this field as it was.
  if (phase === 0 || phase === 'down' || phase === 'Down') session.activeKeyDownAction = action;
  session.lastDirectionalKeyAt = now;
  accept(session, action, type, 'key', now);
  return verdict;
}

function judgePan(
  pan: Pan,
  now: number,
  context: TVRemoteContext,
  session: TVRemoteNavigationSession,
): Verdict {
  if (pan.state === 'Began') {
    session.activePan = true;
    session.panActionAccepted = false;
    return ignored('pan-began');
  }
  if (pan.state !== undefined && PAN_ENDS.has(pan.state)) {
    session.activePan = false;
    session.panActionAccepted = false;
    return ignored('pan-terminal');
  }
  // Some touch surfaces report single movements without a gesture around them.
  const isStateful = pan.state !== undefined;
  if (isStateful) session.activePan = true;
  const direction = directionOf(pan);
  if (!direction) return ignored('pan-threshold-or-dominance');
  // Returns before the gesture is marked as used, so a swipe the context refuses leaves
  // panActionAccepted unchanged.
  if (!PAN_ACTIONS[context].includes(direction)) return ignored('context-does-not-own-action');
  if (session.panActionAccepted) return deduplicated('pan-sequence-already-accepted');
  if (
    session.lastAcceptedSource === 'key' &&
    session.lastAcceptedAction === direction &&
    now - session.lastAcceptedAt < SAME_ACTION_MS
  ) {
    // Uses up the whole gesture. Otherwise its later movements would count as a new swipe once the
    // 350 ms are over.
    session.panActionAccepted = isStateful;
    return deduplicated('pan-after-key');
  }
  // The check above covers the same direction for 350 ms; this one covers the others too. After an
  // 'up' key at 1000, a single movement to the left at 1200 is dropped.
  if (!isStateful && now - session.lastDirectionalKeyAt < PAN_AFTER_KEY_MS)
    return deduplicated('pan-after-directional-key');
  if (!isStateful && now - session.lastPanActionAcceptedAt < STATELESS_PAN_REPEAT_MS)
    return deduplicated('stateless-pan-repeat');
  session.lastPanActionAcceptedAt = now;
  // A single movement has no end event that could reset this flag, so it must not set it; the time
  // check above holds back its repeats.
  session.panActionAccepted = isStateful;
  accept(session, direction, 'pan', 'pan', now);
  return accepted(direction, 'decisive-horizontal-pan');
}

/**
 * Only accepted input gets here. Duplicates therefore don't extend the time window, which counts
 * from the last accepted action. The four fields describe one event and have to change together.
 */
function accept(
  session: TVRemoteNavigationSession,
  action: TVRemoteNavigationAction,
  type: string,
  source: 'key' | 'pan',
  now: number,
): void {
  session.lastAcceptedAction = action;
  session.lastAcceptedEventType = type;
  session.lastAcceptedSource = source;
  session.lastAcceptedAt = now;
}

interface Pan {
  state?: string;
  x?: number;
  y?: number;
  velocityX?: number;
  velocityY?: number;
}

/**
 * A body that isn't an object gives an empty pan. Having no x, it can't yield a direction.
 */
function readPan(body: unknown): Pan {
  if (typeof body !== 'object' || body === null) return {};
  const { state, x, y, velocityX, velocityY } = body as Record<string, unknown>;
  return {
    state: typeof state === 'string' && state ? state : undefined,
    x: readNumber(x),
    y: readNumber(y),
    velocityX: readNumber(velocityX),
    velocityY: readNumber(velocityY),
  };
}

function readNumber(value: unknown): number | undefined {
  // Blank text is excluded first because Number('') is 0, which would pass for a real position.
  // '42' becomes 42; NaN and infinite values become undefined.
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  return isNumeric && Number.isFinite(Number(value)) ? Number(value) : undefined;
}

/**
 * A distance of exactly 40 is enough, but the sideways part must exceed 1.5 times the vertical
 * one. With x -60, a y of 40 gives null (60 is not more than 60) and a y of 39 gives 'left' (60
 * against 58.5). A missing y counts as 0.
 */
function directionOf({ x, y = 0 }: Pan): 'left' | 'right' | null {
  if (x === undefined || Math.abs(x) < TV_REMOTE_PAN_MIN_HORIZONTAL_DISTANCE) return null;
  if (Math.abs(x) <= Math.abs(y) * TV_REMOTE_PAN_HORIZONTAL_DOMINANCE_RATIO) return null;
  return x < 0 ? 'left' : 'right';
}

function describe(
  type: string,
  phase: unknown,
  pan: Pan,
  now: number,
  context: TVRemoteContext,
  owner: string | undefined,
  { action, decision, reason }: Verdict,
): TVRemoteDiagnostic {
  // The direction is worked out again from the pan itself, so a refused swipe still shows where it
  // went; one too short or too steep shows 'unknown'.
  const optional = {
    eventKeyAction: typeof phase === 'number' || typeof phase === 'string' ? phase : undefined,
    panState: pan.state,
    translationX: pan.x,
    translationY: pan.y,
    velocityX: pan.velocityX,
    velocityY: pan.velocityY,
    panDirection: type === 'pan' ? (directionOf(pan) ?? 'unknown') : undefined,
    owner,
  };
  // Fields without a value are left out altogether; a 0 stays, since only undefined is filtered.
  const present = Object.fromEntries(Object.entries(optional).filter(([, value]) => value !== undefined));
  return { eventType: type, timestamp: now, normalizedAction: action, context, decision, reason, ...present };
}
