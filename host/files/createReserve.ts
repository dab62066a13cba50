import { randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { rm, statfs } from 'node:fs/promises';
import { join } from 'node:path';
import { KEPT_FREE } from '../keptFree';
import { replaceFile } from './replaceFile';

/** The databases of the first screen take some hundred KB, and people change a lot before the rest is used up. */
export const RESERVED = 8 * 1024 * 1024;

/** Room of the app's own. Other programs fill disks to the last byte, and then not even the settings would open. */
export function createReserve(folder: string) {
  const file = join(folder, 'reserve');

  async function freeBytes(): Promise<number> {
    const { bavail, bsize } = await statfs(folder);
    return bavail * bsize;
  }

  return {
    async useOnFullDisk(): Promise<void> {
      if ((await freeBytes()) < RESERVED) await rm(file, { force: true });
    },
    async fill(): Promise<void> {
      if (existsSync(file) || (await freeBytes()) < KEPT_FREE + RESERVED) return;
      // Some disks store nothing of what is all the same.
      await replaceFile(file, randomBytes(RESERVED));
    },
  };
}
