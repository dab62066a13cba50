import type { RelayedVideoTrack } from '../../../src/native/mediaRelay';
import type { ProviderAnswer } from '../ProviderAnswer';
import { LiveReel, type ReelReading } from './LiveReel';
import { STEADY_START } from './SteadyClock';
import { steadyPackets } from './steadyPackets';
import type { TransportReader } from './TransportReader';
import { withoutLastPicture } from './withoutLastPicture';

/** Of a transport stream that comes but once. Its connection stays for the next reader, until the source ends. */
export class LastingReel implements TransportReader {
  readonly #ask: () => Promise<ProviderAnswer>;
  readonly #isRecorded: boolean;
  #reel: Promise<LiveReel> | null = null;
  #openReel: LiveReel | null = null;

  constructor(ask: () => Promise<ProviderAnswer>, isRecorded: boolean) {
    this.#ask = ask;
    this.#isRecorded = isRecorded;
  }

  async read(second: number): Promise<ReelReading> {
    return (await this.#open()).read(second);
  }

  async describePictures(): Promise<RelayedVideoTrack[]> {
    return (await this.#open()).describePictures();
  }

  get isWaiting(): boolean {
    return this.#openReel?.isWaiting === true;
  }

  #open(): Promise<LiveReel> {
    const last = this.#reel;
    const next = async () => {
      const reel = await last?.catch(() => null);
      // What is recorded would begin at its beginning again.
      if (reel && (this.#isRecorded || !reel.hasEnded)) return reel;
      const answer = await this.#ask();
      this.#openReel = this.#isRecorded
        ? new LiveReel(withoutLastPicture(steadyPackets(answer)), { zero: STEADY_START })
        : new LiveReel(answer);
      return this.#openReel;
    };
    this.#reel = next();
    return this.#reel;
  }
}
