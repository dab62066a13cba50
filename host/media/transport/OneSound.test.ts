import { expect, test } from 'vitest';
import { television } from '../../../tests/media/recording';
import { PACKET_BYTES } from './findPackets';
import { OneSound } from './OneSound';

test('a table that was damaged on its way is left out, and the channel goes on', async () => {
  const { tables } = await television({ title: 'Damaged' })();
  const damaged = Buffer.from(tables);
  // It says that it ends where it has just begun.
  damaged.writeUInt16BE(0xb000, PACKET_BYTES + 6);
  const passed = new OneSound(0).pass(Buffer.concat([tables, damaged, tables]));
  const pids = Array.from({ length: passed.length / PACKET_BYTES }, (_, packet) =>
    passed.readUInt16BE(packet * PACKET_BYTES + 1).toString(16),
  );
  expect(pids).toEqual(['4000', '5000', '4000', '4000', '5000']);
});
