import { PACKET_BYTES } from './findPackets';

export interface Packet {
  pid: number;
  /** A table, a picture or a piece of sound begins here. */
  begins: boolean;
  /** A player can begin here, where the sender says so. */
  isEntry: boolean;
  /** Scrambled: only who has the key can read what it holds. */
  isEncrypted: boolean;
  payload: Buffer;
}

export function readPacket(packets: Buffer, at = 0): Packet {
  const control = packets[at + 3]! & 0x30;
  const extra = control & 0x20 ? 1 + packets[at + 4]! : 0;
  const end = at + PACKET_BYTES;
  return {
    pid: packets.readUInt16BE(at + 1) & 0x1fff,
    begins: (packets[at + 1]! & 0x40) !== 0,
    isEntry: extra > 1 && (packets[at + 5]! & 0x40) !== 0,
    isEncrypted: (packets[at + 3]! & 0xc0) !== 0,
    payload: packets.subarray(control & 0x10 ? Math.min(end, at + 4 + extra) : end, end),
  };
}
