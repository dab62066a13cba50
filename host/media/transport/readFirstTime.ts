import type { ProviderAnswer } from '../ProviderAnswer';
import { PacketCutter } from './PacketCutter';
import { timesIn } from './readTime';

/** In which there is a picture or a sound that names its time. */
const LOOKED_AT_BYTES = 128 * 1024;

/** What the clock shows where an answer begins, as soon as it has arrived: some servers send no faster than people watch. */
export async function readFirstTime(answer: ProviderAnswer): Promise<number | undefined> {
  const cutter = new PacketCutter();
  let bytes = 0;
  for await (const piece of answer.arrivals()) {
    for (const packets of cutter.push(piece)) for (const time of timesIn(packets)) return time;
    bytes += piece.length;
    if (bytes > LOOKED_AT_BYTES) break;
  }
  return undefined;
}
