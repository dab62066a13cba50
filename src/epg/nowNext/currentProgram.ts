import type { EpgProgram, EpgRecord } from '../../library/epgTypes';

type Programs = readonly EpgProgram[] | null | undefined;

export interface CurrentAndNextPrograms {
  currentProgram: EpgProgram | null;
  nextProgram: EpgProgram | null;
  currentIndex: number;
  nextIndex: number;
}

// All searches want lists that are sorted by start.

/** The programme that runs at the time; −1 when none does. */
export function findCurrentProgramIndex(programs: Programs, time: Date | number): number {
  const at = Number(time);
  let low = 0;
  let high = (programs?.length ?? 0) - 1;
  while (low <= high) {
    const middle = Math.floor((low + high) / 2);
    const { start, end } = programs![middle]!;
    if (start <= at && at < end) return middle;
    if (start > at) high = middle - 1;
    else low = middle + 1;
  }
  return -1;
}

/** The first programme that starts after the time; −1 when none does. */
export function findNextProgramIndex(programs: Programs, time: Date | number): number {
  const at = Number(time);
  let low = 0;
  let high = programs?.length ?? 0;
  while (low < high) {
    const middle = Math.floor((low + high) / 2);
    if (programs![middle]!.start > at) high = middle;
    else low = middle + 1;
  }
  return low < (programs?.length ?? 0) ? low : -1;
}

export function findCurrentProgram(programs: Programs, time: Date | number): EpgProgram | undefined {
  return programs?.[findCurrentProgramIndex(programs, time)];
}

export function findCurrentAndNextPrograms(programs: Programs, time: Date | number): CurrentAndNextPrograms {
  const currentIndex = findCurrentProgramIndex(programs, time);
  const nextIndex = findNextProgramIndex(programs, time);
  return {
    currentProgram: programs?.[currentIndex] ?? null,
    nextProgram: programs?.[nextIndex] ?? null,
    currentIndex,
    nextIndex,
  };
}

/** Leaves each channel its running and its next programme. */
export function cutToNowAndNext(epg: EpgRecord, now: number): EpgRecord {
  const cut: EpgRecord = Object.create(null);
  for (const [key, programs] of Object.entries(epg)) {
    const { currentProgram, nextProgram } = findCurrentAndNextPrograms(programs, now);
    cut[key] = [currentProgram, nextProgram].filter((program) => program !== null);
  }
  return cut;
}
