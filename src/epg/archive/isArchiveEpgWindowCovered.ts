import type { EpgProgram } from '../../library/epgTypes';

/** Whether the programmes, in any order, fill the span without a gap. */
export function isArchiveEpgWindowCovered(
  programs: readonly Pick<EpgProgram, 'start' | 'end'>[],
  fromMs: number,
  toMs: number,
): boolean {
  let coveredTo = fromMs;
  for (const { start, end } of [...programs].sort((a, b) => a.start - b.start)) {
    if (start > coveredTo) return false;
    coveredTo = Math.max(coveredTo, end);
    if (coveredTo >= toMs) return true;
  }
  return false;
}
