import type { EpgProgram } from '../epgTypes';
import { normalizeEpgPrograms } from './normalizeEpgProgram';

/** Sources disagree about the start of one broadcast by seconds. */
export const SAME_START_MS = 60_000;

type StoredProgram = Required<EpgProgram>;

function compareText(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}

function comparePrograms(a: StoredProgram, b: StoredProgram): number {
  return (
    compareText(a.channelId, b.channelId) ||
    a.start - b.start ||
    a.end - b.end ||
    compareText(a.title, b.title)
  );
}

function isSameProgram(a: StoredProgram, b: StoredProgram): boolean {
  return (
    a.channelId === b.channelId &&
    Math.abs(a.start - b.start) <= SAME_START_MS &&
    a.title.toLowerCase() === b.title.toLowerCase()
  );
}

/** Joins two lists; of one programme told twice, the longer description stays, else the existing one. */
export function mergeEpgProgramSlice(
  existing: readonly EpgProgram[],
  incoming: readonly EpgProgram[],
): StoredProgram[] {
  const merged: StoredProgram[] = [];
  for (const program of normalizeEpgPrograms([...existing, ...incoming]).sort(comparePrograms)) {
    const last = merged.at(-1);
    if (!last || !isSameProgram(last, program)) merged.push(program);
    else if (program.description.length > last.description.length) merged[merged.length - 1] = program;
  }
  return merged;
}
