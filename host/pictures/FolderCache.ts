import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, stat, utimes, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { inCallOrder } from '../inCallOrder';

// Room for the next pictures, so that not every one of them has the whole folder looked through.
const KEPT_SHARE = 0.9;

/** Keeps bytes by key in one folder; what was not asked for the longest goes first when the folder is full. */
export class FolderCache {
  readonly #inOrder = inCallOrder();
  #size: number | null = null;
  readonly #directory;
  readonly #maxBytes;

  constructor(directory: string, maxBytes: number) {
    this.#directory = directory;
    this.#maxBytes = maxBytes;
  }

  async read(key: string): Promise<Buffer | null> {
    const path = this.#pathOf(key);
    const bytes = await readFile(path).catch(() => null);
    const now = new Date();
    if (bytes) await utimes(path, now, now).catch(() => {});
    return bytes;
  }

  async write(key: string, bytes: Buffer): Promise<void> {
    await mkdir(this.#directory, { recursive: true });
    const draft = join(this.#directory, randomUUID());
    await writeFile(draft, bytes);
    await rename(draft, this.#pathOf(key));
    await this.#inOrder(async () => {
      this.#size = this.#size === null ? await this.#trim() : this.#size + bytes.length;
      if (this.#size > this.#maxBytes) this.#size = await this.#trim();
    });
  }

  /** Deletes the oldest files when the folder is full; gives the size that is left. */
  async #trim(): Promise<number> {
    const names = await readdir(this.#directory);
    const files = await Promise.all(
      names.map(async (name) => {
        const path = join(this.#directory, name);
        const found = await stat(path).catch(() => null);
        return { path, size: found?.size ?? 0, usedAt: found?.mtimeMs ?? 0 };
      }),
    );
    let size = files.reduce((sum, file) => sum + file.size, 0);
    if (size <= this.#maxBytes) return size;
    files.sort((a, b) => a.usedAt - b.usedAt);
    for (const file of files) {
      if (size <= this.#maxBytes * KEPT_SHARE) break;
      await rm(file.path, { force: true });
      size -= file.size;
    }
    return size;
  }

  #pathOf(key: string): string {
    return join(this.#directory, createHash('sha256').update(key).digest('hex'));
  }
}
