import { expect, test } from 'vitest';
import type { Direction } from '../focus/facingRect';
import {
  firstKey,
  type KeyAction,
  type KeyboardKind,
  type KeyPlace,
  keyboardLayout,
  moveOnKeyboard,
} from './keyboardLayout';

const DIRECTIONS: Direction[] = ['up', 'down', 'left', 'right'];

/** How often a person presses who takes the shortest way from key to key, and to the return key in the end. */
function countPresses(kind: KeyboardKind, text: string): number {
  const layout = keyboardLayout(kind);
  const keyAt = ({ row, column }: KeyPlace) => layout[row]?.[column];
  const isKey = (place: KeyPlace, wanted: string) =>
    (keyAt(place)?.text ?? keyAt(place)?.action) === (wanted === ' ' ? 'space' : wanted);
  let place = firstKey(kind, true);
  let presses = 0;
  for (const wanted of [...(text.match(/^https?:\/\/|\.com|./g) ?? []), 'return' satisfies KeyAction]) {
    let reached = [place];
    while (!reached.some((each) => isKey(each, wanted))) {
      reached = reached.flatMap((each) => DIRECTIONS.map((way) => moveOnKeyboard(layout, each, way)));
      const seen = new Map(reached.map((each) => [`${each.row} ${each.column} ${each.x}`, each]));
      reached = [...seen.values()];
      presses++;
      if (presses > 1000) throw new Error(`No way to ${wanted}`);
    }
    place = reached.find((each) => isKey(each, wanted)) as KeyPlace;
    presses++;
  }
  return presses;
}

test('an account is written with a third fewer presses than without ways over the edges', () => {
  const account: [KeyboardKind, string][] = [
    ['text', 'tv'],
    ['address', 'http://127.0.0.1:41234'],
    ['text', 'anna'],
    ['text', 'blue kettle'],
  ];
  const presses = account.map(([kind, text]) => countPresses(kind, text));
  // The keyboard that stopped at its edges took 233.
  expect(presses.reduce((sum, each) => sum + each)).toBeLessThanOrEqual(156);
});

test('a key that is held stops at the edge, and a wide key leads nobody aside', () => {
  const layout = keyboardLayout('text');
  const press = (from: KeyPlace, ...ways: Direction[]) => {
    const { row, column } = ways.reduce((place, way) => moveOnKeyboard(layout, place, way), from);
    return layout[row]?.[column]?.text ?? layout[row]?.[column]?.action;
  };
  const q = firstKey('text', true);
  expect(press(q, 'left')).toBe('.');
  expect(press(q, 'up', 'up')).toBe('nextPage');
  expect(press(q, 'right', 'right', 'right', 'down', 'down', 'down', 'up')).toBe('c');
  expect(moveOnKeyboard(layout, q, 'left', true)).toEqual(q);
});

test('only addresses are offered their beginnings and ends', () => {
  const long = (kind: KeyboardKind) =>
    keyboardLayout(kind)
      .flat()
      .flatMap(({ text }) => (text && text.length > 1 ? [text] : []));
  expect([long('text'), long('address'), long('number')]).toEqual([[], ['http://', 'https://', '.com'], []]);
});
