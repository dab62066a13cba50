export const PACKET_BYTES = 188;
export const SYNC = 0x47;

/** Where the packets of a transport stream begin; -1 when the bytes are none. */
export function findPackets(bytes: Buffer): number {
  const last = Math.min(4 * PACKET_BYTES, bytes.length - 2 * PACKET_BYTES);
  for (let at = bytes.indexOf(SYNC); at >= 0 && at < last; at = bytes.indexOf(SYNC, at + 1)) {
    if (bytes[at + PACKET_BYTES] === SYNC && bytes[at + 2 * PACKET_BYTES] === SYNC) return at;
  }
  return -1;
}
