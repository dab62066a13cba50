import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { ProviderAnswer } from '../ProviderAnswer';
import { SequentialReader } from './SequentialReader';

test('a server that answers with nothing is not asked again and again', async () => {
  const asked: string[] = [];
  const reader = new SequentialReader(async (range) => {
    asked.push(range);
    if (asked.length > 3) throw new Error('It never ends');
    const facts = { status: 206, url: new URL('http://tv.test'), offset: 5, length: null, size: 10 };
    return new ProviderAnswer(Readable.from([]), { ...facts, takesRanges: true }, new AbortController());
  });
  await expect(reader.read(5, 10)).rejects.toMatchObject({ code: 'noMedia' });
  expect(asked).toEqual(['bytes=5-']);
});
