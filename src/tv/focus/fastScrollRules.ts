/*
 * Decides whether a remote event makes a list jump, and to which index. On the full path, policy
 * and platform filter the event, a table turns its type into a direction and a reach, and the time
 * since the previous move tells whether it repeats; resolveTvDirectionalScrollIndex then picks the
 * index. Nothing is stored here: the caller passes in the previous event state and gets the next
 * one back with each move, so it has to keep that for the following call.
 */
import { resolveTvDirectionalScrollIndex } from './resolveTvDirectionalScrollIndex';

/** Which remote events a list answers by jumping; all others are left to the platform's focus. */
export type TvDirectionalHandlingPolicy = 'legacy-edge-rescue' | 'page-events-only' | 'disabled';

export interface FastScrollEvent {
  eventType?: unknown;
  /** 0 press, 1 release, 2 repeat. */
  eventKeyAction?: unknown;
}

type Direction = 'up' | 'down';

export interface TvFastScrollMove {
  direction: Direction;
  /** By a page, whatever is mounted. */
  immediate: boolean;
  repeated: boolean;
}

export interface TvFastScrollEventState {
  direction: Direction | null;
  /** Milliseconds since the epoch. */
  at: number;
}

/**
 * A null direction equals neither 'up' nor 'down', so a first move can't count as following
 * another closely, whatever the clock says.
 */
export const NO_EVENT: TvFastScrollEventState = { direction: null, at: 0 };

/** A second move the same way within this time counts as repeated. */
export const TV_FAST_SCROLL_REPEAT_MS = 220;
export const TV_FAST_SCROLL_PAGE_ROWS = 6;
/** A release this soon after a press is that press's own. */
export const TV_FAST_SCROLL_KEY_UP_DEDUPE_MS = 90;

/**
 * The long presses are absent although MOVES makes them immediate, so the policy
 * 'page-events-only' refuses them.
 */
const PAGE_TYPES = new Set(['pageUp', 'pageDown', 'channelUp', 'channelDown']);
const NATIVE_IOS_TYPES = new Set(['up', 'down', 'longUp', 'longDown', 'swipeUp', 'swipeDown']);
const MOVES = new Map<unknown, { direction: Direction; immediate: boolean }>([
  ['up', { direction: 'up', immediate: false }],
  ['down', { direction: 'down', immediate: false }],
  ...['longUp', 'pageUp', 'channelUp'].map((type) => [type, { direction: 'up', immediate: true }] as const),
  ...['longDown', 'pageDown', 'channelDown'].map(
    (type) => [type, { direction: 'down', immediate: true }] as const,
  ),
]);

const isRelease = (event: FastScrollEvent) => event.eventKeyAction === 1;

/**
 * A missing phase counts as a press. A release passes only with allowKeyUp, and any other phase,
 * such as 3 or the text '0', gives null even then.
 */
export function resolveTVFastScrollEvent(event: FastScrollEvent, { allowKeyUp = false } = {}) {
  const { eventType, eventKeyAction: phase } = event;
  const isPress = phase === undefined || phase === 0 || phase === 2;
  if (!isPress && !(allowKeyUp && isRelease(event))) return null;
  return MOVES.get(eventType) ?? null;
}

export const shouldUseNativeTVFocusForFastScrollEvent = (platformOS: string, eventType: unknown): boolean =>
  platformOS === 'ios' && NATIVE_IOS_TYPES.has(eventType as string);

export function shouldHandleTVFastScrollEvent(options: {
  platformOS: string;
  policy: TvDirectionalHandlingPolicy;
  event: FastScrollEvent;
}): boolean {
  const { platformOS, policy, event } = options;
  if (policy === 'disabled') return false;
  if (policy === 'page-events-only')
    return PAGE_TYPES.has(event.eventType as string) && resolveTVFastScrollEvent(event) !== null;
  if (shouldUseNativeTVFocusForFastScrollEvent(platformOS, event.eventType)) return false;
  // A release passes here whenever its type is known. Whether it may also move the list depends on
  // the allowKeyUp that resolveTVFastScrollTargetIndex gets.
  return resolveTVFastScrollEvent(event, { allowKeyUp: isRelease(event) }) !== null;
}

/** Whether a release is a move of its own: some remotes send nothing else. */
export function shouldAllowTVFastScrollKeyUp(options: {
  event: FastScrollEvent;
  direction: Direction;
  lastKeyDown: TvFastScrollEventState;
  nowMs: number;
  dedupeMs?: number;
}): boolean {
  const { event, direction, lastKeyDown, nowMs, dedupeMs = TV_FAST_SCROLL_KEY_UP_DEDUPE_MS } = options;
  if (!isRelease(event) || event.eventType === 'longUp' || event.eventType === 'longDown') return false;
  // With a press of 'down' at 1000, a release of 'down' at 1060 belongs to it (60 is within 90),
  // while one at 1100 is a move of its own. A release the other way counts at once.
  return lastKeyDown.direction !== direction || nowMs - lastKeyDown.at > dedupeMs;
}

export function resolveTVFastScrollTargetIndex(options: {
  enabled: boolean;
  itemCount: number;
  currentIndex: number;
  event: FastScrollEvent;
  step?: number;
  pageStep?: number;
  isAdjacentMounted?: boolean;
  previousEvent: TvFastScrollEventState;
  nowMs: number;
  allowKeyUp?: boolean;
  platformOS?: string;
  directionalHandlingPolicy?: TvDirectionalHandlingPolicy;
}): { targetIndex: number; move: TvFastScrollMove; nextEventState: TvFastScrollEventState } | null {
  const { enabled, itemCount, currentIndex, event, previousEvent, nowMs, allowKeyUp = false } = options;
  // A page is never shorter than a step by default: step 1 gives 6 rows, step 10 gives 10.
  const { step = 1, pageStep = Math.max(step, TV_FAST_SCROLL_PAGE_ROWS), isAdjacentMounted } = options;
  const { platformOS = 'android', directionalHandlingPolicy: policy = 'legacy-edge-rescue' } = options;
  if (!enabled || !shouldHandleTVFastScrollEvent({ platformOS, policy, event })) return null;
  const resolved = resolveTVFastScrollEvent(event, { allowKeyUp });
  if (!resolved) return null;
  const { direction, immediate } = resolved;
  const followsClosely =
    previousEvent.direction === direction && nowMs - previousEvent.at <= TV_FAST_SCROLL_REPEAT_MS;
  // Phase 2 is enough by itself. Otherwise a press at 1220 repeats one the same way at 1000, a
  // press at 1221 doesn't, and a release never does.
  const repeated = event.eventKeyAction === 2 || (!isRelease(event) && followsClosely);
  const targetIndex = resolveTvDirectionalScrollIndex({
    currentIndex,
    itemCount,
    direction,
    step,
    pageStep,
    immediate,
    repeated,
    isAdjacentMounted,
  });
  if (targetIndex === null) return null;
  return {
    targetIndex,
    move: { direction, immediate, repeated },
    nextEventState: { direction, at: nowMs },
  };
}
