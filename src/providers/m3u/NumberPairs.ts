const SEGMENTS = 256;

const digitsOf = (number: number) => (number / 2 ** 21) | 0;

/**
 * Whole numbers, each with the one that came with it first: half a million take neither the time of the garbage
 * collector, as texts do, nor hold up whatever runs beside them each time that they need more room.
 */
export class NumberPairs {
  /** Number and partner by turns, each at the first free place from the one that its digits name. */
  readonly #segments: Float64Array[] = Array.from({ length: SEGMENTS }, () => new Float64Array(32));
  readonly #sizes = new Uint32Array(SEGMENTS);

  /** Gives the partner that the number has already. */
  add(number: number, partner: number): number | undefined {
    const index = digitsOf(number) & (SEGMENTS - 1);
    let segment = this.#segments[index]!;
    let place = placeOf(segment, number);
    if (segment[place] === number) return segment[place + 1];
    // Three quarters of the places are taken.
    if (this.#sizes[index]! * 8 >= segment.length * 3) {
      segment = enlarged(segment);
      this.#segments[index] = segment;
      place = placeOf(segment, number);
    }
    segment[place] = number;
    segment[place + 1] = partner;
    this.#sizes[index]! += 1;
    return undefined;
  }
}

/** Where the number stands, or would. */
function placeOf(segment: Float64Array, number: number): number {
  const last = segment.length - 1;
  let place = (digitsOf(number) >>> 7) & last & ~1;
  while (segment[place] !== 0 && segment[place] !== number) place = (place + 2) & last;
  return place;
}

function enlarged(segment: Float64Array): Float64Array {
  const larger = new Float64Array(segment.length * 2);
  for (let from = 0; from < segment.length; from += 2) {
    const number = segment[from]!;
    if (number === 0) continue;
    const place = placeOf(larger, number);
    larger[place] = number;
    larger[place + 1] = segment[from + 1]!;
  }
  return larger;
}
