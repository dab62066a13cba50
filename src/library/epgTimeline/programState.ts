/*
 * Works out from millisecond times whether a programme is running, over or still open to catch-up,
 * and how far it has got. The present time is passed in, so no function here reads a clock.
 */
import type { EpgProgram } from '../epgTypes';

export interface EpgProgramPlaybackState {
  isNow: boolean;
  isPast: boolean;
  isCatchupAvailable: boolean;
  isPlayable: boolean;
}

export function getEpgProgramPlaybackState({
  nowMs,
  startMs,
  endMs,
  hasCatchup,
  catchupWindowMs,
}: {
  nowMs: number;
  startMs: number;
  endMs: number;
  hasCatchup: boolean;
  catchupWindowMs: number;
}): EpgProgramPlaybackState {
  const isNow = startMs <= nowMs && nowMs < endMs;
  const isPast = nowMs >= endMs;
  // Zero stands for no catch-up. Otherwise the start has to lie inside the window, not just the
  // end: at 10,000 with a window of 3,000, a programme from 6,900 to 7,500 is out.
  const windowStartMs = hasCatchup && catchupWindowMs > 0 ? nowMs - catchupWindowMs : 0;
  const isCatchupAvailable = isPast && windowStartMs > 0 && startMs >= windowStartMs;
  return { isNow, isPast, isCatchupAvailable, isPlayable: isNow || isCatchupAvailable };
}

type ProgramTimes = Pick<EpgProgram, 'start' | 'end'>;

export function getProgramProgressPercent({ start, end }: ProgramTimes, nowMs: number): number {
  if (end - start <= 0) return 0;
  return Math.min(100, Math.max(0, Math.round(((nowMs - start) / (end - start)) * 100)));
}

/** In steps of five, so that a progress bar redraws rarely; full only when the programme has ended. */
export function getQuantizedProgramProgressPercent(program: ProgramTimes, nowMs: number): number {
  const steps = Math.floor(getProgramProgressPercent(program, nowMs) / 5) * 5;
  // Rounding turns 99.6 into 100 before the end, hence the 95.
  return steps === 100 && nowMs < program.end ? 95 : steps;
}
