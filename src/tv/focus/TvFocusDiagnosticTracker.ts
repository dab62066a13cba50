/*
 * Reports, for each change of focus, how far it went and whether the last direction key explains
 * it. `recordInput` keeps the latest recognised key; `recordFocus` compares the new index with the
 * previous one of the same surface, passes the result to `onRecord` and also returns it. Only
 * focus moved by the platform is held against an expected distance or a time limit.
 */
import { clock } from '../../native/clock';

export type TvFocusDiagnosticSource = 'native' | 'page' | 'restore' | 'category-entry';
type Direction = 'up' | 'down' | 'left' | 'right';

/** An item of a list has taken focus. */
export interface TvFocusReport {
  surface: string;
  index: number;
  itemCount: number;
  /** Items in a row. */
  step: number;
  /** Who moved the focus: the platform in answer to a key, or the list. */
  source: TvFocusDiagnosticSource;
  /**
   * The clock is read when this is absent. A given time must be on the same scale as that of the
   * inputs, since the two are subtracted.
   */
  nowMs?: number;
}

export interface TvFocusTransition {
  surface: string;
  direction: Direction | null;
  oldIndex: number | null;
  newIndex: number;
  /**
   * Null when no key is known or the list itself moved the focus; there is then nothing to
   * compare.
   */
  expectedDelta: number | null;
  actualDelta: number | null;
  source: TvFocusDiagnosticSource;
  /**
   * Null until a first key has been recognised.
   */
  inputAgeMs: number | null;
  delayed: boolean;
  unexpectedDelta: boolean;
}

export interface TvFocusDiagnosticTracker {
  recordInput(event: RemoteInput, at?: number): void;
  recordFocus(report: TvFocusReport): TvFocusTransition;
}

/**
 * The fields are unknown because raw remote events come in here; they are checked before use.
 */
interface RemoteInput {
  eventType?: unknown;
  eventKeyAction?: unknown;
}

/** Focus that answers a key later than this came from something else. */
export const TV_FOCUS_DIAGNOSTIC_LATE_MS = 1500;

/**
 * Each direction is entered under three names: `left` also gives `longLeft` and `swipeLeft`.
 */
const INPUTS = new Map<string, { direction: Direction; kind: 'native' | 'page' }>([
  ...(['up', 'down', 'left', 'right'] as const).flatMap((direction) => {
    const suffix = direction[0]?.toUpperCase() + direction.slice(1);
    return [direction, `long${suffix}`, `swipe${suffix}`].map(
      (type) => [type, { direction, kind: 'native' }] as const,
    );
  }),
  ['pageUp', { direction: 'up', kind: 'page' }],
  ['channelUp', { direction: 'up', kind: 'page' }],
  ['pageDown', { direction: 'down', kind: 'page' }],
  ['channelDown', { direction: 'down', kind: 'page' }],
]);

/**
 * An event without a phase is accepted, but one with a phase other than 0, 1 or 2 is not. Whatever
 * is not recognised ends as null.
 */
export function resolveTvFocusDiagnosticInput({ eventType, eventKeyAction }: RemoteInput) {
  const hasKnownPhase = eventKeyAction === undefined || [0, 1, 2].includes(eventKeyAction as number);
  return (hasKnownPhase && typeof eventType === 'string' && INPUTS.get(eventType)) || null;
}

/**
 * In rows of five, down is 5 and up is -5, while left and right are one item whatever the step.
 */
function expectedDeltaOf(direction: Direction | null, step: number): number | null {
  if (!direction) return null;
  return { left: -1, right: 1, up: -step, down: step }[direction];
}

/** Compares each focus move of a list with the key before it. */
export function createTvFocusDiagnosticTracker({
  onRecord,
}: {
  onRecord(transition: TvFocusTransition): void;
}): TvFocusDiagnosticTracker {
  // Kept by surface, so focus that returns to a list is compared with where it last was in that
  // list.
  const lastIndexes = new Map<string, number>();
  // Shared by all surfaces and not cleared by a focus change. Several changes after one key are
  // each measured against it, with a growing age.
  let lastInput: { direction: Direction; at: number } | null = null;

  return {
    recordInput(event, at = clock.now()) {
      const input = resolveTvFocusDiagnosticInput(event);
      if (input) lastInput = { direction: input.direction, at };
    },
    recordFocus({ surface, index, itemCount, source, nowMs = clock.now(), ...report }) {
      // A step below 1 would expect no movement, or movement the wrong way, for up and down.
      const step = Math.max(1, report.step);
      const direction = lastInput?.direction ?? null;
      // Held at 0 or more, in case the focus carries an earlier time than the key.
      const inputAgeMs = lastInput && Math.max(0, nowMs - lastInput.at);
      const oldIndex = lastIndexes.get(surface) ?? null;
      // The first focus of a surface has no previous index and therefore can't be late. A later
      // platform move with no key recorded does count as delayed.
      const isNativeMove = source === 'native' && oldIndex !== null;
      const expectedDelta = source === 'native' ? expectedDeltaOf(direction, step) : null;
      const actualDelta = oldIndex === null ? null : index - oldIndex;
      // Where the last row is short, down leads to its last item.
      const isShortLastRow =
        direction === 'down' &&
        step > 1 &&
        oldIndex !== null &&
        oldIndex + step >= itemCount &&
        index > oldIndex &&
        index - oldIndex <= step;
      // For down from 9 to 11 among 12 items in rows of five, 5 is expected and 2 found. Since 9 +
      // 5 reaches past the end, the short last row explains it and the move isn't marked as
      // unexpected.
      const transition: TvFocusTransition = {
        surface,
        direction,
        oldIndex,
        newIndex: index,
        expectedDelta,
        actualDelta,
        source,
        inputAgeMs,
        delayed: isNativeMove && (inputAgeMs === null || inputAgeMs > TV_FOCUS_DIAGNOSTIC_LATE_MS),
        unexpectedDelta:
          expectedDelta !== null && actualDelta !== null && expectedDelta !== actualDelta && !isShortLastRow,
      };
      // Stored after the old index was read and before the callback, so a report made from within
      // the callback already sees the new position.
      lastIndexes.set(surface, index);
      onRecord(transition);
      return transition;
    },
  };
}
