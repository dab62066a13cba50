import { findPackets, PACKET_BYTES } from './findPackets';
import { type Packet, readPacket } from './readPacket';

/** Ticks in a second. */
export const CLOCK = 90_000;
/** Then it begins anew, once a day. */
export const CLOCK_RANGE = 2 ** 33;

const SHOWN_AT = 9;
const DECODED_AT = 14;

/** When what begins in the packet is to be shown (PTS), by the clock of the stream; null where nothing does. */
export function readTime({ begins, payload }: Packet): number | null {
  const isTimed = begins && payload.length >= DECODED_AT && payload.readUIntBE(0, 3) === 1;
  return isTimed && payload[7]! & 0x80 ? readTicks(payload, SHOWN_AT) : null;
}

/** Of all pictures and sounds that begin there. */
export function* timesIn(bytes: Buffer): Generator<number, undefined> {
  for (let at = findPackets(bytes); at >= 0 && at + PACKET_BYTES <= bytes.length; at += PACKET_BYTES) {
    const time = readTime(readPacket(bytes, at));
    if (time !== null) yield time;
  }
  return undefined;
}

/** When it is to be decoded (DTS). That never goes back, while pictures are sent before others that are shown first. */
export function readDecodingTime(packet: Packet): number | null {
  const shown = readTime(packet);
  return shown !== null && hasDecodingTime(packet) ? readTicks(packet.payload, DECODED_AT) : shown;
}

/** Changes both in the packet, which has to have a time. */
export function moveTimes(packet: Packet, ticks: number): void {
  for (const at of hasDecodingTime(packet) ? [SHOWN_AT, DECODED_AT] : [SHOWN_AT])
    writeTicks(packet.payload, at, inRange(readTicks(packet.payload, at) + ticks));
}

/** Negative where the second comes first. */
export function secondsBetween(from: number, to: number): number {
  const ticks = inRange(to - from);
  return (ticks > CLOCK_RANGE / 2 ? ticks - CLOCK_RANGE : ticks) / CLOCK;
}

/** The same where the second comes last, however long after the first. */
export const secondsSince = (from: number, to: number) => inRange(to - from) / CLOCK;

export const inRange = (ticks: number) => ((ticks % CLOCK_RANGE) + CLOCK_RANGE) % CLOCK_RANGE;

const hasDecodingTime = ({ payload }: Packet) =>
  (payload[7]! & 0x40) !== 0 && payload.length >= DECODED_AT + 5;

/** 33 bits in five bytes, with a set bit after each part. */
function readTicks(payload: Buffer, at: number): number {
  return (
    ((payload[at]! >> 1) & 7) * 2 ** 30 +
    (payload.readUInt16BE(at + 1) >> 1) * 2 ** 15 +
    (payload.readUInt16BE(at + 3) >> 1)
  );
}

function writeTicks(payload: Buffer, at: number, ticks: number): void {
  payload[at] = (payload[at]! & 0xf0) | (Math.floor(ticks / 2 ** 30) << 1) | 1;
  payload.writeUInt16BE(((Math.floor(ticks / 2 ** 15) & 0x7fff) << 1) | 1, at + 1);
  payload.writeUInt16BE(((ticks % 2 ** 15) << 1) | 1, at + 3);
}
