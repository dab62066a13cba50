import type { EncodedPacket } from 'mediabunny';

/** How many samples the packets of the common codecs hold. */
const PACKET_SAMPLES = [120, 240, 480, 576, 960, 1024, 1152, 1536, 1920, 2048, 2880, 4096, 4608];
/** Matroska writes whole milliseconds. What is further off is a gap. */
const ROUNDING_SECONDS = 0.005;

/**
 * Puts packets of sound exactly one behind the other. The library makes no step from one key packet to the next shorter
 * than the last step before it, so rounded times and gaps at that place would let the sound run away from the picture.
 */
export class SoundGrid {
  readonly #rate: number;
  /** In whole samples, as all that follows: parts of one would be rounded now up and now down. */
  #next: number | null = null;
  #regularSteps = 0;

  constructor(sampleRate: number) {
    this.#rate = sampleRate;
  }

  place(packet: EncodedPacket): EncodedPacket {
    const [time, length] = [packet.timestamp * this.#rate, packet.duration * this.#rate];
    const distance = (size: number) => Math.abs(size - length);
    const size = PACKET_SAMPLES.reduce((best, each) => (distance(each) < distance(best) ? each : best));
    const isFirst = this.#next === null;
    const expected = this.#next ?? Number.NEGATIVE_INFINITY;
    const isRegular = Math.abs(time - expected) < ROUNDING_SECONDS * this.#rate;
    const start = isRegular ? expected : Math.round(time);
    this.#regularSteps = isRegular ? this.#regularSteps + 1 : 0;
    this.#next = start + size;
    return packet.clone({
      timestamp: start / this.#rate,
      duration: size / this.#rate,
      // A fragment ends where a key picture meets a key packet of sound: each that may be one has to be.
      type: isFirst || this.#regularSteps > 1 ? 'key' : 'delta',
    });
  }
}
