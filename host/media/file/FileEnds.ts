const KEPT_START_BYTES = 8 * 1024 * 1024;
/** The index of a long film takes many megabytes. */
export const KEPT_END_BYTES = 24 * 1024 * 1024;
/** A browser drops what fills no block of its own, and would ask for it again and again. */
const LEAST_BYTES = 64 * 1024;
/** Whoever leaves the start for another place reads so much of it first: players begin there, too. */
export const START_BYTES = 128 * 1024;

/**
 * What was read of a file's start and end. Films have their index there: whoever begins with it, and with each seek
 * anew, needs no connection for that.
 */
export class FileEnds {
  readonly size: number;
  /** Both ends, one behind the other. */
  readonly #bytes: Buffer;
  /** The places in the file from which and up to which they are known. */
  #known: (readonly [from: number, to: number])[] = [];

  constructor(size: number) {
    this.size = size;
    this.#bytes = Buffer.alloc(Math.min(size, KEPT_START_BYTES + KEPT_END_BYTES));
  }

  keep(from: number, piece: Buffer): void {
    for (const [start, end] of [
      [0, KEPT_START_BYTES],
      [Math.max(KEPT_START_BYTES, this.size - KEPT_END_BYTES), this.size],
    ] as const) {
      const [first, last] = [Math.max(from, start), Math.min(from + piece.length, end)];
      if (first >= last) continue;
      piece.copy(this.#bytes, this.#placeOf(first), first - from, last - from);
      this.#know(first, last);
    }
  }

  /** From one byte up to another, or a good part of that; null where there is nothing worth an answer. */
  read(from: number, to: number): Buffer | null {
    const [, knownTo = from] = this.#known.find(([start, end]) => start <= from && from < end) ?? [];
    const length = Math.min(knownTo, to) - from;
    const place = this.#placeOf(from);
    return length > 0 && (knownTo >= to || length >= LEAST_BYTES)
      ? this.#bytes.subarray(place, place + length)
      : null;
  }

  #placeOf(byte: number): number {
    return byte < KEPT_START_BYTES ? byte : byte - this.size + this.#bytes.length;
  }

  #know(from: number, to: number): void {
    const touches = ([start, end]: readonly [number, number]) => start <= to && from <= end;
    const joined = [[from, to] as const, ...this.#known.filter(touches)];
    this.#known = this.#known.filter((stretch) => !touches(stretch));
    this.#known.push([
      Math.min(...joined.map(([start]) => start)),
      Math.max(...joined.map(([, end]) => end)),
    ]);
  }
}
