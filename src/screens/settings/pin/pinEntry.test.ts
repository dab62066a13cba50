/*
 * Checks which digits survive typing over a refused PIN: 11211 over 1111 leaves only the inserted
 * 2, while a shortened text is kept as it is.
 */
import { expect, test } from 'vitest';
import { EMPTY_ENTRY, refusePin, typePin } from './pinEntry';

test.each([
  ['a digit behind it', '11112', '2'],
  ['a digit in its middle', '11211', '2'],
  ['the same digit', '11111', '1'],
  ['one digit less', '111', '111'],
  ['another text', '7', '7'],
  ['nothing new', '1111', '1111'],
])('in the field of a phone, a refused PIN takes %s', (_, text, code) => {
  const refused = refusePin({ ...EMPTY_ENTRY, first: '1111' }, true);
  expect(typePin(refused, 'first', text).first).toBe(code);
  expect(typePin(typePin(refused, 'first', text), 'second', '1').second).toBe('1');
});
