import { expect, test } from 'vitest';
import { iterateM3UResponseLines, type M3ULineOptions } from './iterateM3UResponseLines';

const LINE_LIMIT = 1_048_576;
const NO_LENGTH = { get: () => null };

function bodyOf(bytes: Uint8Array, pieceBytes: number) {
  let sent = 0;
  let cancelled = false;
  const body = new ReadableStream<Uint8Array>(
    {
      pull(controller) {
        if (sent >= bytes.length) return controller.close();
        controller.enqueue(bytes.subarray(sent, sent + pieceBytes));
        sent += pieceBytes;
      },
      cancel() {
        cancelled = true;
      },
    },
    { highWaterMark: 0 },
  );
  return { body, sentBytes: () => sent, wasCancelled: () => cancelled };
}

async function read(text: string | Uint8Array, pieceBytes = 5, maxBytes = 10_000_000) {
  const bytes = typeof text === 'string' ? new TextEncoder().encode(text) : text;
  const lines: string[] = [];
  const { body } = bodyOf(bytes, pieceBytes);
  try {
    for await (const line of iterateM3UResponseLines({ body, headers: NO_LENGTH }, { maxBytes })) {
      lines.push(line.length > 100 ? `${line.length} characters` : line);
    }
    return lines;
  } catch (error) {
    return [...lines, (error as { code: string }).code];
  }
}

test.each([
  ['both line ends, an empty line, no end after the last', 'a\r\n\nb\nc', ['a', '', 'b', 'c']],
  ['a carriage return alone ends no line', 'a\rb\n', ['a\rb']],
  ['a byte-order mark and characters cut in the middle', '\ufeffΑιγαίο\n🎬🎬\n', ['Αιγαίο', '🎬🎬']],
  ['broken UTF-8', new Uint8Array([97, 0xff, 98, 10]), ['a\ufffdb']],
  ['the longest line', `${'x'.repeat(LINE_LIMIT)}\ny`, [`${LINE_LIMIT} characters`, 'y']],
  ['a longer line', `a\n${'x'.repeat(LINE_LIMIT)}\r\n`, ['a', 'line-too-large']],
])('%s', async (_, text, expected) => {
  expect(await read(text, text.length > 100 ? 65_536 : 3)).toEqual(expected);
});

test('a line without an end fails as soon as it is too long', async () => {
  const { body, sentBytes, wasCancelled } = bodyOf(new Uint8Array(20_000_000).fill(97), 65_536);
  const lines = iterateM3UResponseLines({ body, headers: NO_LENGTH }, { maxBytes: 100_000_000 });
  await expect(lines.next()).rejects.toMatchObject({ code: 'line-too-large' });
  expect(sentBytes()).toBeLessThan(1_300_000);
  expect(wasCancelled()).toBe(true);
});

test('a document of exactly the limit passes, one more byte does not', async () => {
  expect(await read('ab\ncd\n', 3, 6)).toEqual(['ab', 'cd']);
  expect(await read('ab\ncd\ne', 3, 6)).toEqual(['ab', 'cd', 'response-too-large']);
});

test('the file is closed when the reader stops early', async () => {
  let closed = 0;
  const nativeFile = {
    size: null,
    open: async () => ({
      read: async () => new TextEncoder().encode('a\nb\n'),
      close: async () => {
        closed += 1;
      },
    }),
  };
  for await (const line of iterateM3UResponseLines({ headers: NO_LENGTH }, { maxBytes: 100, nativeFile })) {
    expect(line).toBe('a');
    break;
  }
  expect(closed).toBe(1);
});

test.each<[string, string | null, M3ULineOptions['nativeFile'], string]>([
  ['no body and no file', null, undefined, 'body-unavailable'],
  ['a declared length above the limit', '101', undefined, 'response-too-large'],
  [
    'a file above the limit',
    null,
    { size: 101, open: () => Promise.reject(new Error('opened')) },
    'response-too-large',
  ],
])('%s fails before anything is read', async (_, length, nativeFile, code) => {
  const lines = iterateM3UResponseLines({ headers: { get: () => length } }, { maxBytes: 100, nativeFile });
  await expect(lines.next()).rejects.toMatchObject({ code });
});
