import { kindOf, makeBox, readBoxes } from '../boxes';
import { readH264 } from '../transport/readPictureFacts';
import type { ParameterSets } from './readParameterSets';

/** What stands in front of the inner boxes of those that lead to the description of the picture. */
const LEADING: Record<string, number> = { moov: 0, trak: 0, mdia: 0, minf: 0, stbl: 0, stsd: 8, avc1: 78 };
/** Pictures of the higher profiles have their colours described, too: 8 bits, in the usual form. */
const HIGH_PROFILE = 100;
const USUAL_COLOURS = [0xfd, 0xf8, 0xf8, 0];

/** The head of fragmented MP4 for a picture that has become another. */
export function rewriteHead(head: Buffer, sets: ParameterSets): Buffer {
  const { width, height, dots } = readH264(sets.sequence.subarray(1));

  function describe(box: Buffer): Buffer {
    const kind = kindOf(box);
    const leading = LEADING[kind];
    if (kind === 'avcC') return makeBox(kind, describeSets(sets));
    if (kind === 'tkhd' && box.readUInt32BE(box.length - 8) > 0) return resize(box);
    if (leading === undefined) return box;
    const start = Buffer.from(box.subarray(8, 8 + leading));
    const inner = readBoxes(box.subarray(8 + leading));
    if (kind !== 'avc1') return makeBox(kind, start, ...inner.map(describe));
    start.writeUInt16BE(width, 24);
    start.writeUInt16BE(height, 26);
    const others = inner.filter((each) => kindOf(each) !== 'pasp').map(describe);
    return makeBox(kind, start, ...others, makeBox('pasp', numbers(...dots)));
  }

  /** Here stands what people see, in parts of a dot. */
  function resize(box: Buffer): Buffer {
    const seen = numbers(Math.round((width * dots[0]) / dots[1]) * 2 ** 16, height * 2 ** 16);
    return Buffer.concat([box.subarray(0, -8), seen]);
  }

  return Buffer.concat(readBoxes(head).map(describe));
}

function describeSets({ sequence, pictures }: ParameterSets): Buffer {
  const measured = (unit: Buffer) =>
    Buffer.concat([Buffer.from([unit.length >> 8, unit.length & 255]), unit]);
  return Buffer.concat([
    Buffer.from([1, ...sequence.subarray(1, 4), 0xff, 0xe1]),
    measured(sequence),
    Buffer.from([pictures.length]),
    ...pictures.map(measured),
    Buffer.from(sequence[1]! >= HIGH_PROFILE ? USUAL_COLOURS : []),
  ]);
}

function numbers(...values: number[]): Buffer {
  const bytes = Buffer.alloc(values.length * 4);
  for (const [index, value] of values.entries()) bytes.writeUInt32BE(value, index * 4);
  return bytes;
}
