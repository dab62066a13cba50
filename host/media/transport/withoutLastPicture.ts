import { PACKET_BYTES } from './findPackets';
import { ProgrammeReader } from './ProgrammeReader';
import { readPacket } from './readPacket';
import { readProgrammeTable } from './readProgrammeTable';

/**
 * Takes and gives whole packets. Recordings end anywhere within a picture, and players that were given the half of one fail
 * there: whoever has seen a programme to its end would see an error.
 */
export async function* withoutLastPicture(packets: AsyncIterable<Buffer>): AsyncGenerator<Buffer, void> {
  const programme = new ProgrammeReader();
  let pictures: number | undefined;
  /** From the beginning of the last picture on. */
  let held: Buffer[] = [];
  for await (const some of packets) {
    let start = -1;
    for (let at = 0; at < some.length; at += PACKET_BYTES) {
      const packet = readPacket(some, at);
      const table = programme.push(packet);
      const streams = table && readProgrammeTable(table);
      if (streams) pictures = streams.find(({ kind }) => kind === 'video')?.pid;
      if (packet.begins && packet.pid === pictures) start = at;
    }
    if (start < 0 && held.length > 0) held.push(some);
    else {
      yield* held;
      if (start !== 0) yield start < 0 ? some : some.subarray(0, start);
      held = start < 0 ? [] : [some.subarray(start)];
    }
  }
  for (const some of held)
    for (let at = 0; at < some.length; at += PACKET_BYTES)
      if (readPacket(some, at).pid !== pictures) yield some.subarray(at, at + PACKET_BYTES);
}
