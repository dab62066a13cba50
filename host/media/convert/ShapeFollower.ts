import { readH264 } from '../transport/readPictureFacts';
import { isHead } from './FragmentReader';
import { readParameterSets } from './readParameterSets';
import { rewriteHead } from './rewriteHead';

/**
 * Players take the shape of a picture from the head of its MP4, which the converter writes once: a channel that
 * changes between 4:3 and 16:9 would stay as it began.
 */
export class ShapeFollower {
  #head: Buffer | null = null;
  #shape = '';

  /** Puts a new head in front of the fragment with which another shape begins. */
  follow(part: Buffer): Buffer {
    if (isHead(part)) {
      this.#head = part;
      return part;
    }
    const sets = this.#head?.includes('avcC') ? readParameterSets(part) : null;
    if (!this.#head || !sets) return part;
    const { width, height, dots } = readH264(sets.sequence.subarray(1));
    const last = this.#shape;
    this.#shape = [width, height, ...dots].join(' ');
    return last === '' || last === this.#shape ? part : Buffer.concat([rewriteHead(this.#head, sets), part]);
  }
}
