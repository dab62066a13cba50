import { readdirSync, rmSync, statSync } from 'node:fs';
import { join } from 'node:path';

/** Whoever writes a list soon needs more, and to look through a full folder takes a while. */
const MORE = 32 * 1024 * 1024;

/**
 * Deletes the pictures that nobody has seen for the longest, until so many bytes more are free. Without enough of them it
 * deletes none and gives false.
 */
export function clearPictures(folder: string, bytes: number): boolean {
  try {
    const pictures = readdirSync(folder).map((name) => {
      const path = join(folder, name);
      const { size = 0, atimeMs = 0 } = statSync(path, { throwIfNoEntry: false }) ?? {};
      return { path, size, atimeMs };
    });
    if (pictures.reduce((sum, { size }) => sum + size, 0) < bytes) return false;
    let missing = bytes + MORE;
    for (const { path, size } of pictures.sort((a, b) => a.atimeMs - b.atimeMs)) {
      if (missing <= 0) break;
      rmSync(path, { force: true });
      missing -= size;
    }
    return true;
  } catch {
    // There are none yet.
    return false;
  }
}
