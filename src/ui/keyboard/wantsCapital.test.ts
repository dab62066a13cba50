import { expect, test } from 'vitest';
import { wantsCapital } from './wantsCapital';

test.each([
  ['text', 'sentences', '', true],
  ['text', 'sentences', 'Living', false],
  ['text', 'sentences', 'Living room', false],
  ['text', 'sentences', 'Off. ', true],
  ['text', 'words', 'Living ', true],
  ['text', 'characters', '00:1a', true],
  ['text', 'none', '', false],
  ['text', '', '', false],
  ['password', 'sentences', '', false],
  ['url', 'sentences', '', false],
])(
  'a %s field that asks for capitals in %s, after "%s": %s',
  (type, autocapitalize, textBefore, expected) => {
    expect(wantsCapital({ type, autocapitalize, textBefore })).toBe(expected);
  },
);
