import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { LIVE_FROM } from '../../../src/native/media/liveFrom';
import { AAC, recording, television } from '../../../tests/media/recording';
import { readUnit, STREAM_CLOCK } from '../../../tests/media/transportPacket';
import { ONE_VIEWER } from '../../../tests/provider/AccountConnections';
import { startTestRelay } from '../../../tests/stage/startTestRelay';
import { PACKET_BYTES } from './findPackets';
import { LiveReel, type ReelReading } from './LiveReel';

interface Probe {
  streams: { codec_name: string; tags?: { language?: string } }[];
  packets: { codec_type: string; pts_time: string; flags: string }[];
}

/** What a player gets in the first seconds of an answer. */
async function watch(reply: Response) {
  const pieces: Uint8Array[] = [];
  let bytes = 0;
  for await (const piece of reply.body!) {
    pieces.push(piece);
    bytes += piece.length;
    if (bytes > 300_000) break;
  }
  const command = ['-v', 'quiet', '-show_streams', '-show_packets', '-of', 'json', '-f', 'mpegts', '-'];
  const { streams, packets }: Probe = JSON.parse(
    execFileSync('ffprobe', command, { input: Buffer.concat(pieces), maxBuffer: 100_000_000 }).toString(),
  );
  const [picture] = packets.filter(({ codec_type }) => codec_type === 'video');
  return {
    from: Number(reply.headers.get(LIVE_FROM)),
    streams: streams.map(({ codec_name, tags }) => [codec_name, tags?.language].filter(Boolean).join(' ')),
    time: Number(picture?.pts_time),
    beginsWithKey: picture?.flags.startsWith('K'),
  };
}

test('a live stream goes on with another of its sounds, over the same connection', {
  timeout: 600_000,
}, async () => {
  const { provider, open, get, relay } = await startTestRelay();
  await provider.streams.prepare('Two languages');
  Object.assign(provider.streams.account, ONE_VIEWER);
  const { id, address, audioTracks, subtitleTracks } = await open(provider.addressOf('Two languages'));
  expect([audioTracks, subtitleTracks]).toMatchObject([
    [{ language: 'ger' }, { language: 'eng' }],
    [{ language: 'ger' }, { language: 'eng' }],
  ]);
  const subtitles = ['dvb_subtitle ger', 'dvb_subtitle eng'];
  const german = await watch(await get(`${address}?audio=0`));
  expect(german).toMatchObject({ from: 0, streams: ['h264', 'aac ger', ...subtitles], beginsWithKey: true });
  const english = await watch(await get(`${address}?audio=1&from=3.3`));
  expect(english).toMatchObject({ streams: ['h264', 'aac eng', ...subtitles], beginsWithKey: true });
  // Key frames come every two seconds.
  expect(english.from).toBeGreaterThan(1.2);
  expect(english.from).toBeLessThanOrEqual(3.3);
  expect(Math.abs(english.time - german.time - english.from)).toBeLessThan(0.15);

  const converted = await relay.source(id)!.stream(3.3);
  expect(converted.from).toBe(english.from);
  converted.destroy();
  expect(provider.requests).toHaveLength(1);
});

const channel = television({ title: 'Reel' });

/** A reel of which somebody has seen so many seconds. */
async function watchReel(watched: number, jumpsAt: number): Promise<LiveReel> {
  const loop = await channel();
  async function* send() {
    for (let second = 0; ; second++)
      yield loop.read(loop.dueAt(second), loop.dueAt(second + 1), second < jumpsAt ? 0 : 1000 - jumpsAt);
  }
  const reel = new LiveReel(send());
  let seconds = 0;
  for await (const _piece of (await reel.read(0)).packets) if (++seconds > watched) break;
  return reel;
}

/** Of the first picture that comes, by the clock of the stream. */
async function firstSecond({ packets }: ReelReading): Promise<number> {
  for await (const piece of packets)
    for (let at = 0; at < piece.length; at += PACKET_BYTES) {
      const unit = readUnit(piece, at);
      if (unit?.isVideo && unit.isKeyFrame) return unit.presentedAt / STREAM_CLOCK;
    }
  throw new Error('There is no picture');
}

test.each([
  // Its position 0 is at second 12 of the clock.
  ['where the last player was', { watched: 20, jumpsAt: Infinity, wanted: 7.5 }, { from: 6, clock: 18 }],
  // The last one stood still there.
  ['behind a jump of the clock', { watched: 20, jumpsAt: 15, wanted: 18 }, { from: 18, clock: 1011 }],
  [
    'behind one whose first picture is still to come',
    { watched: 400, jumpsAt: 400, wanted: 397 },
    { from: 397, clock: 1012 },
  ],
])('the next player begins %s', { timeout: 600_000 }, async (_, { watched, jumpsAt, wanted }, expected) => {
  const reel = await watchReel(watched, jumpsAt);
  const next = await reel.read(wanted);
  expect({ from: Math.round(next.from), clock: await firstSecond(next) }).toEqual(expected);
});

test('who comes for what has gone begins with the oldest that is held', { timeout: 600_000 }, async () => {
  const reel = await watchReel(3000, Infinity);
  const next = await reel.read(7.5);
  expect(next.from).toBeGreaterThan(1000);
  expect((await firstSecond(next)) - next.from).toBeCloseTo(12, 1);
});

test.each(['h264', 'mpeg2'] as const)(
  'a channel in %s begins soon that marks no key frames',
  {
    timeout: 600_000,
  },
  async (codec) => {
    const picture = { title: 'Unmarked', caption: codec, codec, isLive: true };
    const loop = await recording({ picture, sounds: [AAC] })();
    let sent = 0;
    async function* send() {
      for (; ; sent++) {
        const packets = loop.read(loop.dueAt(sent), loop.dueAt(sent + 1));
        for (let at = 0; at < packets.length; at += PACKET_BYTES)
          if (packets[at + 3]! & 0x20 && packets[at + 4]! > 0) packets[at + 5]! &= ~0x40;
        yield packets;
      }
    }
    const { packets } = await new LiveReel(send()).read(0);
    for (let piece = 0; piece < 2; piece++) await packets.next();
    expect(sent).toBeLessThan(3);
  },
);

test('a channel that marks all its pictures begins with one that needs no others', {
  timeout: 600_000,
}, async () => {
  const loop = await channel();
  async function* send() {
    for (let second = 1.3; ; second += 0.1) {
      const packets = loop.read(loop.dueAt(second), loop.dueAt(second + 0.1));
      for (let at = 0; at < packets.length; at += PACKET_BYTES)
        if (packets[at + 3]! & 0x20 && packets[at + 4]! > 0) packets[at + 5]! |= 0x40;
      yield Buffer.concat([loop.tables, packets]);
    }
  }
  expect(await firstSecond(await new LiveReel(send()).read(0))).toBe(12);
});

test('a table without an end takes no room', { timeout: 600_000 }, async () => {
  const { tables } = await channel();
  const goesOn = Buffer.from(tables.subarray(0, PACKET_BYTES));
  goesOn.writeUInt16BE(0, 1);
  async function* send() {
    yield tables.subarray(0, PACKET_BYTES);
    for (let piece = 0; piece < 20; piece++) yield Buffer.concat(Array(1000).fill(goesOn));
    yield tables.subarray(PACKET_BYTES);
  }
  const { packets } = await new LiveReel(send()).read(0);
  expect((await packets.next()).value).toHaveLength(24 * PACKET_BYTES);
});
