import type { Direction } from '../focus/facingRect';

export type KeyAction = 'delete' | 'shift' | 'signs' | 'return' | 'space';

/** A key types its text, or does what its action says. Widths are in columns. */
export interface KeyboardKey {
  text?: string;
  action?: KeyAction;
  width: number;
}

export type KeyboardLayout = readonly (readonly KeyboardKey[])[];

export interface KeyPlace {
  row: number;
  column: number;
}

const types = (texts: string): KeyboardKey[] => texts.split(' ').map((text) => ({ text, width: 1 }));
const does = (action: KeyAction, width: number): KeyboardKey => ({ action, width });
const writes = (text: string, width: number): KeyboardKey => ({ text, width });

const DIGITS = types('1 2 3 4 5 6 7 8 9 0');
const LAST_ROW = [
  does('signs', 2),
  writes('http://', 2),
  writes('www.', 1),
  does('space', 2),
  writes('.com', 1),
  does('return', 2),
];

export const LETTERS: KeyboardLayout = [
  DIGITS,
  types('q w e r t y u i o p'),
  [...types('a s d f g h j k l'), writes('-', 1)],
  [does('shift', 1), ...types('z x c v b n m'), does('delete', 2)],
  [...types('. / : @ _ ? = & %'), writes('#', 1)],
  LAST_ROW,
];

export const SIGNS: KeyboardLayout = [
  DIGITS,
  types('! " § $ % & / ( ) ='),
  types("? * + ~ ' # < > | ^"),
  [...types('[ ] { } \\ € £ `'), does('delete', 2)],
  types('. , : ; - _ @ ä ö ü'),
  LAST_ROW,
];

export const NUMBERS: KeyboardLayout = [
  types('1 2 3'),
  types('4 5 6'),
  types('7 8 9'),
  [does('delete', 1), writes('0', 1), does('return', 1)],
];

function centreOf(row: readonly KeyboardKey[], column: number): number {
  const before = row.slice(0, column).reduce((sum, key) => sum + key.width, 0);
  return before + (row[column]?.width ?? 0) / 2;
}

/** The neighbour in a direction; up and down lead to the key whose centre is nearest. */
export function moveOnKeyboard(layout: KeyboardLayout, from: KeyPlace, direction: Direction): KeyPlace {
  const row = layout[from.row];
  if (!row) return { row: 0, column: 0 };
  if (direction === 'left' || direction === 'right') {
    const column = from.column + (direction === 'right' ? 1 : -1);
    return row[column] ? { row: from.row, column } : from;
  }
  const nextRow = from.row + (direction === 'down' ? 1 : -1);
  const next = layout[nextRow];
  if (!next) return from;
  const centre = centreOf(row, from.column);
  const distance = (column: number) => Math.abs(centreOf(next, column) - centre);
  const column = next.reduce((best, _, other) => (distance(other) < distance(best) ? other : best), 0);
  return { row: nextRow, column };
}
