import { BitReader } from './BitReader';

export interface PictureFacts {
  codec: string;
  width: number;
  height: number;
  isInterlaced: boolean;
}

type Picture = 'h264' | 'hevc';

// With these profiles the colours are described, too.
const HIGH_PROFILES = new Set([44, 83, 86, 100, 110, 118, 122, 128, 134, 135, 138, 139, 244]);

/** Looks in the beginning of a picture for the unit that describes the whole sequence (SPS); only key frames bring it. */
export function readPictureFacts(form: Picture, bytes: Buffer): PictureFacts | null {
  for (let at = bytes.indexOf('\0\0\x01', 0, 'latin1'); at >= 0; ) {
    const next = bytes.indexOf('\0\0\x01', at + 3, 'latin1');
    const unit = bytes.subarray(at + 3, next < 0 ? undefined : next);
    // The last unit may be cut off.
    const isWhole = next >= 0 || unit.length > 200;
    if (isWhole && form === 'h264' && (unit[0]! & 31) === 7) {
      const { dots: _, ...facts } = readH264(unit.subarray(1));
      return facts;
    }
    if (isWhole && form === 'hevc' && ((unit[0]! >> 1) & 63) === 33) return readHevc(unit.subarray(2));
    at = next;
  }
  return null;
}

/** Whether it is seen there that the picture comes without that unit. */
export function lacksPictureFacts(form: Picture, bytes: Buffer): boolean {
  const [description, firstOfOthers] = form === 'h264' ? [7, 6] : [33, 32];
  for (let at = bytes.indexOf('\0\0\x01', 0, 'latin1'); at >= 0 && at + 3 < bytes.length; ) {
    const type = form === 'h264' ? bytes[at + 3]! & 31 : (bytes[at + 3]! >> 1) & 63;
    if (type === description) return false;
    if (type < firstOfOthers) return true;
    at = bytes.indexOf('\0\0\x01', at + 3, 'latin1');
  }
  return false;
}

const hex = (byte: number) => byte.toString(16).padStart(2, '0');

/** The usual shapes of a dot, by their numbers. */
const DOTS = [
  '1:1',
  '1:1',
  '12:11',
  '10:11',
  '16:11',
  '40:33',
  '24:11',
  '20:11',
  '32:11',
  '80:33',
  '18:11',
].concat(['15:11', '64:33', '160:99', '4:3', '3:2', '2:1']);
const OTHER_DOTS = 255;

/** `dots` is the width of one to its height: in television pictures they are often no squares. */
export function readH264(unit: Buffer): PictureFacts & { dots: [width: number, height: number] } {
  const bits = new BitReader(unit);
  const profile = bits.read(8);
  const constraints = bits.read(8);
  const level = bits.read(8);
  bits.readNumber();
  let colours = 1;
  if (HIGH_PROFILES.has(profile)) {
    colours = bits.readNumber();
    if (colours === 3) bits.skip(1);
    bits.readNumber();
    bits.readNumber();
    bits.skip(1);
    if (bits.read(1)) skipScaling(bits, colours === 3 ? 12 : 8);
  }
  bits.readNumber();
  const order = bits.readNumber();
  if (order === 0) bits.readNumber();
  if (order === 1) {
    bits.skip(1);
    bits.readSigned();
    bits.readSigned();
    for (let left = Math.min(bits.readNumber(), 255); left > 0; left--) bits.readSigned();
  }
  bits.readNumber();
  bits.skip(1);
  const width = (bits.readNumber() + 1) * 16;
  const rows = (bits.readNumber() + 1) * 16;
  const isInterlaced = bits.read(1) === 0;
  if (isInterlaced) bits.skip(1);
  bits.skip(1);
  const [left, right, top, bottom] = readCrop(bits);
  const fields = isInterlaced ? 2 : 1;
  const [stepX, stepY] = [colours === 1 || colours === 2 ? 2 : 1, colours === 1 ? 2 : 1];
  return {
    codec: `avc1.${hex(profile)}${hex(constraints)}${hex(level)}`,
    width: width - (left + right) * stepX,
    height: rows * fields - (top + bottom) * stepY * fields,
    isInterlaced,
    dots: bits.read(1) && bits.read(1) ? readDots(bits) : [1, 1],
  };
}

function readDots(bits: BitReader): [width: number, height: number] {
  const number = bits.read(8);
  if (number === OTHER_DOTS) return [bits.read(16) || 1, bits.read(16) || 1];
  const [width = 1, height = 1] = (DOTS[number] ?? '').split(':').map(Number);
  return [width, height];
}

function skipScaling(bits: BitReader, lists: number): void {
  for (let list = 0; list < lists; list++) {
    if (!bits.read(1)) continue;
    let next = 8;
    for (let last = 8, left = list < 6 ? 16 : 64; left > 0 && next !== 0; left--) {
      next = (last + bits.readSigned() + 256) % 256;
      last = next || last;
    }
  }
}

function readHevc(unit: Buffer): PictureFacts {
  const bits = new BitReader(unit);
  bits.skip(4);
  const layers = bits.read(3);
  bits.skip(1);
  const space = bits.read(2);
  const tier = bits.read(1);
  const profile = bits.read(5);
  let compatible = 0;
  for (let bit = 0; bit < 32; bit++) compatible += bits.read(1) * 2 ** bit;
  const constraints = Array.from({ length: 6 }, () => bits.read(8));
  const level = bits.read(8);
  skipLayers(bits, layers);
  bits.readNumber();
  const colours = bits.readNumber();
  if (colours === 3) bits.skip(1);
  const width = bits.readNumber();
  const height = bits.readNumber();
  const [left, right, top, bottom] = readCrop(bits);
  const isInterlaced = (constraints[0]! & 0xc0) === 0x40;
  while (constraints.at(-1) === 0) constraints.pop();
  return {
    codec: [
      'hvc1',
      `${['', 'A', 'B', 'C'][space]}${profile}`,
      compatible.toString(16),
      `${tier ? 'H' : 'L'}${level}`,
      ...constraints.map((byte) => byte.toString(16)),
    ].join('.'),
    width: width - (left + right) * (colours === 1 || colours === 2 ? 2 : 1),
    height: height - (top + bottom) * (colours === 1 ? 2 : 1),
    isInterlaced,
  };
}

function skipLayers(bits: BitReader, layers: number): void {
  if (layers === 0) return;
  const described = Array.from({ length: layers }, () => [bits.read(1) * 88, bits.read(1) * 8]);
  bits.skip((8 - layers) * 2);
  for (const sizes of described) for (const size of sizes) bits.skip(size);
}

/** How much of each side is not shown. */
function readCrop(bits: BitReader): [left: number, right: number, top: number, bottom: number] {
  if (!bits.read(1)) return [0, 0, 0, 0];
  return [bits.readNumber(), bits.readNumber(), bits.readNumber(), bits.readNumber()];
}
