import type { Direction } from './facingRect';
import type { FocusScroller } from './focusTree';

export interface FocusChangeEvent {
  /** The element that gains or loses focus; `tagOf` gives its tag. */
  target: unknown;
}

/** What a view asks of the focus engine. It may all change while the view is mounted. */
export interface FocusNodeProps {
  focusable?: boolean;
  /** Unset: presses reach it. */
  unpressable?: boolean;
  preferred?: boolean;
  /** Has focus for a while only: a layer that is uncovered gives it back to whoever had it before. */
  transient?: boolean;
  links?: Partial<Record<Direction, number>>;
  centred?: boolean;
  guide?: {
    autoFocus: boolean;
    destinations(): number[];
    traps: Partial<Record<Direction, boolean>>;
    onFocusEnter?(): void;
    onFocusLeave?(): void;
  };
  /** A list that keeps an offset of its own scrolls itself and gives the way it went. */
  scroller?: FocusScroller & { scrollBy?(distance: number): number };
  onFocusCapture?(event: FocusChangeEvent): void;
  onFocus?(event: FocusChangeEvent): void;
  onBlur?(event: FocusChangeEvent): void;
  onPress?(event: { target: unknown }): void;
  onLongPress?(event: { target: unknown }): void;
}

/** A view that matters to focus, from its first commit to its last. */
export class FocusNode {
  tag = 0;
  /** What the page knows the view by; kept after unmounting, since the last `onBlur` names it. */
  view: unknown = null;
  mounted = false;
  props: FocusNodeProps = {};
  /** Of a guide: the tag of the child that had focus last. */
  lastFocused: number | null = null;

  constructor(readonly root: FocusRoot) {}
}

/**
 * A part of the screen that is covered and uncovered as a whole: a route, a modal, or all that stands beside the
 * stack.
 */
export class FocusRoot {
  covered = false;
  /** What focus returns to when the root is uncovered. */
  last: FocusNode | null = null;
  lastAt = 0;
  /** Nothing in it has had focus yet, so its first guide may take it unasked. */
  awaitsFocus = true;
  guides = 0;
  /** The back key, after all handlers have let it pass. */
  onBack: (() => void) | null = null;

  constructor(readonly kind: 'route' | 'beside' | 'modal') {}
}
