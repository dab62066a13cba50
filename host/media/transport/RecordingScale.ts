import { setTimeout as wait } from 'node:timers/promises';
import type { ProviderAnswer } from '../ProviderAnswer';
import { secondsBetween, secondsSince, timesIn } from './readTime';

export type Ask = (range: string) => Promise<ProviderAnswer>;

/** Many servers promise a little more than they have. */
export const TAIL_BYTES = 512 * 1024;
/** Others keep the last bytes back. What has come by then counts. */
const TAIL_PATIENCE_MS = 3000;
/** No gap is longer: the clock has jumped. */
const LONGEST_GAP_SECONDS = 3;
/** Pictures that hardly move take so much less than others. */
const MOST_UNEVEN = 6;
/** The clock is believed unless the guide fits the bytes better by so much. */
const CLEARLY = 1.25;

/** How long a recorded transport stream is, and which of its bytes belong to which second. */
export class RecordingScale {
  bytes: number;
  /** Seconds. Until it was measured, those of the guide. */
  duration: number;
  /** What its clock shows at the beginning; undefined where that jumps, and the bytes have to tell the places. */
  start: number | undefined;
  readonly #seen: Buffer;
  #isMeasured = false;

  /** @param seen its beginning */
  constructor(bytes: number, duration: number, seen: Buffer) {
    this.bytes = bytes;
    this.duration = duration;
    this.start = timesIn(seen).next().value;
    this.#seen = seen;
  }

  /**
   * Its length is written nowhere: the last picture tells, unless the clock has jumped before. That shows in the bytes
   * that a second takes. False where nothing can be learnt.
   */
  async measure(ask: Ask): Promise<boolean> {
    if (this.#isMeasured) return false;
    const from = Math.max(0, this.bytes - TAIL_BYTES);
    const tail = await ask(`bytes=${from}-`);
    const patience = wait(TAIL_PATIENCE_MS, undefined, { ref: false });
    const end = await tail.look(TAIL_BYTES, patience).catch((error) => {
      // Somebody wants another place by now.
      if (tail.isClosed) throw error;
      return tail.look(0);
    });
    tail.close();
    this.#isMeasured = true;
    if (tail.facts.offset !== from) return false;
    this.bytes = from + end.length;
    this.#compare(end);
    return true;
  }

  #compare(end: Buffer): void {
    const last = [...timesIn(end)].at(-1);
    const clocked = this.start === undefined || last === undefined ? 0 : secondsSince(this.start, last);
    const played = playingSeconds(this.#seen) + playingSeconds(end);
    const reckoned = (this.bytes * played) / (this.#seen.length + end.length) || clocked || this.duration;
    const misfit = (duration: number) => Math.max(duration / reckoned, reckoned / duration);
    const fitsGuide = this.duration > 0 && misfit(this.duration) * CLEARLY < misfit(clocked);
    if (!fitsGuide && misfit(clocked) <= MOST_UNEVEN) this.duration = clocked;
    else {
      this.start = undefined;
      if (!fitsGuide) this.duration = reckoned;
    }
  }
}

function playingSeconds(bytes: Buffer): number {
  let seconds = 0;
  let latest: number | undefined;
  for (const time of timesIn(bytes)) {
    const step = latest === undefined ? Number.NaN : secondsBetween(latest, time);
    const hasJumped = !(Math.abs(step) <= LONGEST_GAP_SECONDS);
    if (!hasJumped && step > 0) seconds += step;
    if (hasJumped || step > 0) latest = time;
  }
  return seconds;
}
