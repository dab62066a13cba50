/** Takes a millisecond to write and to send. */
const PIECE_LENGTH = 65_536;
const ITEMS_AT_ONCE = 500;

/** Gives a record as it is to be written, and everything else as it is. */
export type Arrange = (value: unknown) => unknown;

/** The JSON of plain data, as `JSON.stringify` writes it, in pieces that are made when they are asked for. */
export function* jsonPieces(value: unknown, arrange?: Arrange): Generator<string> {
  let piece = '';
  for (const part of partsOf(value, arrange)) {
    piece += part;
    if (piece.length < PIECE_LENGTH) continue;
    yield piece;
    piece = '';
  }
  if (piece) yield piece;
}

function* partsOf(value: unknown, arrange?: Arrange): Generator<string> {
  const write = (part: unknown) =>
    JSON.stringify(part, arrange && ((_name, member: unknown) => arrange(member)));
  if (Array.isArray(value) && value.length > ITEMS_AT_ONCE) {
    for (let start = 0; start < value.length; start += ITEMS_AT_ONCE) {
      yield start === 0 ? '[' : ',';
      yield write(value.slice(start, start + ITEMS_AT_ONCE)).slice(1, -1);
    }
    yield ']';
  } else if (typeof value === 'object' && value !== null && !Array.isArray(value)) {
    let separator = '{';
    for (const [name, member] of Object.entries((arrange?.(value) ?? value) as object)) {
      if (member === undefined) continue;
      yield `${separator}${JSON.stringify(name)}:`;
      yield* partsOf(member, arrange);
      separator = ',';
    }
    yield separator === '{' ? '{}' : '}';
  } else if (typeof value === 'string' && value.length > PIECE_LENGTH) {
    yield '"';
    for (let start = 0, end = 0; end < value.length; start = end) {
      end = start + PIECE_LENGTH;
      // The halves of a letter are only written as it while they are together.
      if ((value.charCodeAt(end - 1) & 0xfc00) === 0xd800) end += 1;
      yield write(value.slice(start, end)).slice(1, -1);
    }
    yield '"';
  } else {
    yield write(value);
  }
}
