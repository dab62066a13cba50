import type { ProviderAnswer } from '../ProviderAnswer';
import type { Ask, RecordingScale } from './RecordingScale';
import { readFirstTime } from './readFirstTime';
import { secondsSince } from './readTime';

/** A picture can begin at a key frame alone. There is one every few seconds. */
const SECONDS_BEFORE = 3;
/** More of it would take longer to read than another look. */
const MOST_SECONDS_BEFORE = 12;
const USUAL_LOOKS = 3;
const MOST_LOOKS = 5;

export interface FoundPlace {
  answer: ProviderAnswer;
  /** Seconds from the start of the recording. */
  startsAt: number;
  /** What its clock shows there, if that tells. */
  time?: number;
}

/**
 * Opens a recording shortly before a place. Its bytes and its seconds do not run alike, and each look takes a
 * connection: the place is reckoned from what the looks before have shown.
 */
export async function findPlace(place: number, scale: RecordingScale, ask: Ask): Promise<FoundPlace> {
  const { bytes, duration, start } = scale;
  // Behind the last key frame there is nothing to begin with.
  const latest = Math.min(place, duration - MOST_SECONDS_BEFORE);
  if (latest <= MOST_SECONDS_BEFORE) return { answer: await ask('bytes=0-'), startsAt: 0 };
  const wanted = latest - SECONDS_BEFORE;
  let before = { byte: 0, second: 0 };
  let after = { byte: bytes, second: duration };
  for (let look = 1; ; look++) {
    const share = (wanted - before.second) / (after.second - before.second);
    const byte = Math.floor(before.byte + share * (after.byte - before.byte));
    const answer = await ask(`bytes=${byte}-`);
    const time = start === undefined ? undefined : await readFirstTime(answer);
    if (start === undefined || time === undefined) return { answer, startsAt: wanted };
    const second = secondsSince(start, time);
    const isNear = second <= latest && second >= latest - MOST_SECONDS_BEFORE;
    if (isNear || look === MOST_LOOKS) return { answer, startsAt: second, time };
    // The clock may have jumped, and the recording be longer or shorter than its programme.
    const isOdd = second > duration || look === USUAL_LOOKS;
    if (isOdd && (await scale.measure(ask))) return findPlace(place, scale, ask);
    if (second > latest) after = { byte, second };
    else before = { byte, second };
  }
}
