import { findPackets, PACKET_BYTES } from './findPackets';
import { readPacket } from './readPacket';
import { CLOCK, CLOCK_RANGE, readTime } from './readTime';

/** Seconds from the first picture or sound in `start` to the first or last one in `end`; 0 when either has none. */
export function readDuration(start: Buffer, end: Buffer, which: 'first' | 'last' = 'last'): number {
  const first = timesIn(start).next().value;
  const last = [...timesIn(end)].at(which === 'first' ? 0 : -1);
  if (first === undefined || last === undefined) return 0;
  return ((last - first + CLOCK_RANGE) % CLOCK_RANGE) / CLOCK;
}

function* timesIn(bytes: Buffer): Generator<number, undefined> {
  for (let at = findPackets(bytes); at >= 0 && at + PACKET_BYTES <= bytes.length; at += PACKET_BYTES) {
    const time = readTime(readPacket(bytes, at));
    if (time !== null) yield time;
  }
  return undefined;
}
