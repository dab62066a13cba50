import type { EncodedPacket } from 'mediabunny';

/** How many samples the packets of the common codecs hold. */
const PACKET_SAMPLES = [120, 240, 480, 576, 960, 1024, 1152, 1536, 1920, 2048, 2880, 4096, 4608];
/** Matroska writes whole milliseconds. What is further off is a gap. */
const ROUNDING = 0.005;
const FRAGMENT_SECONDS = 0.4;

/**
 * Puts packets of sound exactly one behind the other. The library makes no step from one fragment to the next shorter
 * than the last step before it, so rounded times and gaps at that place would let the sound run away from the picture.
 */
export class SoundGrid {
  readonly #rate: number;
  #next = Number.NEGATIVE_INFINITY;
  #regularSteps = 0;
  #fragmentEnd = Number.NEGATIVE_INFINITY;

  constructor(sampleRate: number) {
    this.#rate = sampleRate;
  }

  place(packet: EncodedPacket): EncodedPacket {
    const samples = packet.duration * this.#rate;
    const distance = (size: number) => Math.abs(size - samples);
    const size = PACKET_SAMPLES.reduce((best, each) => (distance(each) < distance(best) ? each : best));
    const duration = size / this.#rate;
    const isRegular = Math.abs(packet.timestamp - this.#next) < ROUNDING;
    const timestamp = isRegular ? this.#next : packet.timestamp;
    this.#regularSteps = isRegular ? this.#regularSteps + 1 : 0;
    this.#next = timestamp + duration;
    // Fragments begin with a key packet alone.
    const isFirst = this.#fragmentEnd === Number.NEGATIVE_INFINITY;
    const isKey = isFirst || (this.#regularSteps > 1 && timestamp >= this.#fragmentEnd);
    if (isKey) this.#fragmentEnd = timestamp + FRAGMENT_SECONDS;
    return packet.clone({ timestamp, duration, type: isKey ? 'key' : 'delta' });
  }
}
