import { findPackets, PACKET_BYTES } from './findPackets';

const CLOCK = 90_000;
const CLOCK_RANGE = 2 ** 33;

/** Seconds from the first picture or sound in `start` to the last one in `end`; 0 when either has none. */
export function readDuration(start: Buffer, end: Buffer): number {
  const first = timesIn(start).next().value;
  let last: number | undefined;
  for (const time of timesIn(end)) last = time;
  if (first === undefined || last === undefined) return 0;
  return ((last - first + CLOCK_RANGE) % CLOCK_RANGE) / CLOCK;
}

function* timesIn(bytes: Buffer): Generator<number, undefined> {
  for (let at = findPackets(bytes); at >= 0 && at + PACKET_BYTES <= bytes.length; at += PACKET_BYTES) {
    const extra = bytes[at + 3]! & 0x20 ? 1 + bytes[at + 4]! : 0;
    const unit = at + 4 + extra;
    const begins = (bytes[at + 1]! & 0x40) !== 0 && unit + 14 <= at + PACKET_BYTES;
    if (!begins || bytes.readUIntBE(unit, 3) !== 1 || (bytes[unit + 7]! & 0x80) === 0) continue;
    yield ((bytes[unit + 9]! >> 1) & 7) * 2 ** 30 +
      (bytes.readUInt16BE(unit + 10) >> 1) * 2 ** 15 +
      (bytes.readUInt16BE(unit + 12) >> 1);
  }
  return undefined;
}
