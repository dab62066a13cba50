/** What of a transport stream's packets has to change when a recording is sent again and again. */
export const PACKET_BYTES = 188;
/** Ticks in a second. */
export const STREAM_CLOCK = 90_000;
const CLOCK_RANGE = 2 ** 33;

export const pidOf = (packets: Buffer, at: number) => packets.readUInt16BE(at + 1) & 0x1fff;
export const hasPayload = (packets: Buffer, at: number) => (packets[at + 3]! & 0x10) !== 0;

const adaptationLength = (packets: Buffer, at: number) =>
  packets[at + 3]! & 0x20 ? packets[at + 4]! + 1 : 0;

/** Where the header of a picture or a piece of sound lies, if one begins in this packet. */
function unitHeader(packets: Buffer, at: number): number | null {
  const header = at + 4 + adaptationLength(packets, at);
  const begins = (packets[at + 1]! & 0x40) !== 0 && hasPayload(packets, at);
  return begins && packets.readUIntBE(header, 3) === 1 ? header : null;
}

export interface TransportUnit {
  isVideo: boolean;
  isKeyFrame: boolean;
  presentedAt: number;
  decodedAt: number;
}

export function readUnit(packets: Buffer, at: number): TransportUnit | null {
  const header = unitHeader(packets, at);
  if (header === null) return null;
  const presentedAt = readTime(packets, header + 9);
  return {
    isVideo: (packets[header + 3]! & 0xf0) === 0xe0,
    isKeyFrame: adaptationLength(packets, at) > 1 && (packets[at + 5]! & 0x40) !== 0,
    presentedAt,
    decodedAt: packets[header + 7]! & 0x40 ? readTime(packets, header + 14) : presentedAt,
  };
}

/** Moves all times that the packet holds by so many ticks. */
export function shiftTimes(packets: Buffer, at: number, ticks: number): void {
  if (adaptationLength(packets, at) > 1 && packets[at + 5]! & 0x10) {
    const rest = packets[at + 10]! & 0x7f;
    const time = shifted(packets.readUInt32BE(at + 6) * 2 + (packets[at + 10]! >> 7), ticks);
    packets.writeUInt32BE(Math.floor(time / 2), at + 6);
    packets[at + 10] = ((time % 2) << 7) | rest;
  }
  const header = unitHeader(packets, at);
  if (header === null) return;
  for (const [flag, place] of [
    [0x80, header + 9],
    [0x40, header + 14],
  ] as const) {
    if (packets[header + 7]! & flag) writeTime(packets, place, shifted(readTime(packets, place), ticks));
  }
}

export function setCounter(packets: Buffer, at: number, counter: number): void {
  packets[at + 3] = (packets[at + 3]! & 0xf0) | (counter & 15);
}

const FIRST_STREAM = 0x100;

/** Whoever has no key reads noise behind the head of a packet. */
export function encrypt(packets: Buffer): void {
  for (let at = 0; at < packets.length; at += PACKET_BYTES) {
    if (pidOf(packets, at) < FIRST_STREAM || !hasPayload(packets, at)) continue;
    packets[at + 3]! |= 0x80;
    for (let byte = at + 4 + adaptationLength(packets, at); byte < at + PACKET_BYTES; byte++)
      packets[byte]! ^= (byte * 167 + 91) & 255;
  }
}

const shifted = (time: number, ticks: number) => (((time + ticks) % CLOCK_RANGE) + CLOCK_RANGE) % CLOCK_RANGE;

/** 33 bits in five bytes, with a set bit after each part. */
function readTime(packets: Buffer, at: number): number {
  return (
    ((packets[at]! >> 1) & 7) * 2 ** 30 +
    (packets.readUInt16BE(at + 1) >> 1) * 2 ** 15 +
    (packets.readUInt16BE(at + 3) >> 1)
  );
}

function writeTime(packets: Buffer, at: number, time: number): void {
  packets[at] = (packets[at]! & 0xf0) | (Math.floor(time / 2 ** 30) << 1) | 1;
  packets.writeUInt16BE(((Math.floor(time / 2 ** 15) & 0x7fff) << 1) | 1, at + 1);
  packets.writeUInt16BE(((time % 2 ** 15) << 1) | 1, at + 3);
}
