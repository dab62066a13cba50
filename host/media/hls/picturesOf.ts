import { CLOCK, secondsBetween } from '../transport/readTime';
import type { PieceTimes } from './PieceTimes';

/** What texts that lie beside the pictures keep up with. */
export interface Pictures {
  isLive: boolean;
  /** The second at which they begin. */
  from: number;
  /** Whether they have come as far as a piece of texts. */
  haveReached(second: number, clock: number): boolean;
  /** The second that belongs to a time of one of the stream's clocks. */
  placeOf(time: number, clock: number): number;
}

interface Converted {
  isLive: boolean;
  /** The second at which the converter was asked to begin. */
  from: number;
  /** What the clock of a film shows at its beginning, in seconds. */
  start?: number;
  /** What the converter has seen there first. */
  begun: number;
}

/** The pictures that the converter makes of pieces. */
export function picturesOf(times: PieceTimes, { isLive, from, start = 0, begun }: Converted): Pictures {
  if (!isLive)
    return {
      isLive,
      from,
      haveReached: (second) => times.readTo > second,
      placeOf: (time, clock) =>
        times.areSteady ? times.placeOf(time, clock) : secondsBetween(start * CLOCK, time),
    };
  const beginning = times.placeOf(begun * CLOCK);
  return {
    isLive,
    from,
    haveReached: (_, clock) => times.isEmpty || times.knows(clock),
    placeOf: (time, clock) =>
      from + (times.isEmpty ? secondsBetween(begun * CLOCK, time) : times.placeOf(time, clock) - beginning),
  };
}
