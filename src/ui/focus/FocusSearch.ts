import { beats, type Candidate, rateCandidate } from './Candidate';
import { type Direction, type FacingRect, isSideways } from './facingRect';
import { ancestorsOf, type FocusTree, type FocusTreeNode, isInside } from './focusTree';
import { clampRect, isEmptyRect, type Rect } from './rect';
import { ScrollBounds } from './ScrollBounds';

// Neighbours whose edges differ by the fraction of a pixel stand in one line.
const ALIGNED = 1;

/** Answers which element takes focus, on one measured picture of the top layer. */
export class FocusSearch {
  readonly #byTag: Map<number, FocusTreeNode>;
  readonly #tree;
  readonly #viewport;

  constructor(tree: FocusTree, viewport: Rect) {
    this.#tree = tree;
    this.#viewport = viewport;
    this.#byTag = new Map(tree.map((node) => [node.tag, node]));
  }

  /** Where a direction key leads from the focused element; `null` when nothing moves. */
  next(tag: number, direction: Direction): FocusTreeNode | null {
    const origin = this.#byTag.get(tag);
    if (!origin) return null;
    const traps = ancestorsOf(origin).filter((guide) => guide.guide?.traps[direction]);
    const link = origin.links?.[direction];
    if (link === tag) return null;
    const linked = link === undefined ? undefined : this.#byTag.get(link);
    if (linked?.focusable && isWithinAll(linked, traps)) return linked;
    const nearest = this.#nearest(origin, direction, traps);
    return nearest && this.#enter(nearest, traps, origin);
  }

  /** Where a direction key leads while focus is nowhere. */
  first(last: { tag: number | null; guidesAround: readonly number[] }, direction: Direction) {
    const bounds = last.guidesAround
      .map((tag) => this.#byTag.get(tag))
      .filter((guide) => guide?.guide?.traps[direction]) as FocusTreeNode[];
    const within = this.#tree.filter((node) =>
      bounds.every((guide) => guide === node || isInside(node, guide)),
    );
    const elements = within.filter((node) => node.focusable);
    return (
      elements.find((element) => element.tag === last.tag) ??
      elements.find((element) => element.preferred) ??
      this.firstAutoFocus(within, bounds) ??
      elements.find((element) => this.#isVisible(element)) ??
      elements[0] ??
      null
    );
  }

  /** What the first guide with automatic focus gives to somebody who comes from outside. */
  firstAutoFocus(among: FocusTree = this.#tree, bounds: FocusTreeNode[] = []): FocusTreeNode | null {
    for (const guide of among) {
      if (!guide.guide?.autoFocus) continue;
      const child = this.#tree.find((node) => node.focusable && isInside(node, guide));
      if (child) return this.#enter(guide, bounds, null);
    }
    return null;
  }

  #nearest(origin: FocusTreeNode, direction: Direction, traps: FocusTreeNode[]): FocusTreeNode | null {
    const bounds = new ScrollBounds(origin, direction, this.#viewport);
    const sideways = isSideways(direction);
    const doorways = this.#doorways(traps);
    let best: Candidate | null = null;
    for (const node of this.#tree) {
      const isDoorway = doorways.includes(node);
      if (node === origin || !(node.focusable || isDoorway) || !isWithinAll(node, traps)) continue;
      const seen = bounds.between(node);
      if (!seen) continue;
      const inOwnRoot = node.root === origin.root;
      const lies = isDoorway ? isDoorwayAhead(seen, sideways && !inOwnRoot) : isAhead(seen);
      if (!lies) continue;
      const next = rateCandidate(node, inOwnRoot, seen.from, seen.to);
      if (!best || beats(next, best, sideways)) best = next;
    }
    if (!best) return null;
    const { node } = best;
    return doorways.find((doorway) => doorway.root === node.root && covers(doorway.rect, node.rect)) ?? node;
  }

  /** Guides that hold nothing themselves and send focus elsewhere. */
  #doorways(traps: FocusTreeNode[]): FocusTreeNode[] {
    const filled = new Set<FocusTreeNode>();
    for (const node of this.#tree)
      if (node.focusable) for (const guide of ancestorsOf(node)) filled.add(guide);
    return this.#tree.filter((node) => node.guide && !filled.has(node) && this.#destination(node, traps));
  }

  #destination(guide: FocusTreeNode, traps: FocusTreeNode[]): FocusTreeNode | undefined {
    return guide.guide?.destinations
      .map((tag) => this.#byTag.get(tag))
      .find((node) => node?.focusable && isWithinAll(node, traps));
  }

  /** Goes through the guides on the way to `target`, outermost first; each may choose another element. */
  #enter(target: FocusTreeNode, traps: FocusTreeNode[], origin: FocusTreeNode | null): FocusTreeNode | null {
    const entered = new Set<FocusTreeNode>();
    let chosen = target;
    for (;;) {
      const guide = [chosen, ...ancestorsOf(chosen)].findLast(
        (node) => node.guide && !entered.has(node) && !(origin && isInside(origin, node)),
      );
      if (!guide?.guide) return chosen.focusable ? chosen : null;
      entered.add(guide);
      const destination = this.#destination(guide, traps);
      if (destination) return destination;
      if (!guide.guide.autoFocus) continue;
      const { lastFocused } = guide.guide;
      const children = this.#tree.filter((node) => node.focusable && isInside(node, guide));
      const remembered =
        children.find((child) => child.preferred) ?? children.find((child) => child.tag === lastFocused);
      if (remembered) return remembered;
      chosen = children[0] ?? chosen;
    }
  }

  #isVisible(element: FocusTreeNode): boolean {
    const scrollers = ancestorsOf(element).filter((node) => node.scroller);
    const shown = scrollers.reduce((rect, scroller) => clampRect(rect, scroller.rect), element.rect);
    return !isEmptyRect(clampRect(shown, this.#viewport));
  }
}

const isWithinAll = (node: FocusTreeNode, guides: FocusTreeNode[]) =>
  guides.every((guide) => isInside(node, guide));

interface Seen {
  from: FacingRect;
  to: FacingRect;
}

const isAhead = ({ from, to }: Seen) => to.near > from.near + ALIGNED && to.far > from.far + ALIGNED;

function isDoorwayAhead({ from, to }: Seen, farEdgeIsEnough: boolean): boolean {
  const centre = (from.near + from.far) / 2;
  return (farEdgeIsEnough ? to.far : to.near) > centre;
}

function covers(doorway: Rect, element: Rect): boolean {
  const x = (element.left + element.right) / 2;
  const y = (element.top + element.bottom) / 2;
  return doorway.left <= x && x <= doorway.right && doorway.top <= y && y <= doorway.bottom;
}
