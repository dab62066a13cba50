import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { LIVE_FROM } from '../../../src/native/media/liveFrom';
import { ONE_VIEWER } from '../../../tests/provider/AccountConnections';
import { startTestRelay } from '../../../tests/stage/startTestRelay';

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
  timeout: 180_000,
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
