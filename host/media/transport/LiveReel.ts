import type { RelayedVideoTrack } from '../../../src/native/mediaRelay';
import { PACKET_BYTES } from './findPackets';
import { PacketCutter } from './PacketCutter';
import { ProgrammeReader } from './ProgrammeReader';
import { type Packet, readPacket } from './readPacket';
import { lacksPictureFacts, readPictureFacts } from './readPictureFacts';
import { type ProgrammeStream, readProgrammeTable } from './readProgrammeTable';
import { CLOCK, readTime, secondsBetween } from './readTime';
import { PICTURE_FORMS } from './streamTypes';
import { TransportProbe } from './TransportProbe';

/** Twenty seconds of a channel with many bits. */
const USUALLY_HELD_BYTES = 32 * 1024 * 1024;
/** Streams that name no place to begin at are read from anywhere. */
const MOST_BYTES_TO_ENTRY = 4 * 1024 * 1024;
/** No table fills more. */
const MOST_TABLE_PACKETS = 23;
/** No stream is ahead of itself by so much: its clock has jumped. */
const JUMP_SECONDS = 10;
/** Players keep so much ahead where nothing says how far the last one was. */
const SECONDS_AHEAD = 5;

/** MPEG-2 has it in front of pictures that need no others. */
const MPEG_START = Buffer.from([0, 0, 1, 0xb3]);

/** Where a player can begin. */
interface Entry {
  /** In bytes from the beginning of the stream. */
  at: number;
  /** By the clock of the stream. */
  picture: number;
  /** The first of what comes from there on: sound may be sent later than its picture. */
  first: number;
}

interface ReelOptions {
  /** What the clock of the stream shows at second 0, if somebody knows. */
  zero?: number;
  heldBytes?: number;
}

export interface ReelReading {
  /** The second at which it begins. */
  from: number;
  /** Whole packets, the tables first. */
  packets: AsyncGenerator<Buffer, void>;
}

/**
 * A stream that is sent once, with its last seconds. Whoever wants other tracks of it, or has it converted, goes on where the last
 * reader was, over the same connection: many accounts allow but one.
 */
export class LiveReel {
  readonly #source: AsyncIterator<Buffer>;
  readonly #cutter = new PacketCutter();
  readonly #programme = new ProgrammeReader();
  readonly #probe = new TransportProbe();
  #streams: ProgrammeStream[] = [];
  /** Those that came last, and by their streams the packets of those that are coming. */
  #tables: Buffer[] = [];
  readonly #nextTables = new Map<number, Buffer[]>();
  #held: { at: number; bytes: Buffer }[] = [];
  #end = 0;
  #entries: Entry[] = [];
  #lastTime: number | null = null;
  /** The second at which an entry lies; all positions count from there. */
  #known: { entry: Entry; second: number } | null = null;
  #arrival: Promise<boolean> | null = null;
  /** Why it has broken off, for whoever reads it once more. */
  #failure: { error: unknown } | null = null;
  readonly #mostBytes: number;
  hasEnded = false;

  constructor(source: AsyncIterable<Buffer>, { zero, heldBytes = USUALLY_HELD_BYTES }: ReelOptions = {}) {
    this.#source = source[Symbol.asyncIterator]();
    this.#mostBytes = heldBytes;
    if (zero !== undefined) this.#known = { entry: { at: 0, picture: zero, first: zero }, second: 0 };
  }

  /**
   * Begins at or before that second, or as near to it as possible. Unless the clock tells more, positions count from
   * where the first reader began, and go on where it jumps.
   */
  async read(second: number): Promise<ReelReading> {
    const present = this.#end;
    while (this.#entries.length === 0 && this.#end - present < MOST_BYTES_TO_ENTRY)
      if (!(await this.#arrive())) break;
    const [oldest] = this.#entries;
    if (!oldest) return { from: second, packets: this.#readFrom(present) };
    const lastBefore = (time: number) =>
      this.#entries.findLast(({ picture }) => secondsBetween(picture, time) >= 0) ?? oldest;
    this.#known ??= { entry: lastBefore(this.#lastTime! - SECONDS_AHEAD * CLOCK), second };
    const wanted = this.#known.entry.first + (second - this.#known.second) * CLOCK;
    const entry = lastBefore(wanted);
    return { from: second - secondsBetween(entry.first, wanted), packets: this.#readFrom(entry.at) };
  }

  /** The pictures of the stream, once one has come that players can begin with. They wait for it as well. */
  async describePictures(): Promise<RelayedVideoTrack[]> {
    while (!this.#probe.hasPictures && this.#end < MOST_BYTES_TO_ENTRY) if (!(await this.#arrive())) break;
    return this.#probe.tracks.videoTracks;
  }

  /** Its readers have had all that has come. */
  get isWaiting(): boolean {
    return this.#arrival !== null;
  }

  async *#readFrom(start: number): AsyncGenerator<Buffer, void> {
    yield Buffer.concat(this.#tables);
    for (let next = start; ; ) {
      const held = this.#held.findLast(({ at }) => at <= next) ?? this.#held[0];
      const end = held ? held.at + held.bytes.length : 0;
      if (held && end > next) {
        yield held.bytes.subarray(Math.max(0, next - held.at));
        next = end;
      } else if (!(await this.#arrive())) return;
    }
  }

  /** False at the end of the stream. */
  async #arrive(): Promise<boolean> {
    if (this.#failure) throw this.#failure.error;
    this.#arrival ??= this.#source
      .next()
      .then(({ done, value }) => {
        if (done) this.hasEnded = true;
        else this.#hold(value);
        return !done;
      })
      .catch((error) => {
        this.hasEnded = true;
        this.#failure = { error };
        throw error;
      })
      .finally(() => {
        this.#arrival = null;
      });
    return this.#arrival;
  }

  #hold(piece: Buffer): void {
    if (!this.#probe.hasPictures) this.#probe.push(piece);
    for (const packets of this.#cutter.push(piece)) {
      for (let at = 0; at < packets.length; at += PACKET_BYTES) this.#look(packets, at);
      this.#held.push({ at: this.#end, bytes: packets });
      this.#end += packets.length;
    }
    // The last one is yet to be read, however large it is.
    while (this.#held.length > 1 && this.#end - this.#held[0]!.at > this.#mostBytes) this.#held.shift();
    const oldest = this.#held[0]?.at ?? 0;
    while (this.#entries.length > 0 && this.#entries[0]!.at < oldest) this.#entries.shift();
  }

  #look(packets: Buffer, at: number): void {
    const packet = readPacket(packets, at);
    const table = this.#programme.push(packet);
    if (this.#programme.isTable(packet.pid)) {
      const coming = packet.begins ? [] : (this.#nextTables.get(packet.pid) ?? []);
      if (coming.length < MOST_TABLE_PACKETS)
        this.#nextTables.set(packet.pid, [...coming, packets.subarray(at, at + PACKET_BYTES)]);
    }
    if (table) {
      this.#streams = readProgrammeTable(table) ?? this.#streams;
      this.#tables = [...this.#nextTables.values()].flat();
    }
    const time = readTime(packet);
    const stream = time === null ? undefined : this.#streams.find(({ pid }) => pid === packet.pid);
    if (time !== null && stream) this.#note(stream, packet, time, this.#end + at);
  }

  #note(stream: ProgrammeStream, packet: Packet, time: number, at: number): void {
    if (stream.kind === 'subtitle') return;
    if (this.#lastTime !== null && Math.abs(secondsBetween(this.#lastTime, time)) > JUMP_SECONDS) {
      this.#entries = [];
      this.#known = null;
    }
    this.#lastTime = time;
    const leads = stream === (this.#streams.find(({ kind }) => kind === 'video') ?? stream);
    const last = this.#entries.at(-1);
    if (leads && isEntry(stream, packet)) this.#entries.push({ at, picture: time, first: time });
    else if (last && secondsBetween(time, last.first) > 0) last.first = time;
  }
}

function isEntry({ kind, type }: ProgrammeStream, { isEntry: isMarked, payload }: Packet): boolean {
  const form = PICTURE_FORMS[type];
  const describesItself = () =>
    form ? readPictureFacts(form, payload) !== null : payload.includes(MPEG_START);
  // Some senders mark all pictures.
  const isEntry = isMarked && !(form && lacksPictureFacts(form, payload));
  return kind === 'audio' || isEntry || describesItself();
}
