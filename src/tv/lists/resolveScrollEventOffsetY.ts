/** Where a vertical list stands after a scroll event. */
export function resolveScrollEventOffsetY(event: {
  nativeEvent?: { contentOffset?: { y?: unknown } };
}): number | null {
  const y = event.nativeEvent?.contentOffset?.y;
  return Number.isFinite(y) ? (y as number) : null;
}
