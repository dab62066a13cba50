import { expect, test } from 'vitest';
import { type ConversionPart, headOf, PartReader } from './conversionParts';

test('parts are whole, wherever the network cuts them', () => {
  const sent: [ConversionPart['kind'], string][] = [
    ['cue', JSON.stringify({ start: 1, end: 2, text: 'Ναι' })],
    ['media', 'film'],
    ['media', ''],
    ['end', ''],
  ];
  const bytes = Buffer.concat(
    sent.flatMap(([kind, content]) => [headOf(kind, Buffer.byteLength(content)), Buffer.from(content)]),
  );
  const expected = [
    { kind: 'cue', cue: { start: 1, end: 2, text: 'Ναι' } },
    { kind: 'media', bytes: new Uint8Array(Buffer.from('film')) },
    { kind: 'media', bytes: new Uint8Array() },
    { kind: 'end' },
  ];
  for (let length = 1; length <= bytes.length; length++) {
    const reader = new PartReader();
    const parts: ConversionPart[] = [];
    for (let at = 0; at < bytes.length; at += length)
      parts.push(...reader.push(new Uint8Array(bytes.subarray(at, at + length))));
    expect(parts).toEqual(expected);
  }
});
