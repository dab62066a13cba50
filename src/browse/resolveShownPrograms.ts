import { findCurrentAndNextPrograms } from '../epg/nowNext/currentProgram';
import { getEpgProgramTimeBounds, resolveEpgDisplayNowMs } from '../library/epgTimeline/epgTimeBounds';
import { getQuantizedProgramProgressPercent } from '../library/epgTimeline/programState';
import type { EpgProgram } from '../library/epgTypes';

/** At least one of the programmes is there. */
export interface ShownPrograms {
  currentProgram: EpgProgram | null;
  nextProgram: EpgProgram | null;
  /** Of the current programme, in steps of five. */
  progressPercent?: number;
}

/** What to show as running and next on a channel. Its guide may end, or begin, a little off the present time. */
export function resolveShownPrograms(programs: readonly EpgProgram[], nowMs: number): ShownPrograms | null {
  const shownMs = resolveEpgDisplayNowMs({ nowMs, bounds: getEpgProgramTimeBounds(programs) });
  const { currentProgram, nextProgram } = findCurrentAndNextPrograms(programs, shownMs);
  if (!currentProgram && !nextProgram) return null;
  const progressPercent = currentProgram
    ? getQuantizedProgramProgressPercent(currentProgram, shownMs)
    : undefined;
  return { currentProgram, nextProgram, progressPercent };
}
