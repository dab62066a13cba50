import type { EpgProgram, EpgRecord } from '../epgTypes';

export interface EpgTimeBounds {
  startMs: number;
  endMs: number;
}

type ProgramTimes = Pick<EpgProgram, 'start' | 'end'>;

function boundsOf(lists: readonly (readonly ProgramTimes[])[]): EpgTimeBounds | null {
  let startMs = Number.POSITIVE_INFINITY;
  let endMs = Number.NEGATIVE_INFINITY;
  for (const programs of lists) {
    for (const { start, end } of programs) {
      if (Number.isFinite(start) && start < startMs) startMs = start;
      if (Number.isFinite(end) && end > endMs) endMs = end;
    }
  }
  return Number.isFinite(startMs) && endMs > startMs ? { startMs, endMs } : null;
}

export function getEpgProgramTimeBounds(programs: readonly ProgramTimes[]): EpgTimeBounds | null {
  return boundsOf([programs]);
}

/** The time that the record covers, for the given channels or for all. */
export function getEpgRecordTimeBounds(
  record: EpgRecord,
  channelKeys: readonly string[] = [],
): EpgTimeBounds | null {
  const keys = channelKeys.filter(Boolean);
  return boundsOf(keys.length > 0 ? keys.map((key) => record[key] ?? []) : Object.values(record));
}

/** The present time, moved into the guide's range: a guide that has run out shows its last programme. */
export function resolveEpgDisplayNowMs({
  nowMs,
  bounds,
}: {
  nowMs: number;
  bounds: EpgTimeBounds | null | undefined;
}): number {
  if (!bounds || !Number.isFinite(nowMs)) return nowMs;
  const { startMs, endMs } = bounds;
  const isValid = Number.isFinite(startMs) && Number.isFinite(endMs) && endMs > startMs;
  return isValid ? Math.min(Math.max(nowMs, startMs), endMs - 1) : nowMs;
}
