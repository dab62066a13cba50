import type { EpgTimeBounds } from '../../library/epgTimeline/epgTimeBounds';
import type { EpgProgram, EpgRecord } from '../../library/epgTypes';

export type EpgTimeRange = EpgTimeBounds;

/** What of the requested time is not covered yet. Ranges that touch count as one. */
export function getUncoveredEpgWindowRanges(
  requested: EpgTimeRange,
  covered: EpgTimeRange | null,
): EpgTimeRange[] {
  if (!covered || requested.endMs < covered.startMs || requested.startMs > covered.endMs) return [requested];
  const pieces: EpgTimeRange[] = [];
  if (requested.startMs < covered.startMs)
    pieces.push({ startMs: requested.startMs, endMs: covered.startMs });
  if (requested.endMs > covered.endMs) pieces.push({ startMs: covered.endMs, endMs: requested.endMs });
  return pieces;
}

function overlaps({ start, end }: EpgProgram, { startMs, endMs }: EpgTimeRange): boolean {
  const isValid = Number.isFinite(start) && Number.isFinite(end) && end > start;
  return isValid && end > startMs && start < endMs;
}

/** The programmes of both records under these keys and in this time; `incoming` replaces what it repeats. */
export function mergeEpgVisibleWindow(
  base: EpgRecord,
  incoming: EpgRecord,
  keys: ReadonlySet<string>,
  window: EpgTimeRange,
): EpgRecord {
  const merged: EpgRecord = Object.create(null);
  for (const key of keys) {
    const programs = new Map<string, EpgProgram>();
    for (const record of [base, incoming]) {
      for (const program of record[key] ?? []) {
        if (!overlaps(program, window)) continue;
        programs.set(JSON.stringify([program.id, program.start, program.end]), program);
      }
    }
    if (programs.size > 0) merged[key] = [...programs.values()].sort((a, b) => a.start - b.start);
  }
  return merged;
}
