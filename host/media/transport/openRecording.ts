import type { ProviderAnswer } from '../ProviderAnswer';
import { findPackets, PACKET_BYTES } from './findPackets';
import { readDuration } from './readDuration';

/** A picture can begin at a key frame alone. There is one every few seconds. */
const SECONDS_BEFORE = 3;
/** More of it would take longer to read than another look. */
const MOST_SECONDS_BEFORE = 12;
const MOST_LOOKS = 5;
/** In which there is a picture or a sound that names its time. */
const LOOKED_AT_BYTES = 256 * 1024;

export interface OpenedRecording {
  answer: ProviderAnswer;
  /** Seconds from the start of the recording. */
  startsAt: number;
}

/**
 * Opens a recorded transport stream shortly before a place in it. Its bytes and its seconds do not run alike, and each
 * look takes a connection: the place is reckoned from what the looks before have shown.
 */
export async function openRecording(
  place: number,
  duration: number,
  ask: (range: string) => Promise<ProviderAnswer>,
): Promise<OpenedRecording> {
  const first = await ask('bytes=0-');
  const start = await first.look(LOOKED_AT_BYTES);
  const offset = Math.max(0, findPackets(start));
  let before = { byte: offset, second: 0 };
  let after = { byte: first.facts.size ?? 0, second: duration };
  for (let look = 1; place > MOST_SECONDS_BEFORE && after.second > before.second; look++) {
    const share = (place - SECONDS_BEFORE - before.second) / (after.second - before.second);
    const packet = Math.floor((before.byte + share * (after.byte - before.byte) - offset) / PACKET_BYTES);
    const byte = offset + packet * PACKET_BYTES;
    const answer = await ask(`bytes=${byte}-`);
    const second = readDuration(start, await answer.look(LOOKED_AT_BYTES), 'first');
    const isNear = second <= place && second >= place - MOST_SECONDS_BEFORE;
    if (isNear || look === MOST_LOOKS) return { answer, startsAt: second };
    if (second > place) after = { byte, second };
    else before = { byte, second };
  }
  return { answer: first, startsAt: 0 };
}
