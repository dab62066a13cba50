import { expect, test } from 'vitest';
import { createHttpReply } from '../native/createHttpReply';
import { readTextWithin } from './readTextWithin';

/** Sends the pieces, and then nothing for ever. */
function replyOf(...pieces: string[]) {
  const body = new ReadableStream<Uint8Array>({
    pull(controller) {
      const piece = pieces.shift();
      if (piece === undefined) return new Promise<void>(() => {});
      controller.enqueue(new TextEncoder().encode(piece));
    },
  });
  return createHttpReply({ status: 200, url: 'http://tv/', headers: [] }, body);
}

test('a reply that goes on beyond its limit of size or time is given up', async () => {
  expect(await readTextWithin(replyOf('12', '345'), 4)).toBeNull();
  await expect(readTextWithin(replyOf('12'), 4, 5)).rejects.toThrow(
    'The server takes too long for its reply',
  );
});
