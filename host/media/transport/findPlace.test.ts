import { Readable } from 'node:stream';
import { expect, test } from 'vitest';
import { ProviderAnswer } from '../ProviderAnswer';
import { PACKET_BYTES } from './findPackets';
import { findPlace } from './findPlace';
import { RecordingScale } from './RecordingScale';

const CLOCK = 90_000;
const DURATION = 3600;
/** Bytes a second: half of the programme moves a lot. Its clock starts again on the way. */
const rate = (second: number) => (second % 600 < 300 ? 700_000 : 400_000);
const FIRST_TIME = 2 ** 33 - 1000 * CLOCK;

const seconds = Array.from({ length: DURATION + 1 }, (_, second) => second);
const starts = seconds.map((second) => seconds.slice(0, second).reduce((sum, each) => sum + rate(each), 0));
const secondAt = (byte: number) => {
  const second = starts.findLastIndex((start) => start <= byte);
  return second + (byte - starts[second]!) / rate(second);
};

function packetAt(byte: number): Buffer {
  const packet = Buffer.alloc(PACKET_BYTES, 0xff);
  const time = Math.round(FIRST_TIME + secondAt(byte) * CLOCK) % 2 ** 33;
  packet.set([0x47, 0x41, 0, 0x10, 0, 0, 1, 0xe0, 0, 0, 0x80, 0x80, 5]);
  packet[13] = 0x21 | ((Math.floor(time / 2 ** 30) & 7) << 1);
  packet.writeUInt16BE(((Math.floor(time / 2 ** 15) & 0x7fff) << 1) | 1, 14);
  packet.writeUInt16BE((((time % 2 ** 15) << 1) | 1) & 0xffff, 16);
  return packet;
}

test.each([5, 13, 299, 1234, 1800, 2711, 3590])('second %d is found with few looks', async (place) => {
  const looks: number[] = [];
  const size = Math.floor(starts.at(-1)! / PACKET_BYTES) * PACKET_BYTES;
  const scale = new RecordingScale(
    size,
    DURATION,
    Buffer.concat([packetAt(0), packetAt(PACKET_BYTES), packetAt(2 * PACKET_BYTES)]),
  );
  const opened = await findPlace(place, scale, async (range) => {
    const offset = Number(/\d+/.exec(range));
    looks.push(offset);
    const bytes = Array.from({ length: 20 }, (_, packet) => packetAt(offset + packet * PACKET_BYTES));
    const facts = {
      status: 206,
      url: new URL('http://tv.example'),
      offset,
      length: null,
      size,
      takesRanges: true,
    };
    return new ProviderAnswer(Readable.from([Buffer.concat(bytes)]), facts, new AbortController());
  });
  expect(opened.startsAt).toBeCloseTo(secondAt(looks.at(-1)!), 2);
  expect(opened.startsAt).toBeLessThanOrEqual(place);
  expect(opened.startsAt).toBeGreaterThan(place - 13);
  expect(looks.length).toBeLessThanOrEqual(4);
});
