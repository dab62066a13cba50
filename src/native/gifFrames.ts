export interface GifFrame {
  /** How far it reaches. */
  right: number;
  bottom: number;
  /** Where it ends in the file. */
  end: number;
}

const tableLength = (flags = 0) => (flags & 0x80 ? 3 * 2 ** ((flags & 7) + 1) : 0);

/** The frames of a GIF, which are not unpacked. */
export function* gifFrames(bytes: Uint8Array): Generator<GifFrame> {
  const number = (at: number) => (bytes[at] ?? 0) + 256 * (bytes[at + 1] ?? 0);
  let at = 13 + tableLength(bytes[10]);
  for (;;) {
    const start = at;
    const kind = bytes[at];
    if (kind === 0x2c) at += 11 + tableLength(bytes[at + 9]);
    else if (kind === 0x21) at += 2;
    else return;
    for (let length = bytes[at]; length; length = bytes[at]) at += 1 + length;
    at++;
    if (kind === 0x2c) {
      yield {
        right: number(start + 1) + number(start + 5),
        bottom: number(start + 3) + number(start + 7),
        end: at,
      };
    }
  }
}
