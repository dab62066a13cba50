import type { Direction } from '../focus/facingRect';

export type KeyAction = 'delete' | 'shift' | 'nextPage' | 'return' | 'space';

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
  /** Where the way up and down runs, in columns: a wide key on it leads nobody aside. */
  x: number;
}

export type KeyboardKind = 'text' | 'address' | 'number';
export type KeyboardPage = 'latin' | 'greek' | 'signs';

const types = (texts: string): KeyboardKey[] => texts.split(' ').map((text) => ({ text, width: 1 }));
const does = (action: KeyAction, width: number): KeyboardKey => ({ action, width });
const writes = (text: string, width: number): KeyboardKey => ({ text, width });

const DIGITS = [...types('1 2 3 4 5 6 7 8 9 0'), does('delete', 1)];

const LETTERS: KeyboardLayout = [
  DIGITS,
  types('q w e r t y u i o p .'),
  types('a s d f g h j k l : /'),
  [does('shift', 1), ...types('z x c v b n m - _ @')],
];

const GREEK: KeyboardLayout = [
  DIGITS,
  types('ς ε ρ τ υ θ ι ο π ά έ'),
  types('α σ δ φ γ η ξ κ λ ή ί'),
  [does('shift', 1), ...types('ζ χ ψ ω β ν μ ό ύ ώ')],
];

const SIGNS: KeyboardLayout = [
  DIGITS,
  types(`, ; ' " ! ? & % ( ) =`),
  types('* + # ~ ^ | \\ < > [ ]'),
  types('{ } § $ € £ ` ä ö ü ß'),
];

const PAGES: Record<KeyboardPage, KeyboardLayout> = { latin: LETTERS, greek: GREEK, signs: SIGNS };

const LAST_ROWS = {
  text: [does('nextPage', 2), does('space', 7), does('return', 2)],
  address: [
    does('nextPage', 1),
    writes('http://', 2),
    writes('https://', 2),
    ...types('? = &'),
    writes('.com', 1),
    does('return', 2),
  ],
};

const NUMBERS: KeyboardLayout = [
  types('1 2 3'),
  types('4 5 6'),
  types('7 8 9'),
  [does('delete', 1), writes('0', 1), does('return', 1)],
];

export function keyboardLayout(kind: KeyboardKind, page: KeyboardPage = 'latin'): KeyboardLayout {
  if (kind === 'number') return NUMBERS;
  return [...PAGES[page], LAST_ROWS[kind]];
}

/** Where the key leads that turns the pages. Addresses have no Greek letters. */
export function nextPage(page: KeyboardPage, kind: KeyboardKind, language: string): KeyboardPage {
  if (page === 'signs') return 'latin';
  return page === 'latin' && kind === 'text' && language === 'el' ? 'greek' : 'signs';
}

/** An address begins with its scheme, all else with a letter or a digit. */
export function firstKey(kind: KeyboardKind, isEmpty: boolean): KeyPlace {
  if (kind === 'number') return { row: 1, column: 1, x: 1.5 };
  return kind === 'address' && isEmpty ? { row: 4, column: 1, x: 2 } : { row: 1, column: 0, x: 0.5 };
}

function centreOf(row: readonly KeyboardKey[], column: number): number {
  const before = row.slice(0, column).reduce((sum, key) => sum + key.width, 0);
  return before + (row[column]?.width ?? 0) / 2;
}

/** The neighbour in a direction. Over an edge lies the other side, but a key that is held stops there. */
export function moveOnKeyboard(
  layout: KeyboardLayout,
  from: KeyPlace,
  direction: Direction,
  isHeld = false,
): KeyPlace {
  const step = direction === 'right' || direction === 'down' ? 1 : -1;
  const next = (index: number, count: number) =>
    isHeld ? Math.min(Math.max(index + step, 0), count - 1) : (index + step + count) % count;
  if (direction === 'left' || direction === 'right') {
    const keys = layout[from.row] ?? [];
    const column = next(from.column, keys.length);
    return { row: from.row, column, x: centreOf(keys, column) };
  }
  const row = next(from.row, layout.length);
  const keys = layout[row] ?? [];
  const distance = (column: number) => Math.abs(centreOf(keys, column) - from.x);
  const column = keys.reduce((best, _, other) => (distance(other) < distance(best) ? other : best), 0);
  return { row, column, x: from.x };
}
