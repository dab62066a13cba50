/** Longer than the press that brought the focus to the edge. */
export const TV_LEFT_EDGE_FOCUS_SETTLE_MS = 250;

/** A left press that moves focus into the first column does not open the drawer as well; the next one does. */
export function shouldOpenDrawerOnTvLeft(options: {
  isAtLeftEdge: boolean;
  lastFocusMoveAt: number | null;
  lastLeftEdgeBlurAt?: number | null;
  now: number;
  settleMs?: number;
}): boolean {
  const { isAtLeftEdge, lastFocusMoveAt, lastLeftEdgeBlurAt, now } = options;
  const { settleMs = TV_LEFT_EDGE_FOCUS_SETTLE_MS } = options;
  const sinceBlur = lastLeftEdgeBlurAt == null ? -1 : now - lastLeftEdgeBlurAt;
  if (sinceBlur >= 0 && sinceBlur <= settleMs) return true;
  return isAtLeftEdge && (lastFocusMoveAt === null || now - lastFocusMoveAt >= settleMs);
}
