import { secondsBetween } from '../transport/readTime';
import type { PieceMark } from './markPieces';

/** Pictures and sounds may have pieces of their own, which are read in turns, and texts come a little later. */
const RECENT = 8;
/** No piece is longer: the clock has jumped without a word. */
const LONGEST_PIECE = 60;

interface Reading {
  clock: number;
  /** What it shows there. */
  time: number;
  place: number;
  end: number;
}

/** Which place belongs to which time of the pieces that a converter has read, in seconds. */
export class PieceTimes {
  readonly #recent: Reading[] = [];
  #firstClock = 0;
  /** The second of a film that has been reached. */
  readTo = 0;
  /** The converter gets a film by the places of its pieces, where those have several clocks. */
  areSteady = false;

  /**
   * Gives the place of the next piece. Those of live streams count from the first one that was read.
   * @param time undefined where it cannot be read
   */
  note(time: number | undefined, { place, seconds, clock, isOneOfMany }: PieceMark): number {
    this.readTo = Math.max(this.readTo, (place ?? 0) + seconds);
    if (time === undefined) return place ?? 0;
    this.areSteady = isOneOfMany;
    if (this.isEmpty) this.#firstClock = clock;
    // Many playlists name whole seconds: only the first piece goes by their sum, or each would leave a gap.
    const latest = this.isEmpty ? (place ?? 0) : Math.max(...this.#recent.map(({ end }) => end));
    const next = this.knows(clock) ? this.placeOf(time, clock) : latest;
    const found = Math.abs(next - latest) < LONGEST_PIECE ? next : latest;
    this.#recent.unshift({ clock, time, place: found, end: found + seconds });
    this.#recent.length = Math.min(this.#recent.length, RECENT);
    return found;
  }

  /** Locked pieces do not show their times. */
  get isEmpty(): boolean {
    return this.#recent.length === 0;
  }

  knows(clock: number): boolean {
    return this.#recent.some((reading) => reading.clock === clock);
  }

  placeOf(time: number, clock = this.#firstClock): number {
    const reading = this.#recent.find((each) => each.clock === clock) ?? this.#recent[0];
    return reading ? reading.place + secondsBetween(reading.time, time) : 0;
  }
}
