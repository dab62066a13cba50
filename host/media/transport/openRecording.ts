import { MediaError } from '../MediaError';
import type { ProviderAnswer } from '../ProviderAnswer';
import { findPlace } from './findPlace';
import { LiveReel } from './LiveReel';
import { type Ask, type RecordingScale, TAIL_BYTES } from './RecordingScale';
import { STEADY_START } from './SteadyClock';
import { steadyPackets } from './steadyPackets';
import { withoutLastPicture } from './withoutLastPicture';

/** Nobody comes back for what has been read: it only has to reach to the first whole picture. */
const HELD_BYTES = 4 * 1024 * 1024;

/** A recorded transport stream from a whole picture shortly before a place in it to its end. */
export async function openRecording(place: number, scale: RecordingScale, ask: Ask): Promise<LiveReel> {
  const { answer, ...found } = await findPlace(place, scale, ask);
  const packets = withoutLastPicture(steadyPackets(readToEnd(answer, ask), found));
  return new LiveReel(packets, { zero: STEADY_START, heldBytes: HELD_BYTES });
}

async function* readToEnd(first: ProviderAnswer, ask: Ask): AsyncGenerator<Buffer, void> {
  let at = first.facts.offset;
  const left = () => (first.facts.size ?? 0) - at;
  try {
    for (let answer = first; left() > 0; ) {
      const from = at;
      if (answer.facts.offset === from)
        for await (const piece of answer) {
          at += piece.length;
          yield piece;
        }
      // It would be asked for the same again and again.
      if (at === from) throw new MediaError('noMedia');
      // Some servers give no more than a part at a time.
      if (left() > 0) answer = await ask(`bytes=${at}-`);
    }
  } catch (error) {
    if (left() > TAIL_BYTES) throw error;
  }
}
