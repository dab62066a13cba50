import type { RelayedTrack, RelayedVideoTrack } from '../../../src/native/mediaRelay';
import type { Tracks } from '../Tracks';
import { PACKET_BYTES } from './findPackets';
import { PacketCutter } from './PacketCutter';
import { ProgrammeReader } from './ProgrammeReader';
import { type Packet, readPacket } from './readPacket';
import { type PictureFacts, readPictureFacts } from './readPictureFacts';
import { type ProgrammeStream, readProgrammeTable } from './readProgrammeTable';
import { PICTURE_FORMS } from './streamTypes';

/** Of a picture: the description of the sequence stands in front. */
const UNIT_BYTES = 1024;
const MPEG_SOUND = new Set([3, 4]);
/** Senders list sounds that never come; who has read so much waits for them no longer. */
const PATIENCE_BYTES = 256 * 1024;
/** A station may send some on the way from one programme to the next. */
const ENCRYPTED_PACKETS = 50;

/** Finds out what a transport stream holds, from its beginning on, piece by piece. */
export class TransportProbe {
  readonly #cutter = new PacketCutter();
  readonly #programme = new ProgrammeReader();
  #streams: ProgrammeStream[] | null = null;
  /** Beginnings of pictures and sounds that go on in further packets. */
  readonly #open = new Map<number, Buffer>();
  readonly #pictures = new Map<number, PictureFacts>();
  readonly #sounds = new Map<number, string>();
  #readBytes = 0;
  #encryptedPackets = 0;
  #hasClearPackets = false;

  /** True once nothing more can be learnt. */
  push(piece: Buffer): boolean {
    this.#readBytes += piece.length;
    for (const packets of this.#cutter.push(piece))
      for (let at = 0; at < packets.length; at += PACKET_BYTES) this.#readPacket(readPacket(packets, at));
    return this.isComplete;
  }

  /** The programme table was there, so that the tracks are known, if not all about them. */
  get hasTracks(): boolean {
    return this.#streams !== null;
  }

  /** A picture is described where players can begin with it: that may come seconds later than the rest. */
  get hasPictures(): boolean {
    return this.#streams?.every(({ type, pid }) => !PICTURE_FORMS[type] || this.#pictures.has(pid)) ?? false;
  }

  /** Nothing of it can be read but what it is. */
  get isEncrypted(): boolean {
    return !this.#hasClearPackets && this.#encryptedPackets >= ENCRYPTED_PACKETS;
  }

  get isComplete(): boolean {
    const isKnown = ({ type, pid }: ProgrammeStream) =>
      !MPEG_SOUND.has(type) || this.#sounds.has(pid) || this.#readBytes > PATIENCE_BYTES;
    return this.hasPictures && this.#streams!.every(isKnown);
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

  #readPacket(packet: Packet): void {
    if (packet.payload.length === 0) return;
    const table = this.#streams ? null : this.#programme.push(packet);
    if (this.#streams) this.#readUnit(packet);
    else if (table) this.#streams = readProgrammeTable(table);
  }

  #readUnit({ pid, payload, begins, isEncrypted }: Packet): void {
    const stream = this.#streams?.find((each) => each.pid === pid);
    if (stream && isEncrypted) this.#encryptedPackets++;
    else if (stream && stream.kind !== 'subtitle') this.#hasClearPackets = true;
    if (!stream || isEncrypted || this.#pictures.has(pid) || this.#sounds.has(pid)) return;
    const picture = PICTURE_FORMS[stream.type];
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
    const form = PICTURE_FORMS[type];
    if (form) {
      const facts = readPictureFacts(form, content);
      if (facts) this.#pictures.set(pid, facts);
    } else if (content.length > 1) {
      // Its two layers have one stream type, but browsers decode only the third.
      this.#sounds.set(pid, (content[1]! & 6) === 2 ? 'mp3' : 'mp2');
    }
  }
}
