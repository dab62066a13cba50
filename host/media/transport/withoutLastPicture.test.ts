import { expect, test } from 'vitest';
import { television } from '../../../tests/media/recording';
import { PACKET_BYTES } from './findPackets';
import { withoutLastPicture } from './withoutLastPicture';

test('a recording that was cut within a picture ends with the one before, and with all of its sound', async () => {
  const loop = await television({ title: 'Cut' })();
  const end = loop.entryAt(4);
  const whole = Buffer.concat([loop.tables, loop.read(0, end)]);
  const cut = Buffer.concat([whole, loop.read(end, end + 3)]);
  for (const packets of [1, 7, 10_000]) {
    async function* pieces() {
      for (let at = 0; at < cut.length; at += packets * PACKET_BYTES)
        yield cut.subarray(at, at + packets * PACKET_BYTES);
    }
    const passed: Buffer[] = [];
    for await (const some of withoutLastPicture(pieces())) passed.push(some);
    expect(Buffer.concat(passed).equals(whole)).toBe(true);
  }
});
