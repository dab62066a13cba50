/*
 * Decides for each remote event whether a list should jump, with the rules themselves kept in
 * `fastScrollRules`. `handle` filters by policy, key and phase, reads the current index, notes the
 * event and then asks for a target, which the caller can still refuse. The two noted events
 * persist between calls and shape later answers, so lists must not share an instance.
 */
import { clock } from '../../native/clock';
import { isListIndex } from '../lists/gridLayout';
import {
  type FastScrollEvent,
  NO_EVENT,
  resolveTVFastScrollEvent,
  resolveTVFastScrollTargetIndex,
  shouldAllowTVFastScrollKeyUp,
  shouldHandleTVFastScrollEvent,
  type TvDirectionalHandlingPolicy,
  type TvFastScrollMove,
} from './fastScrollRules';

export interface TVListFastScrollOptions {
  enabled: boolean;
  itemCount: number;
  /** The item that has focus as the list sees it, or -1. */
  getCurrentIndex(): number;
  directionalHandlingPolicy?: TvDirectionalHandlingPolicy;
  /** Items that one move passes: the columns of a grid. */
  step?: number;
  pageStep?: number;
  isAdjacentMounted?(index: number, direction: 'up' | 'down'): boolean;
  /** May refuse a jump. */
  shouldHandleMove?(jump: {
    direction: 'up' | 'down';
    currentIndex: number;
    targetIndex: number;
    move: TvFastScrollMove;
  }): boolean;
  /** Scrolls the list and asks for focus. */
  onTargetIndex(targetIndex: number, move: TvFastScrollMove): void;
}

/** Turns remote events into jumps through a list of which only a part is mounted. */
export class TVListFastScroll {
  /**
   * Holds the last event that passed the filters, even if no jump came of it.
   */
  #lastHandled = NO_EVENT;
  /**
   * Holds presses and repeats only, so that a release can be matched with the key-down before it.
   */
  #lastKeyDown = NO_EVENT;

  reset(): void {
    this.#lastHandled = NO_EVENT;
    this.#lastKeyDown = NO_EVENT;
  }

  handle(event: FastScrollEvent, options: TVListFastScrollOptions): void {
    const { step = 1, directionalHandlingPolicy: policy = 'legacy-edge-rescue' } = options;
    if (!shouldHandleTVFastScrollEvent({ platformOS: 'android', policy, event })) return;
    const nowMs = clock.now();
    const allowKeyUp = event.eventKeyAction === 1;
    const direction = resolveTVFastScrollEvent(event, { allowKeyUp })?.direction;
    if (!direction) return;
    const lastKeyDown = this.#lastKeyDown;
    if (allowKeyUp && !shouldAllowTVFastScrollKeyUp({ event, direction, lastKeyDown, nowMs })) return;
    const currentIndex = options.getCurrentIndex();
    // An index of -1 stops here, before anything is noted, so keys pressed while the list has no
    // focus don't count as the start of a repeat.
    if (!isListIndex(currentIndex)) return;

    // Must be read before the next line overwrites it, or each event would be compared with
    // itself.
    const previousEvent = this.#lastHandled;
    this.#lastHandled = { direction, at: nowMs };
    if (event.eventKeyAction === 0 || event.eventKeyAction === 2) this.#lastKeyDown = this.#lastHandled;
    // From 12 with a step of 5 this is 17 for down and 7 for up. It can lie outside the list: up
    // from 2 gives -3.
    const neighbour = currentIndex + (direction === 'down' ? step : -step);
    // The named fields follow the spread, so the boolean `isAdjacentMounted` replaces the callback
    // of the same name.
    const jump = resolveTVFastScrollTargetIndex({
      ...options,
      currentIndex,
      event,
      isAdjacentMounted: options.isAdjacentMounted?.(neighbour, direction),
      previousEvent,
      nowMs,
      allowKeyUp,
    });
    if (!jump) return;
    const { targetIndex, move } = jump;
    // Only an exact false refuses; a missing callback yields undefined and the jump goes ahead.
    if (options.shouldHandleMove?.({ direction, currentIndex, targetIndex, move }) === false) return;
    options.onTargetIndex(targetIndex, move);
  }
}
