import { kindOf } from '../boxes';

/** Puts fragmented MP4 together from the pieces in which it arrives: its head, then fragments that play by themselves. */
export class FragmentReader {
  #rest: Buffer = Buffer.alloc(0);

  push(piece: Buffer): Buffer[] {
    const bytes = this.#rest.length > 0 ? Buffer.concat([this.#rest, piece]) : piece;
    const whole: Buffer[] = [];
    let start = 0;
    for (let at = 0; at + 8 <= bytes.length; ) {
      const kind = kindOf(bytes, at);
      at += bytes.readUInt32BE(at);
      if (at > bytes.length) break;
      if (kind !== 'moov' && kind !== 'mdat') continue;
      whole.push(bytes.subarray(start, at));
      start = at;
    }
    this.#rest = bytes.subarray(start);
    return whole;
  }
}

export const isHead = (part: Buffer) => kindOf(part) === 'ftyp';
