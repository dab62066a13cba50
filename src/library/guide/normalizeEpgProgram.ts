import type { EpgProgram } from '../epgTypes';
import {
  EPG_DB_DESCRIPTION_MAX_CHARS,
  EPG_DB_MAX_PROGRAM_DURATION_MS,
  EPG_DB_TITLE_MAX_CHARS,
} from './epgLimits';

const UNKNOWN_TITLE = 'Unknown Title';

/** The programme as it is stored, or nothing when its times make no sense. */
export function normalizeEpgProgram(program: EpgProgram): Required<EpgProgram> | undefined {
  const { id, channelId, start, end } = program;
  const duration = end - start;
  // Written so that a missing time, which makes the duration no number, is refused too.
  if (!(duration > 0 && duration <= EPG_DB_MAX_PROGRAM_DURATION_MS)) return undefined;
  const title = (program.title || UNKNOWN_TITLE).trim().slice(0, EPG_DB_TITLE_MAX_CHARS) || UNKNOWN_TITLE;
  const description = (program.description || '').trim().slice(0, EPG_DB_DESCRIPTION_MAX_CHARS);
  return { id, channelId, title, description, start, end };
}

export function normalizeEpgPrograms(programs: Iterable<EpgProgram>): Required<EpgProgram>[] {
  const stored: Required<EpgProgram>[] = [];
  for (const program of programs) {
    const normalized = normalizeEpgProgram(program);
    if (normalized) stored.push(normalized);
  }
  return stored;
}
