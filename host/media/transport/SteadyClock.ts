import { PACKET_BYTES } from './findPackets';
import { ProgrammeReader } from './ProgrammeReader';
import { readPacket } from './readPacket';
import { type ProgrammeStream, readProgrammeTable } from './readProgrammeTable';
import { CLOCK, inRange, moveTimes, readDecodingTime, secondsBetween } from './readTime';

/** No gap is longer, and no picture is so far from its sound: the clock has jumped. */
const LONGEST_GAP_SECONDS = 3;
/** Of no stream: these numbers have 13 bits. */
const NO_PID = -1;
/** What is sent is never ahead of its own clock. */
const SECONDS_BEHIND = 5;
/** What the steady clock shows at the beginning of a stream: no time may come out below zero. */
export const STEADY_START = 2 * SECONDS_BEHIND * CLOCK;

export interface ClockStart {
  /** The second of the stream at which it begins. */
  startsAt: number;
  /** What the clock of the stream shows there, if somebody knows; otherwise its first picture or sound counts. */
  time?: number;
}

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

/** Lets the clock of a stream run on where it jumps. Players would stand still there, or wait for hours. */
export class SteadyClock {
  readonly #programme = new ProgrammeReader();
  readonly #places = new Map<number, Place>();
  #streams = new Set<number>();
  #subtitles = new Set<number>();
  /** As it is sent. */
  #latest: number;

  constructor({ startsAt, time }: ClockStart = { startsAt: 0 }) {
    this.#latest = STEADY_START + Math.round(startsAt * CLOCK);
    if (time !== undefined)
      this.#places.set(NO_PID, { time, step: 0, stretch: { shift: this.#latest - time } });
  }

  /** Changes whole packets. */
  adjust(packets: Buffer): Buffer {
    for (let at = 0; at < packets.length; at += PACKET_BYTES) {
      const packet = readPacket(packets, at);
      const table = this.#programme.push(packet);
      const streams = table && readProgrammeTable(table);
      if (streams) this.#noteStreams(streams);
      const isTimed = this.#streams.has(packet.pid) || this.#subtitles.has(packet.pid);
      const time = isTimed ? readDecodingTime(packet) : null;
      if (time !== null && this.#subtitles.has(packet.pid)) moveTimes(packet, this.#shiftNear(time));
      else if (time !== null) {
        const { shift } = this.#follow(packet.pid, time);
        moveTimes(packet, shift);
        this.#latest = time + shift;
      }
      writeClock(packets, at, this.#latest - SECONDS_BEHIND * CLOCK);
    }
    return packets;
  }

  #noteStreams(streams: readonly ProgrammeStream[]): void {
    const pidsOf = (isSubtitle: boolean) =>
      new Set(streams.filter(({ kind }) => (kind === 'subtitle') === isSubtitle).map(({ pid }) => pid));
    this.#streams = pidsOf(false);
    this.#subtitles = pidsOf(true);
  }

  /** Subtitles come seldom, and go with the pictures of their time. The first behind a jump is there before those. */
  #shiftNear(time: number): number {
    const distance = (place: Place) => Math.abs(secondsBetween(place.time, time));
    const [nearest] = [...this.#places.values()].sort((one, other) => distance(one) - distance(other));
    return nearest && distance(nearest) <= LONGEST_GAP_SECONDS ? nearest.stretch.shift : this.#latest - time;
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

/** Where the packet tells the time by which the stream is sent (PCR). */
function writeClock(packets: Buffer, at: number, time: number): void {
  const hasClock = packets[at + 3]! & 0x20 && packets[at + 4]! >= 7 && packets[at + 5]! & 0x10;
  if (!hasClock) return;
  const ticks = inRange(time);
  packets.writeUInt32BE(Math.floor(ticks / 2), at + 6);
  packets.writeUInt16BE(((ticks % 2) << 15) | 0x7e00, at + 10);
}
