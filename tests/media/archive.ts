import { Readable } from 'node:stream';
import type { Recording } from './recording';
import type { StreamSource } from './StreamSource';
import { sendRange } from './sendRange';
import { PACKET_BYTES } from './transportPacket';

const PACKETS_AT_A_TIME = 1000;

/** What a channel has sent in the past, as a transport stream that can be sought in. */
export function archive(recording: Recording, seconds: number): StreamSource {
  return {
    prepare: recording,
    async answer(exchange) {
      const loop = await recording();
      function* read(from: number, to: number) {
        const last = Math.ceil(to / PACKET_BYTES);
        for (let first = Math.floor(from / PACKET_BYTES); first < last; first += PACKETS_AT_A_TIME) {
          const packets = loop.read(first, Math.min(last, first + PACKETS_AT_A_TIME));
          const start = first * PACKET_BYTES;
          yield packets.subarray(Math.max(0, from - start), to - start);
        }
      }
      await sendRange(exchange, {
        type: 'video/mp2t',
        bytes: loop.entryAt(seconds) * PACKET_BYTES,
        read: (from, to) => Readable.from(read(from, to), { objectMode: false }),
      });
    },
  };
}
