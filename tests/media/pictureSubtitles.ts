/** Letters of five by seven dots, a row a digit: no encoder writes subtitles that are pictures. */
const LETTERS: Record<string, readonly number[]> = {
  0: [14, 17, 19, 21, 25, 17, 14],
  1: [4, 12, 4, 4, 4, 4, 14],
  2: [14, 17, 1, 6, 8, 16, 31],
  3: [14, 17, 1, 6, 1, 17, 14],
  4: [2, 6, 10, 18, 31, 2, 2],
  5: [31, 16, 30, 1, 1, 17, 14],
  6: [6, 8, 16, 30, 17, 17, 14],
  7: [31, 1, 2, 4, 8, 8, 8],
  8: [14, 17, 17, 14, 17, 17, 14],
  9: [14, 17, 17, 15, 1, 2, 12],
  ':': [0, 4, 4, 0, 4, 4, 0],
  ' ': [0, 0, 0, 0, 0, 0, 0],
  B: [30, 17, 17, 30, 17, 17, 30],
  D: [28, 18, 17, 17, 17, 18, 28],
  G: [14, 17, 16, 23, 17, 17, 15],
  P: [30, 17, 17, 30, 16, 16, 16],
  S: [15, 16, 16, 14, 1, 1, 30],
  V: [17, 17, 17, 17, 17, 10, 4],
};
const COLUMNS = 6;
const ROWS = 7;
const DOT = 4;
const MARGIN = 8;
const PAPER = 1;
const INK = 2;

export interface PictureCue {
  from: number;
  to: number;
  text: string;
}

/** Luma and the two chromas, red before blue. */
type Colour = readonly [y: number, cr: number, cb: number];

/** The colour behind the letters, by which tests tell the two kinds apart. */
export const SUBTITLE_PAPER = { pgs: [180, 150, 40], dvb: [120, 60, 150] } as const satisfies Record<
  string,
  Colour
>;

const SEGMENT = { palette: 0x14, object: 0x15, composition: 0x16, windows: 0x17, end: 0x80 };
const word = (value: number) => [value >> 8, value & 255];

/** A run of dots of the same colour. */
const run = (colour: number, length: number) => [0, 0xc0 | (length >> 8), length & 255, colour];
const LINE_END = [0, 0];

function drawText(text: string): { width: number; height: number; dots: number[] } {
  const width = text.length * COLUMNS * DOT + 2 * MARGIN;
  const blank = [...run(PAPER, width), ...LINE_END];
  const dots: number[] = Array(MARGIN).fill(blank).flat();
  for (let row = 0; row < ROWS; row += 1) {
    const line = run(PAPER, MARGIN);
    for (const letter of text) {
      const bits = LETTERS[letter]?.[row] ?? 31;
      for (let column = COLUMNS - 1; column >= 0; column -= 1)
        line.push(...run((bits * 2) & (1 << column) ? INK : PAPER, DOT));
    }
    line.push(...run(PAPER, MARGIN), ...LINE_END);
    for (let repeat = 0; repeat < DOT; repeat += 1) dots.push(...line);
  }
  dots.push(...Array(MARGIN).fill(blank).flat());
  return { width, height: ROWS * DOT + 2 * MARGIN, dots };
}

/** A subtitle file as on a disc (".sup"), for a picture of the given size. */
export function writePictureSubtitles(
  cues: readonly PictureCue[],
  screen: { width: number; height: number },
  paper: Colour,
): Buffer {
  const segments: Buffer[] = [];
  let composition = 0;
  const write = (seconds: number, type: number, body: number[]) => {
    const header = Buffer.alloc(13);
    header.write('PG');
    header.writeUInt32BE(Math.round(seconds * 90_000), 2);
    header.writeUInt8(type, 10);
    header.writeUInt16BE(body.length, 11);
    segments.push(header, Buffer.from(body));
  };
  for (const { from, to, text } of cues) {
    const { width, height, dots } = drawText(text);
    const place = [...word((screen.width - width) >> 1), ...word(screen.height - height - 16)];
    const compose = (objects: number[]) => [
      ...[...word(screen.width), ...word(screen.height), 0x10, ...word(composition++)],
      ...[0x80, 0, 0, objects.length && 1, ...objects],
    ];
    const window = [1, 0, ...place, ...word(width), ...word(height)];
    const size = dots.length + 4;
    write(from, SEGMENT.composition, compose([0, 0, 0, 0, ...place]));
    write(from, SEGMENT.windows, window);
    write(from, SEGMENT.palette, [0, 0, PAPER, ...paper, 255, INK, 20, 128, 128, 255]);
    write(from, SEGMENT.object, [
      ...[0, 0, 0, 0xc0, size >> 16, ...word(size & 0xffff), ...word(width), ...word(height)],
      ...dots,
    ]);
    write(from, SEGMENT.end, []);
    write(to, SEGMENT.composition, compose([]));
    write(to, SEGMENT.windows, window);
    write(to, SEGMENT.end, []);
  }
  return Buffer.concat(segments);
}
