/*
 * Reads a recording through openTransport, gives it up after 1 to 99 packets and checks each time
 * that the source was let go. `open` counts the generators that have begun and not yet ended.
 */
import { setImmediate as turn } from 'node:timers/promises';
import { EncodedPacketSink } from 'mediabunny';
import { expect, test } from 'vitest';
import { television } from '../../../tests/media/recording';
import { openTransport } from './openFile';

const PIECE_BYTES = 64 * 1024;

// What goes wrong in a later turn has no caller, and would end the host. Here it fails the run.
test('a recording can be given up at any moment', { timeout: 600_000 }, async () => {
  const loop = await television({ title: 'Given up' })();
  const bytes = loop.segment(0, 20);
  let open = 0;
  async function* send() {
    open++;
    try {
      for (let at = 0; at < bytes.length; at += PIECE_BYTES) yield bytes.subarray(at, at + PIECE_BYTES);
    } finally {
      // This runs when the bytes are used up, but also when the reader ends the generator early,
      // which is the case that counts here.
      open--;
    }
  }
  for (let seen = 1; seen < 100; seen++) {
    const input = await openTransport(send());
    const [picture] = await input.getVideoTracks();
    const packets = new EncodedPacketSink(picture!).packets();
    for (let packet = 0; packet < seen; packet++) await packets.next();
    input.dispose();
    // Closing the source may take until a later turn of the event loop, so the count is looked at
    // only after one.
    await turn();
    expect(open).toBe(0);
  }
});
