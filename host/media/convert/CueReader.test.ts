import { expect, test } from 'vitest';
import { CueReader } from './CueReader';

const FIRST = '\n00:59.500 --> 01:02.000\n- Ναι;\n- <i>Όχι.</i>\n';
const LATER = '\n01:00:00.000 --> 01:00:01.250 line:0\nLater\n';
const first = { start: 59.5, end: 62, text: '- Ναι;\n- <i>Όχι.</i>' };
const later = { start: 3600, end: 3601.25, text: 'Later' };

test('a text is there as soon as it was written, and whole wherever it is cut', () => {
  const reader = new CueReader();
  expect(['WEBVTT\n', FIRST, LATER].map((text) => reader.push(Buffer.from(text)))).toEqual([
    [],
    [first],
    [later],
  ]);
  const bytes = Buffer.from(FIRST + LATER);
  for (let cut = 1; cut < bytes.length; cut++) {
    if (bytes[cut - 1] === 10) continue;
    const pieces = [bytes.subarray(0, cut), bytes.subarray(cut)];
    expect(pieces.flatMap((piece) => reader.push(piece))).toEqual([first, later]);
  }
});
