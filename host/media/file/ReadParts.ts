import { MediaError } from '../MediaError';
import type { ReadableFile } from './openFile';

/** Films take some 20. Damaged ones lead from one tiny part to the next, or name a part that would fill the memory. */
const MOST_PARTS = 1000;
/** The index of a long film takes up to half of this. */
const MOST_PART_BYTES = 64 * 1024 * 1024;

/** A file that remembers what was read of it. */
export class ReadParts implements ReadableFile {
  readonly #file: ReadableFile;
  readonly #parts: { from: number; bytes: Buffer }[] = [];

  constructor(file: ReadableFile) {
    this.#file = file;
  }

  get size(): number {
    return this.#file.size;
  }

  async read(from: number, to: number): Promise<Buffer> {
    if (this.#parts.length >= MOST_PARTS || to - from > MOST_PART_BYTES) throw new MediaError('noMedia');
    const bytes = await this.#file.read(from, to);
    this.#parts.push({ from, bytes });
    return bytes;
  }

  /** The same without reading: as much as is known. */
  recall(from: number, to: number): Buffer {
    const found: Buffer[] = [];
    for (let at = from; at < to; at += found.at(-1)!.length) {
      const part = this.#parts.find((each) => each.from <= at && at < each.from + each.bytes.length);
      if (!part) break;
      found.push(part.bytes.subarray(at - part.from, to - part.from));
    }
    return Buffer.concat(found);
  }
}
