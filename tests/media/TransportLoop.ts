import {
  hasPayload,
  PACKET_BYTES,
  pidOf,
  readUnit,
  STREAM_CLOCK,
  setCounter,
  shiftTimes,
} from './transportPacket';

/** The time that a recording's first picture bears: sound may begin a little earlier, and no time is negative. */
export const FIRST_SECOND = 10;

interface Entry {
  packet: number;
  second: number;
}

/**
 * A recorded transport stream that goes on for ever: its times rise from one round to the next, and the sound runs on
 * without a gap. Packets and seconds are counted over all rounds.
 */
export class TransportLoop {
  /** In one round. */
  readonly packets: number;
  /** They name the streams; a player looks for them first. */
  readonly tables: Buffer;
  readonly #bytes: Buffer;
  /** The second at which each packet is due. */
  readonly #due: number[] = [];
  /** Where a player can begin: at key frames, or anywhere in sound that has no picture. */
  readonly #entries: Entry[];
  /** How many packets with content each stream has in a round. */
  readonly #counts = new Map<number, number>();

  constructor(
    recording: Buffer,
    readonly seconds: number,
  ) {
    this.tables = Buffer.from(recording.subarray(PACKET_BYTES, 3 * PACKET_BYTES));
    const kept: Buffer[] = [];
    const pictures: Entry[] = [];
    const sounds: Entry[] = [];
    /** The streams whose current picture or sound lies outside the round. */
    const outside = new Set<number>();
    let due = 0;
    for (let at = 0; at < recording.length; at += PACKET_BYTES) {
      const pid = pidOf(recording, at);
      const unit = readUnit(recording, at);
      if (unit) {
        // The encoders run in before the start and out after the end.
        const second = unit.presentedAt / STREAM_CLOCK - FIRST_SECOND;
        if (second < 0 || second >= seconds) outside.add(pid);
        else {
          outside.delete(pid);
          due = Math.max(due, unit.decodedAt / STREAM_CLOCK - FIRST_SECOND);
          if (!unit.isVideo) sounds.push({ packet: kept.length, second });
          else if (unit.isKeyFrame) pictures.push({ packet: kept.length, second });
        }
      }
      if (outside.has(pid)) continue;
      const packet = Buffer.from(recording.subarray(at, at + PACKET_BYTES));
      if (hasPayload(packet, 0)) {
        const count = this.#counts.get(pid) ?? 0;
        setCounter(packet, 0, count);
        this.#counts.set(pid, count + 1);
      }
      kept.push(packet);
      this.#due.push(due);
    }
    this.#bytes = Buffer.concat(kept);
    this.packets = kept.length;
    this.#entries = pictures.length > 0 ? pictures : sounds;
  }

  /** The packets from one up to another; their times are moved by so many seconds more. */
  read(from: number, to: number, shiftSeconds = 0): Buffer {
    const result = Buffer.allocUnsafe(Math.max(0, to - from) * PACKET_BYTES);
    for (let packet = from; packet < to; packet += 1) {
      const round = Math.floor(packet / this.packets);
      const source = (packet % this.packets) * PACKET_BYTES;
      const at = (packet - from) * PACKET_BYTES;
      this.#bytes.copy(result, at, source, source + PACKET_BYTES);
      if (hasPayload(result, at)) {
        const count = this.#counts.get(pidOf(result, at)) ?? 0;
        setCounter(result, at, (result[at + 3]! & 15) + ((round * count) & 15));
      }
      shiftTimes(result, at, (round * this.seconds + shiftSeconds) * STREAM_CLOCK);
    }
    return result;
  }

  /** A piece that can be played by itself. */
  segment(fromSecond: number, toSecond: number, shiftSeconds?: number): Buffer {
    const packets = this.read(this.entryAt(fromSecond), this.entryAt(toSecond), shiftSeconds);
    return Buffer.concat([this.tables, packets]);
  }

  /** The first packet that is not due yet at that second. */
  dueAt(second: number): number {
    const round = Math.floor(second / this.seconds);
    return round * this.packets + firstIndex(this.#due, (due) => due > second - round * this.seconds);
  }

  /** The first packet from that second on at which a player can begin. */
  entryAt(second: number): number {
    const round = Math.floor(second / this.seconds);
    const entry = firstIndex(this.#entries, (each) => each.second >= second - round * this.seconds);
    return round * this.packets + (this.#entries[entry]?.packet ?? this.packets);
  }
}

/** In a list whose first part fails the test and whose last part passes it. */
function firstIndex<T>(list: readonly T[], passes: (value: T) => boolean): number {
  let from = 0;
  let to = list.length;
  while (from < to) {
    const middle = (from + to) >> 1;
    if (passes(list[middle]!)) to = middle;
    else from = middle + 1;
  }
  return from;
}
