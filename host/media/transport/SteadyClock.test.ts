import { expect, test } from 'vitest';
import { AAC, recording, television } from '../../../tests/media/recording';
import { PACKET_BYTES, readUnit, STREAM_CLOCK } from '../../../tests/media/transportPacket';
import { CLOCK_RANGE } from './readTime';
import { SteadyClock } from './SteadyClock';

/** By how many seconds the clock moves each picture, sound and subtitle. */
function shiftsOf(sent: Buffer, steady: Buffer): number[] {
  const shifts: number[] = [];
  for (let at = 0; at < sent.length; at += PACKET_BYTES) {
    const [before, after] = [readUnit(sent, at), readUnit(steady, at)];
    if (before && after) shifts.push((after.decodedAt - before.decodedAt) / STREAM_CLOCK);
  }
  return shifts;
}

test.each([
  ['a gap in picture and sound', 0.4, 0.4],
  ['a clock that jumps forward', 5000, 0],
  ['a clock that jumps back', -9, 0],
  ['a clock that jumps back a little', -0.3, 0],
])('%s', async (_, jump, gap) => {
  // The clock begins anew on the way, as it does once a day.
  const start = CLOCK_RANGE / STREAM_CLOCK - 15;
  const loop = await television({ title: 'Transport stream', caption: 'H.264 and AAC' })();
  const clock = new SteadyClock();
  const half = loop.dueAt(10);
  const end = loop.dueAt(20);
  const sent = Buffer.concat([loop.tables, loop.read(0, half), loop.read(half, end, gap)]);
  const jumped = Buffer.concat([loop.tables, loop.read(0, half, start), loop.read(half, end, start + jump)]);
  const shifts = shiftsOf(sent, clock.adjust(jumped));
  expect(shifts.length).toBeGreaterThan(500);
  expect(Math.max(...shifts) - Math.min(...shifts)).toBeLessThan(0.1);
});

test('subtitles stay with their pictures', async () => {
  const loop = await recording({
    picture: { title: 'Two languages', caption: 'With DVB subtitles', codec: 'h264', isLive: true },
    sounds: [AAC, AAC],
    languages: ['ger', 'eng'],
  })();
  const [half, end] = [loop.dueAt(20), loop.dueAt(40)];
  const sent = Buffer.concat([loop.tables, loop.read(0, end)]);
  const jumped = Buffer.concat([loop.tables, loop.read(0, half, 5000), loop.read(half, end)]);
  const shifts = shiftsOf(sent, new SteadyClock().adjust(jumped));
  // They may come a little before their time.
  expect(Math.max(...shifts) - Math.min(...shifts)).toBeLessThan(1);
});
