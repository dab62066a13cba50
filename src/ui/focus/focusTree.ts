import type { Direction } from './facingRect';
import type { Rect } from './rect';

/**
 * What the search knows of the page: the views that matter to focus, measured together, in document order.
 * Only the top layer is in it.
 */
export type FocusTree = readonly FocusTreeNode[];

export interface FocusTreeNode {
  tag: number;
  parent: FocusTreeNode | null;
  /** The top route or the views beside the stack; a modal is one root. */
  root: object;
  rect: Rect;
  focusable: boolean;
  preferred: boolean;
  links: Partial<Record<Direction, number>> | null;
  guide: FocusGuide | null;
  scroller: FocusScroller | null;
}

export interface FocusGuide {
  autoFocus: boolean;
  /** Tags, in order. */
  destinations: readonly number[];
  traps: Partial<Record<Direction, boolean>>;
  lastFocused: number | null;
}

export interface FocusScroller {
  horizontal: boolean;
  /** Only virtualised lists have it: the sides where items are still to be mounted. */
  unmounted: { before: boolean; after: boolean } | null;
}

export function ancestorsOf(node: FocusTreeNode): FocusTreeNode[] {
  const ancestors: FocusTreeNode[] = [];
  for (let parent = node.parent; parent; parent = parent.parent) ancestors.push(parent);
  return ancestors;
}

export function isInside(node: FocusTreeNode, container: FocusTreeNode): boolean {
  for (let parent = node.parent; parent; parent = parent.parent) if (parent === container) return true;
  return false;
}
