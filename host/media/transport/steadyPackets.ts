import { PacketCutter } from './PacketCutter';
import { type ClockStart, SteadyClock } from './SteadyClock';

/** What was kept comes as one piece, however much it is. */
const MOST_BYTES = 64 * 1024;

/** What is recorded, in whole packets and by a clock that never jumps. */
export async function* steadyPackets(
  pieces: AsyncIterable<Buffer>,
  start?: ClockStart,
): AsyncGenerator<Buffer, void> {
  const cutter = new PacketCutter();
  const clock = new SteadyClock(start);
  for await (const piece of pieces)
    for (let at = 0; at < piece.length; at += MOST_BYTES)
      // The relay may keep them for the next reader.
      for (const packets of cutter.push(piece.subarray(at, at + MOST_BYTES)))
        yield clock.adjust(Buffer.from(packets));
}
