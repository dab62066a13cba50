import { findCurrentAndNextPrograms } from '../epg/nowNext/currentProgram';
import { getEpgProgramTimeBounds, resolveEpgDisplayNowMs } from '../library/epgTimeline/epgTimeBounds';
import { getQuantizedProgramProgressPercent } from '../library/epgTimeline/programState';
import type { EpgProgram } from '../library/epgTypes';

/** So far the clock on screen may be behind when a programme begins. */
const MINUTE_MS = 60_000;

/** At least one of the programmes is there. */
export interface ShownPrograms {
  currentProgram: EpgProgram | null;
  nextProgram: EpgProgram | null;
  /** Of the current programme, in steps of five. */
  progressPercent?: number;
}

/**
 * What to show as running and next on a channel. Its guide may have run out, and that of some portals begins with what comes
 * next.
 */
export function resolveShownPrograms(programs: readonly EpgProgram[], nowMs: number): ShownPrograms | null {
  const bounds = getEpgProgramTimeBounds(programs);
  const beginsLater = bounds !== null && bounds.startMs > nowMs + MINUTE_MS;
  const shownMs = beginsLater ? nowMs : resolveEpgDisplayNowMs({ nowMs, bounds });
  const { currentProgram, nextProgram } = findCurrentAndNextPrograms(programs, shownMs);
  if (!currentProgram && !nextProgram) return null;
  const progressPercent = currentProgram
    ? getQuantizedProgramProgressPercent(currentProgram, shownMs)
    : undefined;
  return { currentProgram, nextProgram, progressPercent };
}
