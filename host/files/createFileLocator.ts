import { realpath } from 'node:fs/promises';
import { basename, dirname, join, relative, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

async function withoutLinks(folder: string): Promise<string> {
  try {
    return await realpath(folder);
  } catch (error) {
    const parent = dirname(folder);
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT' || parent === folder) throw error;
    return join(await withoutLinks(parent), basename(folder));
  }
}

/**
 * Turns "file://" addresses into paths, and rejects every one that leads out of the folder: by "..", by
 * encoded signs, or through a link in one of its folders. The last part may be a link; whoever writes there
 * must not follow it.
 */
export function createFileLocator(folder: string): (uri: string) => Promise<string> {
  return async (uri) => {
    const asked = fileURLToPath(uri);
    const root = await withoutLinks(folder);
    const path =
      relative(folder, asked) === '' ? root : join(await withoutLinks(dirname(asked)), basename(asked));
    if (path !== root && !path.startsWith(root + sep))
      throw new Error('The file lies outside the cache folder');
    return path;
  };
}
