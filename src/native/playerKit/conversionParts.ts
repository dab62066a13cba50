import type { ConvertedItem, Cue } from './ConvertedItem';

/**
 * What the converter sends in one answer: the item first, then pieces of fragmented MP4 with the texts between them.
 * An answer without an end has broken off.
 */
export type ConversionPart =
  | { kind: 'item'; item: ConvertedItem }
  | { kind: 'media'; bytes: Uint8Array<ArrayBuffer> }
  | { kind: 'cue'; cue: Cue }
  /** Of a live stream: its first picture takes longer than a computer needs that makes pictures in time. */
  | { kind: 'late' }
  | { kind: 'end' };

const KINDS = ['item', 'media', 'cue', 'late', 'end'] as const;
/** The kind and the length of what follows. */
const HEAD_BYTES = 5;

export function headOf(kind: ConversionPart['kind'], length: number): Uint8Array {
  const head = new Uint8Array(HEAD_BYTES);
  head[0] = KINDS.indexOf(kind);
  new DataView(head.buffer).setUint32(1, length);
  return head;
}

/** Puts the parts of an answer together from the pieces in which it arrives. */
export class PartReader {
  #rest: Uint8Array<ArrayBuffer> = new Uint8Array();

  push(piece: Uint8Array<ArrayBuffer>): ConversionPart[] {
    let bytes = piece;
    if (this.#rest.length > 0) {
      bytes = new Uint8Array(this.#rest.length + piece.length);
      bytes.set(this.#rest);
      bytes.set(piece, this.#rest.length);
    }
    const parts: ConversionPart[] = [];
    let at = 0;
    while (bytes.length - at >= HEAD_BYTES) {
      const length = new DataView(bytes.buffer, bytes.byteOffset + at).getUint32(1);
      const start = at + HEAD_BYTES;
      if (bytes.length - start < length) break;
      at = start + length;
      parts.push(readPart(KINDS[bytes[start - HEAD_BYTES]!]!, bytes.subarray(start, at)));
    }
    this.#rest = bytes.subarray(at);
    return parts;
  }
}

function readPart(kind: ConversionPart['kind'], bytes: Uint8Array<ArrayBuffer>): ConversionPart {
  const read = () => JSON.parse(new TextDecoder().decode(bytes));
  switch (kind) {
    case 'item':
      return { kind, item: read() };
    case 'media':
      return { kind, bytes };
    case 'cue':
      return { kind, cue: read() };
    case 'late':
    case 'end':
      return { kind };
  }
}
