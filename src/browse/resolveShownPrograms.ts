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
 * The time at which to look into a channel's guide. It may have run out, and that of some portals begins with what comes
 * next.
 */
export function resolveShownTimeMs(programs: readonly EpgProgram[], nowMs: number): number {
  const bounds = getEpgProgramTimeBounds(programs);
  const beginsLater = bounds !== null && bounds.startMs > nowMs + MINUTE_MS;
  return beginsLater ? nowMs : resolveEpgDisplayNowMs({ nowMs, bounds });
}

/** What to show as running and next on a channel. */
export function resolveShownPrograms(programs: readonly EpgProgram[], nowMs: number): ShownPrograms | null {
  const shownMs = resolveShownTimeMs(programs, nowMs);
  const { currentProgram, nextProgram } = findCurrentAndNextPrograms(programs, shownMs);
  if (!currentProgram && !nextProgram) return null;
  const progressPercent = currentProgram
    ? getQuantizedProgramProgressPercent(currentProgram, shownMs)
    : undefined;
  return { currentProgram, nextProgram, progressPercent };
}
