import type { RelayedVideoTrack } from '../../../src/native/mediaRelay';
import { MediaError } from '../MediaError';
import type { ProviderAnswer } from '../ProviderAnswer';
import { findPlace } from './findPlace';
import { LiveReel, type ReelReading } from './LiveReel';
import { type Ask, type RecordingScale, TAIL_BYTES } from './RecordingScale';
import { STEADY_START } from './SteadyClock';
import { steadyPackets } from './steadyPackets';
import type { TransportReader } from './TransportReader';
import { withoutLastPicture } from './withoutLastPicture';

/** Nobody comes back for what has been read: it only has to reach to the first whole picture. */
const HELD_BYTES = 4 * 1024 * 1024;

/** A recorded transport stream, each time from a whole picture shortly before a place in it to its end. */
export class SeekableRecording implements TransportReader {
  readonly #scale: RecordingScale;
  readonly #ask: (range: string, signal: AbortSignal) => Promise<ProviderAnswer>;
  #lastReel: LiveReel | null = null;
  #tellReel: (reel: LiveReel) => void = () => {};
  readonly #firstReel = new Promise<LiveReel>((resolve) => {
    this.#tellReel = resolve;
  });

  constructor(scale: RecordingScale, ask: (range: string, signal: AbortSignal) => Promise<ProviderAnswer>) {
    this.#scale = scale;
    this.#ask = ask;
  }

  async read(second: number, signal: AbortSignal): Promise<ReelReading> {
    const ask: Ask = (range) => this.#ask(range, signal);
    const { answer, ...found } = await findPlace(second, this.#scale, ask);
    const packets = withoutLastPicture(steadyPackets(readToEnd(answer, ask), found));
    const reel = new LiveReel(packets, { zero: STEADY_START, heldBytes: HELD_BYTES });
    this.#lastReel = reel;
    this.#tellReel(reel);
    return reel.read(second);
  }

  /** Waits for whoever reads it: it would take another connection. */
  async describePictures(): Promise<RelayedVideoTrack[]> {
    return (await this.#firstReel).describePictures();
  }

  get isWaiting(): boolean {
    return this.#lastReel?.isWaiting === true;
  }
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
