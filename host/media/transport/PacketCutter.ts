import { findPackets, PACKET_BYTES, SYNC } from './findPackets';

/** Cuts a transport stream that arrives in pieces into whole packets. */
export class PacketCutter {
  #rest: Buffer = Buffer.alloc(0);

  /** Packets that follow each other come as one. Where something is missing, it finds the next one. */
  push(piece: Buffer): Buffer[] {
    const bytes = this.#rest.length > 0 ? Buffer.concat([this.#rest, piece]) : piece;
    const runs: Buffer[] = [];
    let start = 0;
    for (let at = 0; ; at += PACKET_BYTES) {
      const next = at + PACKET_BYTES;
      const isPacket = bytes[at] === SYNC && (next >= bytes.length || bytes[next] === SYNC);
      if (isPacket && next <= bytes.length) continue;
      if (at > start) runs.push(bytes.subarray(start, at));
      const found = isPacket ? -1 : findPackets(bytes.subarray(at));
      if (found < 0) {
        this.#rest = bytes.subarray(isPacket ? at : Math.max(at, bytes.length - 3 * PACKET_BYTES));
        return runs;
      }
      start = at + found;
      at = start - PACKET_BYTES;
    }
  }
}
