/** The item itself, or what stands in its place now that it has gone. */
export function resolveNearestTvFocusKey(options: {
  orderedKeys: readonly string[];
  triggerKey: string | null | undefined;
  triggerIndex?: number | null;
}): string | null {
  const { orderedKeys, triggerKey, triggerIndex } = options;
  if (triggerKey != null && orderedKeys.includes(triggerKey)) return triggerKey;
  const place = Number.isInteger(triggerIndex) ? (triggerIndex as number) : 0;
  return orderedKeys[Math.min(Math.max(0, place), orderedKeys.length - 1)] ?? null;
}
