import type { RelayedTrack, RelayedVideoTrack } from '../../../src/native/mediaRelay';
import type { Tracks } from '../Tracks';
import { findPackets, PACKET_BYTES, SYNC } from './findPackets';
import { type PictureFacts, readPictureFacts } from './readPictureFacts';
import { findProgramme, type ProgrammeStream, readProgrammeTable } from './readProgrammeTable';

/** Of a picture: the description of the sequence stands in front. */
const UNIT_BYTES = 1024;
const PICTURES: Record<number, 'h264' | 'hevc'> = { 27: 'h264', 36: 'hevc' };
const MPEG_SOUND = new Set([3, 4]);
/** Senders list sounds that never come; who has read so much waits for them no longer. */
const PATIENCE_BYTES = 256 * 1024;

/** Finds out what a transport stream holds, from its beginning on, piece by piece. */
export class TransportProbe {
  #rest: Buffer = Buffer.alloc(0);
  #streams: ProgrammeStream[] | null = null;
  #tablePid: number | null = null;
  /** Tables and beginnings of pictures and sounds that go on in further packets. */
  readonly #open = new Map<number, Buffer>();
  readonly #pictures = new Map<number, PictureFacts>();
  readonly #sounds = new Map<number, string>();
  #readBytes = 0;

  /** True once nothing more can be learnt. */
  push(piece: Buffer): boolean {
    this.#readBytes += piece.length;
    let bytes = this.#rest.length > 0 ? Buffer.concat([this.#rest, piece]) : piece;
    for (let at = 0; ; at += PACKET_BYTES) {
      if (bytes[at] !== SYNC || (at + PACKET_BYTES < bytes.length && bytes[at + PACKET_BYTES] !== SYNC)) {
        const start = findPackets(bytes.subarray(at));
        if (start < 0) {
          this.#rest = bytes.subarray(Math.max(at, bytes.length - 3 * PACKET_BYTES));
          break;
        }
        bytes = bytes.subarray(at + start);
        at = 0;
      }
      if (at + PACKET_BYTES > bytes.length) {
        this.#rest = bytes.subarray(at);
        break;
      }
      this.#readPacket(bytes.subarray(at, at + PACKET_BYTES));
    }
    return this.isComplete;
  }

  /** The programme table was there, so that the tracks are known, if not all about them. */
  get hasTracks(): boolean {
    return this.#streams !== null;
  }

  get isComplete(): boolean {
    return (
      this.#streams?.every(({ type, pid }) => {
        if (PICTURES[type]) return this.#pictures.has(pid);
        return !MPEG_SOUND.has(type) || this.#sounds.has(pid) || this.#readBytes > PATIENCE_BYTES;
      }) ?? false
    );
  }

  get tracks(): Tracks {
    const tracksOf = (kind: ProgrammeStream['kind']): (RelayedTrack & { pid: number })[] =>
      (this.#streams ?? [])
        .filter((stream) => stream.kind === kind)
        .map(({ pid, codec, language }, number) => ({ pid, number, codec, ...(language && { language }) }));
    return {
      videoTracks: tracksOf('video').map(
        ({ pid, ...track }): RelayedVideoTrack => ({ ...track, ...this.#pictures.get(pid) }),
      ),
      audioTracks: tracksOf('audio').map(({ pid, ...track }) => ({
        ...track,
        codec: this.#sounds.get(pid) ?? track.codec,
      })),
      subtitleTracks: tracksOf('subtitle').map(({ pid: _, ...track }) => track),
    };
  }

  #readPacket(packet: Buffer): void {
    const pid = packet.readUInt16BE(1) & 0x1fff;
    const begins = (packet[1]! & 0x40) !== 0;
    const control = packet[3]! & 0x30;
    if ((control & 0x10) === 0) return;
    const payload = packet.subarray(control === 0x30 ? 5 + packet[4]! : 4);
    if (pid === (this.#tablePid ?? 0)) this.#readTable(pid, payload, begins);
    else if (this.#streams) this.#readUnit(pid, payload, begins);
  }

  #readTable(pid: number, payload: Buffer, begins: boolean): void {
    if (this.#streams) return;
    const open = this.#open.get(pid);
    if (!begins && !open) return;
    const section = begins ? payload.subarray(1 + payload[0]!) : Buffer.concat([open!, payload]);
    const end = section.length < 3 ? Infinity : 3 + (section.readUInt16BE(1) & 0xfff);
    if (section.length < end) {
      this.#open.set(pid, section);
      return;
    }
    this.#open.delete(pid);
    if (this.#tablePid === null) this.#tablePid = findProgramme(section.subarray(0, end));
    else this.#streams = readProgrammeTable(section.subarray(0, end));
  }

  #readUnit(pid: number, payload: Buffer, begins: boolean): void {
    const stream = this.#streams?.find((each) => each.pid === pid);
    if (!stream || this.#pictures.has(pid) || this.#sounds.has(pid)) return;
    const picture = PICTURES[stream.type];
    if (!picture && !MPEG_SOUND.has(stream.type)) return;
    const open = this.#open.get(pid);
    if (begins) {
      // What came before is all that there is of the last picture.
      if (open) this.#learn(stream, open);
      this.#open.set(pid, Buffer.from(payload));
    } else if (open) {
      const unit = Buffer.concat([open, payload]);
      if (unit.length < UNIT_BYTES) this.#open.set(pid, unit);
      else {
        this.#open.delete(pid);
        this.#learn(stream, unit);
      }
    }
  }

  #learn({ pid, type }: ProgrammeStream, unit: Buffer): void {
    const content = unit.subarray(9 + (unit[8] ?? 0));
    const form = PICTURES[type];
    if (form) {
      const facts = readPictureFacts(form, content);
      if (facts) this.#pictures.set(pid, facts);
    } else if (content.length > 1) {
      // Its two layers have one stream type, but browsers decode only the third.
      this.#sounds.set(pid, (content[1]! & 6) === 2 ? 'mp3' : 'mp2');
    }
  }
}
