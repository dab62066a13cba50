import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const ENDING = process.platform === 'win32' ? '.exe' : '';

/**
 * The two programs that convert and describe media; null unless both are on the PATH.
 * @returns {{ ffmpeg: string, ffprobe: string } | null}
 */
export function findConverter(environment = process.env) {
  const folders = (environment.PATH ?? '').split(delimiter).filter(Boolean);
  /** @param {string} name */
  const find = (name) => folders.map((folder) => join(folder, name + ENDING)).find(isExecutable);
  const ffmpeg = find('ffmpeg');
  const ffprobe = find('ffprobe');
  return ffmpeg && ffprobe ? { ffmpeg, ffprobe } : null;
}

/** @param {string} file */
function isExecutable(file) {
  try {
    accessSync(file, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}
