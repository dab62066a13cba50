import { type FacingRect, overlapsAcross } from './facingRect';
import type { FocusTreeNode } from './focusTree';

/** An element that a direction key may lead to, with all that decides between it and another one. */
export interface Candidate {
  node: FocusTreeNode;
  inOwnRoot: boolean;
  overlaps: boolean;
  near: number;
  far: number;
  gapAcross: number;
  cost: number;
  centreDistance: number;
}

// A gap along the direction weighs far more than the same distance across it.
const WEIGHT_ALONG = 13;

const middle = (from: number, to: number) => (from + to) / 2;

export function rateCandidate(
  node: FocusTreeNode,
  inOwnRoot: boolean,
  from: FacingRect,
  to: FacingRect,
): Candidate {
  const along = Math.max(0, to.near - from.far);
  const wider = Math.max(from.end - from.start, to.end - to.start);
  const between = Math.abs(middle(from.start, from.end) - middle(to.start, to.end));
  // Less half of the wider one: else a small button beside a wide row is out of reach.
  const across = Math.max(0, between - wider / 2);
  return {
    node,
    inOwnRoot,
    overlaps: overlapsAcross(from, to),
    near: to.near,
    far: to.far,
    gapAcross: Math.max(0, from.start - to.end, to.start - from.end),
    cost: WEIGHT_ALONG * along * along + across * across,
    centreDistance: Math.hypot(between, middle(from.near, from.far) - middle(to.near, to.far)),
  };
}

/**
 * Whether `next` wins over the best so far. This is no total order, so the candidates are gone through once, in
 * document order; sorted, the result would depend on the sort.
 */
export function beats(next: Candidate, best: Candidate, sideways: boolean): boolean {
  if (next.inOwnRoot !== best.inOwnRoot) return next.inOwnRoot;
  if (next.overlaps !== best.overlaps) {
    if (sideways) return next.overlaps;
    // The short last row of a grid lies nearer than what overlaps below it.
    return next.overlaps ? best.far > next.near : next.far <= best.near;
  }
  if (sideways && next.gapAcross !== best.gapAcross) return next.gapAcross < best.gapAcross;
  if (next.cost !== best.cost) return next.cost < best.cost;
  return next.centreDistance < best.centreDistance;
}
