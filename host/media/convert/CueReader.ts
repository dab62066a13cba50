import type { Cue } from '../../../src/native/playerKit/ConvertedItem';
import { readCues } from '../readCues';

/** Finds the texts in WebVTT that arrives in pieces. */
export class CueReader {
  readonly #decoder = new TextDecoder();
  #rest = '';

  push(piece: Uint8Array): Cue[] {
    const text = this.#rest + this.#decoder.decode(piece, { stream: true });
    // The converter writes each text at once, but the empty line behind it only with the next, minutes later.
    const end = text.endsWith('\n') ? text.length : text.lastIndexOf('\n\n') + 1;
    this.#rest = text.slice(end);
    return readCues(text.slice(0, end));
  }
}
