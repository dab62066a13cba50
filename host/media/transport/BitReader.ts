/** Reads the bits of a unit of H.264 or HEVC. Beyond the end there are zeros. */
export class BitReader {
  readonly #bytes: number[] = [];
  #bit = 0;

  constructor(unit: Uint8Array) {
    // A 3 after two zeros only keeps the content apart from the mark of the next unit.
    for (let at = 0; at < unit.length; at++) {
      if (unit[at] !== 3 || unit[at - 1] !== 0 || unit[at - 2] !== 0) this.#bytes.push(unit[at]!);
    }
  }

  read(bits: number): number {
    let value = 0;
    for (let read = 0; read < bits; read++, this.#bit++) {
      value = value * 2 + (((this.#bytes[this.#bit >> 3] ?? 0) >> (7 - (this.#bit & 7))) & 1);
    }
    return value;
  }

  skip(bits: number): void {
    this.#bit += bits;
  }

  /** A number that says its own length by the zeros in front. */
  readNumber(): number {
    let zeros = 0;
    while (zeros < 32 && this.read(1) === 0) zeros++;
    return 2 ** zeros - 1 + this.read(zeros);
  }

  readSigned(): number {
    const number = this.readNumber();
    return number % 2 === 0 ? -number / 2 : (number + 1) / 2;
  }
}
