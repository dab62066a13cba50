import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, stat, statfs, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inCallOrder } from '../inCallOrder';

export interface FolderLimits {
  maxBytes: number;
  /** As much stays free on the disk, whatever is left for the folder. */
  keepFree: number;
}

// Room for the next pictures, so that not every one of them has the whole folder looked through.
const FREED_SHARE = 0.1;

/** Keeps bytes by key in one folder; what was not asked for the longest goes first when the folder or the disk is full. */
export class FolderCache {
  readonly #inOrder = inCallOrder();
  readonly #directory;
  readonly #limits;
  #size: number;

  constructor(directory: string, limits: FolderLimits) {
    this.#directory = directory;
    this.#limits = limits;
    // Nobody has counted yet: the first one that is to be kept has the folder looked through.
    this.#size = limits.maxBytes;
  }

  async read(key: string): Promise<Buffer | null> {
    const path = this.#pathOf(key);
    const bytes = await readFile(path).catch(() => null);
    const found = bytes && (await stat(path).catch(() => null));
    if (found) await utimes(path, new Date(), found.mtime).catch(() => {});
    return bytes;
  }

  /** How long ago the bytes were written, in milliseconds. */
  async ageOf(key: string): Promise<number> {
    const found = await stat(this.#pathOf(key)).catch(() => null);
    return found ? Date.now() - found.mtimeMs : 0;
  }

  /** Without room nothing is kept. */
  async write(key: string, bytes: Uint8Array): Promise<void> {
    await mkdir(this.#directory, { recursive: true });
    if (!(await this.makeRoom(bytes.length))) return;
    const draft = join(this.#directory, randomUUID());
    try {
      await writeFile(draft, bytes);
      await rename(draft, this.#pathOf(key));
    } catch (error) {
      await rm(draft, { force: true });
      throw error;
    }
  }

  async remove(key: string): Promise<void> {
    await rm(this.#pathOf(key), { force: true });
  }

  /** Deletes the oldest files until so many bytes find room; false when they find none. */
  makeRoom(bytes = 0): Promise<boolean> {
    return this.#inOrder(async () => {
      const { maxBytes, keepFree } = this.#limits;
      const { bavail, bsize } = await statfs(this.#directory);
      const missingOnDisk = bytes + keepFree - bavail * bsize;
      if (missingOnDisk > 0 || this.#size + bytes > maxBytes) {
        const files = await this.#listOldestFirst();
        this.#size = files.reduce((sum, file) => sum + file.size, 0);
        const missing = Math.max(missingOnDisk, this.#size + bytes - maxBytes);
        let toFree = missing > 0 ? missing + maxBytes * FREED_SHARE : 0;
        for (const { path, size } of files) {
          if (toFree <= 0) break;
          await rm(path, { force: true });
          this.#size -= size;
          toFree -= size;
        }
        if (toFree > maxBytes * FREED_SHARE) return false;
      }
      this.#size += bytes;
      return true;
    });
  }

  async #listOldestFirst() {
    const names = await readdir(this.#directory);
    const files = await Promise.all(
      names.map(async (name) => {
        const path = join(this.#directory, name);
        const found = await stat(path).catch(() => null);
        return { path, size: found?.size ?? 0, usedAt: found?.atimeMs ?? 0 };
      }),
    );
    return files.sort((a, b) => a.usedAt - b.usedAt);
  }

  #pathOf(key: string): string {
    return join(this.#directory, createHash('sha256').update(key).digest('hex'));
  }
}
