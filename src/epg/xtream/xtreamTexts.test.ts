/*
 * Two tables pin which texts are decoded or left alone, and how times become milliseconds.
 */
import { expect, test } from 'vitest';
import { decodeBase64IfNeeded } from './decodeBase64IfNeeded';
import { toTimestampMs } from './toTimestampMs';

const encode = (text: string) => Buffer.from(text).toString('base64');

test.each([
  [encode('Café um acht\n'), 'Café um acht\n'],
  [encode('a'), 'a'],
  [encode('\u0007bell'), encode('\u0007bell')],
  [encode('Nachrichten').slice(1), encode('Nachrichten').slice(1)],
  ['News', 'News'],
  ['Film', 'Film'],
  ['CafÃ©', 'Café'],
  ['A===', 'A==='],
  ['', ''],
])('the text %j is shown as %j', (text, shown) => {
  expect(decodeBase64IfNeeded(text)).toBe(shown);
});

// A bare date means midnight UTC, but a date with a time and no zone is local, so that row
// computes its expectation. The object cannot be converted to a number without throwing.
test.each([
  ['1767268800', 1_767_268_800_000],
  [1_767_268_800_000, 1_767_268_800_000],
  ['2026-01-01T12:00:00Z', 1_767_268_800_000],
  ['2026-01-01', 1_767_225_600_000],
  ['2026-01-01T12:00:00', new Date(2026, 0, 1, 12).getTime()],
  ['0', 0],
  ['-1', 0],
  ['soon', 0],
  [null, 0],
  [{ toString: 1 }, 0],
])('the time %j is read as %d', (value, time) => {
  expect(toTimestampMs(value)).toBe(time);
});
