import { normalizeDisplayText } from '../../core/displayText/normalizeDisplayText';
import type { EpgProgram } from '../epgTypes';

/** The programmes with repaired texts; a list without damage is returned as it is. */
export function normalizeEpgProgramsForDisplay(programs: EpgProgram[]): EpgProgram[] {
  let repaired: EpgProgram[] | undefined;
  programs.forEach((program, index) => {
    const title = normalizeDisplayText(program.title);
    const description = normalizeDisplayText(program.description);
    if (title === program.title && description === program.description) return;
    repaired ??= [...programs];
    repaired[index] = { ...program, title, description };
  });
  return repaired ?? programs;
}
