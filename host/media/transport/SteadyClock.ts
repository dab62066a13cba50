import { PACKET_BYTES } from './findPackets';
import { ProgrammeReader } from './ProgrammeReader';
import { readPacket } from './readPacket';
import { readProgrammeTable } from './readProgrammeTable';
import { CLOCK, inRange, moveTimes, readDecodingTime, secondsBetween } from './readTime';

/** No gap is longer, and no picture is so far from its sound: the clock has jumped. */
const LONGEST_GAP_SECONDS = 3;
/** What is sent is never ahead of its own clock. */
const SECONDS_BEHIND = 5;

/** The time between two jumps. */
interface Stretch {
  /** Added to its times, for pictures and sound alike. */
  shift: number;
}

/** Where one stream of pictures or sound is. */
interface Place {
  time: number;
  /** From the one before. */
  step: number;
  stretch: Stretch;
}

/** Lets the clock of a live stream run on where it jumps. Players would stand still there, or wait for hours. */
export class SteadyClock {
  readonly #programme = new ProgrammeReader();
  readonly #places = new Map<number, Place>();
  #streams = new Set<number>();
  /** As it is sent. */
  #latest: number;

  /** @param second where in the stream it begins */
  constructor(second = 0) {
    // No time may come out below zero.
    this.#latest = Math.round((second + 2 * SECONDS_BEHIND) * CLOCK);
  }

  /** Changes whole packets. */
  adjust(packets: Buffer): Buffer {
    for (let at = 0; at < packets.length; at += PACKET_BYTES) {
      const packet = readPacket(packets, at);
      const table = this.#programme.push(packet);
      const streams = table && readProgrammeTable(table);
      if (streams)
        this.#streams = new Set(streams.filter(({ kind }) => kind !== 'subtitle').map(({ pid }) => pid));
      const time = this.#streams.has(packet.pid) ? readDecodingTime(packet) : null;
      if (time !== null) {
        const { shift } = this.#follow(packet.pid, time);
        moveTimes(packet, shift);
        this.#latest = time + shift;
      }
      writeClock(packets, at, this.#latest - SECONDS_BEHIND * CLOCK);
    }
    return packets;
  }

  #follow(pid: number, time: number): Stretch {
    const own = this.#places.get(pid);
    const passed = own ? secondsBetween(own.time, time) : -1;
    if (own && passed >= 0 && passed <= LONGEST_GAP_SECONDS) {
      own.step = Math.round(passed * CLOCK);
      own.time = time;
      return own.stretch;
    }
    const near = [...this.#places.values()].find(
      (place) =>
        Math.abs(secondsBetween(place.time, time)) <= LONGEST_GAP_SECONDS &&
        !(own && passed < 0 && place.stretch === own.stretch),
    );
    const next = own ? own.time + own.step + own.stretch.shift : this.#latest;
    const stretch = near?.stretch ?? { shift: next - time };
    // Whoever has come further has the others wait: no stream may go back.
    if (own && secondsBetween(stretch.shift, next - time) > 0) stretch.shift = next - time;
    this.#places.set(pid, { time, step: own?.step ?? 0, stretch });
    return stretch;
  }
}

/** Where the packet tells the time by which the stream is sent. */
function writeClock(packets: Buffer, at: number, time: number): void {
  const hasClock = packets[at + 3]! & 0x20 && packets[at + 4]! >= 7 && packets[at + 5]! & 0x10;
  if (!hasClock) return;
  const ticks = inRange(time);
  packets.writeUInt32BE(Math.floor(ticks / 2), at + 6);
  packets.writeUInt16BE(((ticks % 2) << 15) | 0x7e00, at + 10);
}
