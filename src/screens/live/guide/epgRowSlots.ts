import { getEpgProgramPlaybackState } from '../../../library/epgTimeline/programState';
import type { EpgProgram } from '../../../library/epgTypes';

const MINUTE_MS = 60_000;

/** A programme as a block of its row, in pixels from the start of the timeline. */
export interface EpgRowSlot {
  prog: EpgProgram;
  /** Its place among the channel's programmes. */
  idx: number;
  leftOffset: number;
  width: number;
  isNow: boolean;
  isPast: boolean;
  isCatchupAvailable: boolean;
}

/** What has been and can't be played once more takes no tap. */
export const isEpgProgramBlockClickable = ({ isNow, isPast, isCatchupAvailable }: EpgRowSlot): boolean =>
  isNow || isCatchupAvailable || !isPast;

/** The first programme that ends after the time; 0 when none does. */
function findFirstEndingAfter(programs: readonly EpgProgram[], timeMs: number): number {
  let low = 0;
  let high = programs.length - 1;
  let found = 0;
  while (low <= high) {
    const middle = (low + high) >> 1;
    if ((programs[middle] as EpgProgram).end > timeMs) {
      found = middle;
      high = middle - 1;
    } else low = middle + 1;
  }
  return found;
}

/** The blocks of one row between the window's times. `programs` are sorted and do not overlap. */
export function buildEpgRowSlotLayout(row: {
  programs: readonly EpgProgram[];
  timelineStartMs: number;
  timelineEndMs: number;
  windowStartMs: number;
  windowEndMs: number;
  nowMs: number;
  pixelsPerMinute: number;
  channelHasCatchup: boolean;
  catchupWindowMs: number;
}): EpgRowSlot[] {
  const { programs, timelineStartMs, timelineEndMs, windowStartMs, windowEndMs, pixelsPerMinute } = row;
  const slots: EpgRowSlot[] = [];
  for (let idx = findFirstEndingAfter(programs, windowStartMs); idx < programs.length; idx += 1) {
    const prog = programs[idx] as EpgProgram;
    if (prog.start >= windowEndMs) break;
    if (prog.end <= windowStartMs) continue;
    const startMs = Math.max(prog.start, timelineStartMs);
    const endMs = Math.min(prog.end, timelineEndMs);
    const { isNow, isPast, isCatchupAvailable } = getEpgProgramPlaybackState({
      nowMs: row.nowMs,
      startMs: prog.start,
      endMs: prog.end,
      hasCatchup: row.channelHasCatchup,
      catchupWindowMs: row.catchupWindowMs,
    });
    slots.push({
      prog,
      idx,
      leftOffset: ((startMs - timelineStartMs) / MINUTE_MS) * pixelsPerMinute,
      width: ((endMs - startMs) / MINUTE_MS) * pixelsPerMinute,
      isNow,
      isPast,
      isCatchupAvailable,
    });
  }
  return slots;
}
