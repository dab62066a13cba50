/*
 * Checks the repackaging of transport streams with a generated recording: that a film cut from its
 * middle starts at a key picture with the right time, and that output keeps up with input. Both
 * tests feed the recording through an async generator and look at what reaches a writable target.
 */
import { Writable } from 'node:stream';
import { BufferSource, EncodedPacketSink, Input, MP4 } from 'mediabunny';
import { expect, test } from 'vitest';
import { television } from '../../../tests/media/recording';
import { FIRST_SECOND } from '../../../tests/media/TransportLoop';
import { openTransport } from './openFile';
import { repackageFile } from './repackageFile';

/** Key pictures come every two seconds. */
const channel = television({ title: 'Recorded' });

const writeTo = (take: (piece: Buffer) => void) =>
  new Writable({
    write(piece, _, done) {
      take(piece);
      done();
    },
  });

// Reading starts between key pictures, and the place wanted lies half a second later. From 1.9 on,
// 2.4 is wanted and the key picture at 2 comes before it; from 0.1 on, 0.6 is wanted and the first
// one comes only at 2.
test.each([0.1, 0.7, 1.3, 1.9, 2.5, 3.1])(
  'a recording read from second %d on begins with a whole picture',
  {
    timeout: 600_000,
  },
  async (second) => {
    const loop = await channel();
    async function* send() {
      yield loop.tables;
      yield loop.read(loop.dueAt(second), loop.dueAt(second + 8));
    }
    const pieces: Buffer[] = [];
    const target = writeTo((piece) => pieces.push(piece));
    await repackageFile(await openTransport(send()), target, { from: second + 0.5, origin: FIRST_SECOND });
    const film = new Input({ formats: [MP4], source: new BufferSource(Buffer.concat(pieces)) });
    const picture = await film.getPrimaryVideoTrack();
    // Looks into the packet itself, as the mark in the container could be wrong.
    const first = await new EncodedPacketSink(picture!).getFirstPacket({ verifyKeyPackets: true });
    expect(first?.type).toBe('key');
    expect(Math.abs(first!.timestamp - Math.ceil(second / 2) * 2)).toBeLessThan(0.1);
  },
);

test('a recording that arrives as fast as it plays is passed on as it arrives', {
  timeout: 600_000,
}, async () => {
  const loop = await channel();
  let arrived = 0;
  async function* send() {
    for (; arrived < 60; arrived++) yield loop.read(loop.dueAt(arrived), loop.dueAt(arrived + 1));
  }
  const passedOnAt = [0];
  // Notes how many seconds of input had been handed over and done with at each write.
  const target = writeTo(() => passedOnAt.push(arrived));
  await repackageFile(await openTransport(send()), target, { from: 0, origin: FIRST_SECOND });
  const pauses = passedOnAt.slice(1).map((second, index) => second - passedOnAt[index]!);
  expect(Math.max(...pauses)).toBeLessThanOrEqual(3);
});
