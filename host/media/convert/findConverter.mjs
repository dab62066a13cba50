import { findProgram } from '../../findProgram.mjs';

/**
 * The two programs that convert and describe media; null unless both are on the PATH.
 * @returns {{ ffmpeg: string, ffprobe: string } | null}
 */
export function findConverter(environment = process.env) {
  const ffmpeg = findProgram(['ffmpeg'], environment);
  const ffprobe = findProgram(['ffprobe'], environment);
  return ffmpeg && ffprobe ? { ffmpeg, ffprobe } : null;
}
