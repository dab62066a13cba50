import type { Packet } from './readPacket';

/** Ticks in a second. */
export const CLOCK = 90_000;
/** Then it begins anew, once a day. */
export const CLOCK_RANGE = 2 ** 33;

/** When the picture or sound that begins in the packet is to be shown, by the clock of the stream; null for all others. */
export function readTime({ begins, payload }: Packet): number | null {
  const isTimed = begins && payload.length >= 14 && payload.readUIntBE(0, 3) === 1 && payload[7]! & 0x80;
  if (!isTimed) return null;
  return (
    ((payload[9]! >> 1) & 7) * 2 ** 30 +
    (payload.readUInt16BE(10) >> 1) * 2 ** 15 +
    (payload.readUInt16BE(12) >> 1)
  );
}
