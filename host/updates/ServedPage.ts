import { mkdir, readdir, readFile, rm, statfs, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { replaceFile } from '../files/replaceFile';
import { KEPT_FREE } from '../keptFree';
import { digestOf, type PageUpdate } from './updateArchive.mjs';

const RECORD = 'kept.json';

interface NewerPage {
  /** The installed build that it was fetched for. */
  build: string;
  createdAt: number;
  /** Digests by path. */
  files: Record<string, string>;
}

export interface ServedPageOptions {
  /** Newer pages lie here, each in a folder named after its time. */
  folder: string;
  /** The page that was installed with the host. */
  builtIn: string;
  /** When that one was released. */
  builtInCreatedAt: number;
  runtimeVersion: string;
  /** Bytes that a newer page leaves free on the disk. */
  keepFree?: number;
}

/**
 * The page that the host serves. After a restart a newer one takes the place of the built-in page only when it has
 * proved to work, is whole, and belongs to this very build: one that was unpacked by half, that shows nothing, or that
 * an installation has overtaken never keeps the app from starting.
 */
export class ServedPage {
  readonly #folder: string;
  readonly #builtIn: string;
  readonly #builtInStart: string;
  readonly #builtInCreatedAt: number;
  readonly #keepFree: number;
  readonly #build: string;
  #kept: NewerPage | null = null;
  #served: NewerPage | null = null;
  /** The last one that worked, also where the disk did not take it. */
  #shown: NewerPage | null = null;
  #unpacked: NewerPage | null = null;

  private constructor(options: ServedPageOptions, builtInStart: string) {
    const { folder, builtIn, builtInCreatedAt, runtimeVersion, keepFree = KEPT_FREE } = options;
    this.#folder = folder;
    this.#builtIn = builtIn;
    this.#builtInCreatedAt = builtInCreatedAt;
    this.#keepFree = keepFree;
    this.#builtInStart = builtInStart;
    // Built anew, the page refers to files with other names.
    this.#build = `${runtimeVersion} ${builtInStart}`;
  }

  static async open(options: ServedPageOptions): Promise<ServedPage> {
    const page = new ServedPage(options, digestOf(await readFile(join(options.builtIn, 'index.html'))));
    page.#kept = await page.#readKept().catch(() => null);
    page.#served = page.#kept;
    page.#shown = page.#kept;
    return page;
  }

  get directory(): string {
    return this.#served ? this.#folderOf(this.#served) : this.#builtIn;
  }

  get createdAt(): number {
    return this.#served?.createdAt ?? this.#builtInCreatedAt;
  }

  /** Digest of the file that names all others. */
  get start(): string | undefined {
    return this.#served ? this.#served.files['index.html'] : this.#builtInStart;
  }

  get hasShownItself(): boolean {
    return this.#served === this.#shown;
  }

  async unpack({ createdAt, files }: PageUpdate): Promise<void> {
    this.#unpacked = null;
    await this.#removeUnused();
    const page: NewerPage = { build: this.#build, createdAt, files: {} };
    try {
      for (const [path, bytes] of Object.entries(files)) {
        const file = join(this.#folderOf(page), path);
        await mkdir(dirname(file), { recursive: true });
        const { bavail, bsize } = await statfs(this.#folder);
        if (bavail * bsize < this.#keepFree + bytes.length)
          throw new Error('The disk has no room for the update');
        await writeFile(file, bytes);
        page.files[path] = digestOf(bytes);
      }
    } catch (error) {
      await rm(this.#folderOf(page), { recursive: true, force: true });
      throw error;
    }
    this.#unpacked = page;
  }

  serveUnpacked(): void {
    if (!this.#unpacked) throw new Error('No newer page was fetched');
    this.#served = this.#unpacked;
    this.#unpacked = null;
  }

  /** Nothing was seen of it: back to the page before. */
  giveUp(): void {
    this.#served = this.#shown;
  }

  /** It works: from now on it is there after a restart, too. */
  async keep(): Promise<void> {
    this.#shown = this.#served;
    if (this.#served === this.#kept) return;
    await replaceFile(join(this.#folder, RECORD), JSON.stringify(this.#served));
    this.#kept = this.#served;
  }

  #folderOf({ createdAt }: NewerPage): string {
    return join(this.#folder, String(createdAt));
  }

  async #readKept(): Promise<NewerPage | null> {
    const page: NewerPage = JSON.parse(await readFile(join(this.#folder, RECORD), 'utf8'));
    const isWhole = async ([path, expected]: [string, string]) =>
      digestOf(await readFile(join(this.#folderOf(page), path))) === expected;
    const isNewer = page.build === this.#build && page.createdAt > this.#builtInCreatedAt;
    const checks = isNewer ? await Promise.all(Object.entries(page.files).map(isWhole)) : [false];
    return checks.every(Boolean) ? page : null;
  }

  async #removeUnused(): Promise<void> {
    // The page before the one that is served is still needed if that one shows nothing.
    const used = [RECORD, ...[this.#served, this.#shown].map((page) => String(page?.createdAt))];
    const names = await readdir(this.#folder).catch(() => []);
    for (const name of names)
      if (!used.includes(name)) await rm(join(this.#folder, name), { recursive: true, force: true });
  }
}
