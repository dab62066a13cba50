const MINUTE_MS = 60_000;

/** By the clock on the wall: two hours on, or when the evening's programme begins. */
export function getEpgQuickJumpTargetDate(kind: 'plus2' | 'evening', now: Date): Date {
  const target = new Date(now);
  if (kind === 'plus2') {
    target.setHours(now.getHours() + 2);
    return target;
  }
  target.setHours(20, 15, 0, 0);
  if (target <= now) target.setDate(target.getDate() + 1);
  return target;
}

/** The time at the left edge of the view, some days on. */
export function getEpgDayJumpTargetDate({
  timelineStartMs,
  scrollX,
  pixelsPerMinute,
  dayDelta,
  dayMs,
}: {
  timelineStartMs: number;
  scrollX: number;
  pixelsPerMinute: number;
  dayDelta: number;
  dayMs: number;
}): Date {
  return new Date(timelineStartMs + (scrollX / pixelsPerMinute) * MINUTE_MS + dayDelta * dayMs);
}
