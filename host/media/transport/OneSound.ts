import { PACKET_BYTES, SYNC } from './findPackets';
import { ProgrammeReader } from './ProgrammeReader';
import { readPacket } from './readPacket';
import { readProgrammeTable, withoutStreams } from './readProgrammeTable';

const PAYLOAD_BYTES = PACKET_BYTES - 4;

/** Leaves one sound in a transport stream, since players take the first that it names. */
export class OneSound {
  readonly #number: number;
  readonly #programme = new ProgrammeReader();
  /** The other sounds. */
  #others: ReadonlySet<number> = new Set();
  #sentTables = 0;

  /** @param number counts from 0 among the sounds of the programme */
  constructor(number: number) {
    this.#number = number;
  }

  /** Takes and gives whole packets. */
  pass(packets: Buffer): Buffer {
    const passed: Buffer[] = [];
    for (let at = 0; at < packets.length; at += PACKET_BYTES) {
      const packet = readPacket(packets, at);
      const table = this.#programme.push(packet);
      if (table) passed.push(this.#rewrite(table, packet.pid));
      const isReplaced = packet.pid !== 0 && this.#programme.isTable(packet.pid);
      if (!isReplaced && !this.#others.has(packet.pid)) passed.push(packets.subarray(at, at + PACKET_BYTES));
    }
    return Buffer.concat(passed);
  }

  #rewrite(table: Buffer, pid: number): Buffer {
    const streams = readProgrammeTable(table);
    // It was damaged on its way, and the next one comes soon.
    if (!streams) return Buffer.alloc(0);
    const sounds = streams.filter(({ kind }) => kind === 'audio');
    const chosen = sounds[this.#number] ?? sounds[0];
    this.#others = new Set(sounds.filter((sound) => sound !== chosen).map((sound) => sound.pid));
    return this.#pack(withoutStreams(table, this.#others), pid);
  }

  #pack(table: Buffer, pid: number): Buffer {
    // In front stands where in the packet the table begins.
    const content = Buffer.concat([Buffer.alloc(1), table]);
    const packets: Buffer[] = [];
    for (let at = 0; at < content.length; at += PAYLOAD_BYTES) {
      const packet = Buffer.alloc(PACKET_BYTES, 0xff);
      packet[0] = SYNC;
      packet.writeUInt16BE(pid | (at === 0 ? 0x4000 : 0), 1);
      packet[3] = 0x10 | (this.#sentTables++ & 15);
      content.copy(packet, 4, at, at + PAYLOAD_BYTES);
      packets.push(packet);
    }
    return Buffer.concat(packets);
  }
}
