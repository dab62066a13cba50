import { createReadStream } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { Readable } from 'node:stream';
import { keepOnceDone } from './keepOnceDone';
import { longFilm } from './longFilm';
import type { StreamSource } from './StreamSource';
import { sendRange } from './sendRange';

const BYTES = 20_000_000_000;
const EMPTY = Buffer.alloc(1024 * 1024);

/**
 * An MP4 file as large as those of long films in the best quality, with its index at the end. Between that and the
 * pictures it holds nothing, and is on no disk.
 */
export function largeFilm(title: string): StreamSource {
  const long = longFilm(title, '20 GB');
  const film = keepOnceDone(async () => {
    const path = await long();
    return { path, ...(await stretch(path)) };
  });
  return {
    prepare: film,
    async answer(exchange) {
      const { path, head, index, gap } = await film();
      async function* read(from: number, to: number): AsyncGenerator<Buffer> {
        if (from < head.length) yield head.subarray(from, to);
        const parts = [
          { start: head.length, end: index, shift: 0 },
          { start: index + gap, end: BYTES, shift: gap },
        ];
        for (const { start, end, shift } of parts) {
          const [first, last] = [Math.max(from, start), Math.min(to, end)];
          if (first < last) yield* createReadStream(path, { start: first - shift, end: last - shift - 1 });
          const hole = Math.min(to, index + gap) - Math.max(from, end);
          for (let left = hole; shift === 0 && left > 0; left -= EMPTY.length) yield EMPTY.subarray(0, left);
        }
      }
      const body = (from: number, to: number) => Readable.from(read(from, to), { objectMode: false });
      await sendRange(exchange, { type: 'video/mp4', bytes: BYTES, namesLength: true, read: body });
    },
  };
}

/** Where the index begins, how much comes before it, and the first bytes, which have to say so. */
async function stretch(path: string): Promise<{ head: Buffer; index: number; gap: number }> {
  const { size } = await stat(path);
  const gap = BYTES - size;
  const file = await open(path);
  const { buffer: head } = await file.read(Buffer.alloc(64), 0, 64);
  await file.close();
  // In front of the pictures there is room for a length of 64 bits.
  const place = head.indexOf('free') - 4;
  const length = head.readUInt32BE(place + 8);
  head.writeUInt32BE(1, place);
  head.write('mdat', place + 4);
  head.writeBigUInt64BE(BigInt(length + 8 + gap), place + 8);
  return { head: head.subarray(0, place + 16), index: place + 8 + length, gap };
}
