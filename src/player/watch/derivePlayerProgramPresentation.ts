import { resolveShownTimeMs } from '../../browse/resolveShownPrograms';
import { findCurrentAndNextPrograms } from '../../epg/nowNext/currentProgram';
import type { EpgProgram } from '../../library/epgTypes';
import type { CatchupPlayback } from '../../library/playback/PlaybackStream';

export interface ProgramPresentation {
  currentProgram: EpgProgram | null;
  nextProgram: EpgProgram | null;
  /** How much of the programme has passed. */
  progressPercent: number;
}

function programOf({ programId, channelId, programTitle, startMs, endMs }: CatchupPlayback): EpgProgram {
  return {
    id: programId ?? `catchup:${channelId}:${startMs}`,
    channelId,
    title: programTitle ?? '',
    description: '',
    start: startMs,
    end: endMs,
  };
}

/** The programme that is shown, and the one after it. A guide that has run out shows its last one. */
export function derivePlayerProgramPresentation(
  programs: readonly EpgProgram[],
  catchup: CatchupPlayback | null,
  nowMs: number,
): ProgramPresentation {
  if (catchup) {
    const nextProgram = programs.find(({ start }) => start >= catchup.endMs) ?? null;
    return { currentProgram: programOf(catchup), nextProgram, progressPercent: 100 };
  }
  const at = resolveShownTimeMs(programs, nowMs);
  const { currentProgram, nextProgram } = findCurrentAndNextPrograms(programs, at);
  if (!currentProgram) return { currentProgram, nextProgram, progressPercent: 0 };
  const { start, end } = currentProgram;
  const progressPercent = Math.min(100, Math.max(0, ((at - start) / (end - start)) * 100));
  return { currentProgram, nextProgram, progressPercent };
}
