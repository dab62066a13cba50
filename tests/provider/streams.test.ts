import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { generateCatchupUrl } from '../../src/library/catchup/generateCatchupUrl';
import { createStalkerClient } from '../../src/providers/stalker/createStalkerClient';
import type { StreamName } from '../media/streamsToTry';
import { PACKET_BYTES, readUnit, STREAM_CLOCK } from '../media/transportPacket';
import { AccountConnections, ONE_VIEWER } from './AccountConnections';
import { commandOf, numberOfFile, writeCommand } from './stalker/PortalLists';
import { type ProviderServer, startProviderServer } from './startProviderServer';

/** The codecs and the length. */
const KINDS: [StreamName, string][] = [
  ['Transport stream', 'h264 aac'],
  ['Two languages', 'h264 aac aac dvb_subtitle dvb_subtitle'],
  ['HEVC and AC-3', 'hevc ac3'],
  ['MPEG-2 interlaced', 'mpeg2video mp2'],
  ['Radio as transport stream', 'aac'],
  ['Radio as MP3', 'mp3'],
  ['HLS with a key', 'h264 aac'],
  ['HLS film', 'aac aac h264 h264 h264 120 s'],
  ['DASH film', 'h264 h264 aac 120 s'],
  ['MP4 of 8 seconds', 'h264 aac 8 s'],
  ['H.264 with DTS and TrueHD', 'h264 dts truehd 30 s'],
  ['Matroska in two languages', 'h264 aac ac3 subrip ass hdmv_pgs_subtitle 120 s'],
  ['MP4 in two languages', 'h264 aac aac mov_text mov_text bin_data 120 s'],
  ['Matroska with everything', 'hevc ac3 eac3 aac subrip ass dvb_subtitle hdmv_pgs_subtitle 120 s'],
];

let server: ProviderServer;
beforeAll(async () => {
  server = await startProviderServer({ hasStreamsToTry: true, size: { channels: 8, movies: 5, series: 2 } });
  await server.streams.prepare(...KINDS.map(([name]) => name));
}, 180_000);
afterAll(() => server.close());
beforeEach(() => {
  server.streams.speed = 1;
  server.streams.account = new AccountConnections();
});

const run = promisify(execFile);

async function probe(source: string, ...options: string[]) {
  const { stdout, stderr } = await run('ffprobe', ['-v', 'error', ...options, '-of', 'json', source], {
    maxBuffer: 100_000_000,
  });
  return { ...JSON.parse(stdout), complaints: stderr };
}

test.each(KINDS)('"%s" is what it says', async (name, expected) => {
  // ffprobe wants to see some seconds of a live stream.
  server.streams.speed = 20;
  const { streams, format } = await probe(server.addressOf(name), '-show_streams', '-show_format');
  const codecs = streams.map(({ codec_name: codec }: { codec_name: string }) => codec).join(' ');
  expect(codecs + (format.duration ? ` ${Math.floor(format.duration)} s` : '')).toBe(expected);
});

test('a film with languages, a default that is not the first, and chapters; a channel of two fields a frame', async () => {
  const film = await probe(server.addressOf('Matroska with everything'), '-show_streams', '-show_chapters');
  const sounds = film.streams
    .slice(1, 4)
    .map(({ tags, disposition }: Record<string, Record<string, unknown>>) => [
      tags?.language,
      tags?.title,
      disposition?.default,
    ]);
  expect(sounds).toEqual([
    ['eng', 'Surround', 0],
    ['ger', 'Deutsch', 1],
    ['eng', 'Commentary', 0],
  ]);
  const chapters = film.chapters.map(
    ({ start_time: start, tags }: { start_time: string; tags: { title: string } }) => [
      Number(start),
      tags.title,
    ],
  );
  expect(chapters).toEqual([
    [0, 'The Harbour'],
    [40, 'The Crossing'],
    [80, 'The Island'],
  ]);
  server.streams.speed = 20;
  const channel = await probe(server.addressOf('MPEG-2 interlaced'), '-show_streams');
  expect(channel.streams[0]).toMatchObject({ field_order: 'tt', height: 576 });
});

test('a channel goes on without a gap from one minute to the next', async () => {
  const start = new Date(2026, 0, 1);
  const channel = { tvArchive: 1, streamId: 1001 };
  const { url, username, password } = server.accounts.xtream;
  const past = generateCatchupUrl(channel, start, Number(start) + 180_000, url, username, password);
  const { packets, complaints } = await probe(past ?? '', '-show_entries', 'packet=stream_index,dts');
  expect(complaints).toBe('');
  for (const [track, count, ticks] of [
    [0, 4500, 3600],
    [1, 5625, 2880],
  ]) {
    const times = packets
      .filter(({ stream_index: index }: { stream_index: number }) => index === track)
      .map(({ dts }: { dts: number }) => dts);
    expect(times).toEqual(Array.from({ length: count! }, (_, index) => times[0] + index * ticks!));
  }
});

/** Watches a channel for some time; gives the stream's own time in the end. */
async function watch(name: StreamName, seconds: number) {
  const reply = await fetch(server.addressOf(name));
  const start = performance.now();
  const pieces: Uint8Array[] = [];
  let passed = 0;
  for await (const piece of reply.body!) {
    pieces.push(piece);
    passed = (performance.now() - start) / 1000;
    if (passed >= seconds) break;
  }
  const packets = Buffer.concat(pieces);
  let time = 0;
  for (let at = 0; at + PACKET_BYTES <= packets.length; at += PACKET_BYTES) {
    time = Math.max(time, (readUnit(packets, at)?.decodedAt ?? 0) / STREAM_CLOCK);
  }
  return { passed, time, bits: packets.length * 8 };
}

test('several people see the same channel at the speed of the clock', async () => {
  const [short, long, full] = await Promise.all([
    watch('Transport stream', 0.5),
    watch('Transport stream', 2.5),
    watch('Transport stream at 10 Mbit/s', 2.5),
  ]);
  expect(Math.abs(long.time - short.time - (long.passed - short.passed))).toBeLessThan(0.3);
  // Five seconds come at once.
  expect(full.bits / (full.passed + 5) / 10_000_000).toBeCloseTo(1, 1);
  expect(server.streams.account.mostAtOnce).toBe(3);
  await expect.poll(() => server.streams.connections).toEqual([]);
});

test.each<[StreamName, string]>([
  ['Stream that breaks off', '200 video/mp2t, broken'],
  ['Film that breaks off', '200 video/mp4, broken'],
  ['HEVC film that breaks off', '200 video/x-matroska, broken'],
  ['Stream that ends', '200 video/mp2t, ended'],
  ['Web page', '200 text/html, ended'],
  ['Playlist in disguise', '200 application/octet-stream, ended'],
  ['Refused with 403', '403 text/plain, ended'],
  ['Redirect to another scheme', '302 ftp://127.0.0.1/stream.ts, ended'],
])('"%s" fails as it says', async (name, expected) => {
  server.streams.speed = 20;
  const reply = await fetch(server.addressOf(name), { redirect: 'manual' });
  const end = await reply.arrayBuffer().then(
    () => 'ended',
    () => 'broken',
  );
  const { status, headers } = reply;
  expect(`${status} ${headers.get('location') ?? headers.get('content-type')}, ${end}`).toBe(expected);
});

test('a stream falls silent and stays open', async () => {
  server.streams.speed = 20;
  const reply = await fetch(server.addressOf('Stream that falls silent'));
  const reader = reply.body!.getReader();
  let latest = performance.now();
  const reading = (async () => {
    while (!(await reader.read()).done) latest = performance.now();
  })();
  await expect.poll(() => performance.now() - latest).toBeGreaterThan(800);
  expect(server.streams.connections).toEqual([{ title: 'Stream that falls silent', part: '' }]);
  await reader.cancel();
  await reading;
});

test('a film is sent in the parts that the player asks for', async () => {
  const address = server.addressOf('MP4 of 8 seconds');
  const whole = Buffer.from(await (await fetch(address)).arrayBuffer());
  const size = whole.length;
  const { headers } = await fetch(address, { method: 'HEAD' });
  expect([headers.get('content-length'), headers.get('accept-ranges')]).toEqual([`${size}`, `0-${size}`]);
  for (const [range, from, to] of [
    ['0-99', 0, 100],
    ['1000-', 1000, size],
    // It knows no last bytes.
    ['-50', 0, 51],
    [`${size - 10}-${size + 10}`, size - 10, size],
  ] as const) {
    const reply = await fetch(address, { headers: { Range: `bytes=${range}` } });
    expect([reply.status, reply.headers.get('content-range')]).toEqual([
      206,
      `bytes ${from}-${to - 1}/${size}`,
    ]);
    expect(whole.subarray(from, to).equals(Buffer.from(await reply.arrayBuffer()))).toBe(true);
  }
  expect((await fetch(address, { headers: { Range: `bytes=${size}-` } })).status).toBe(416);
});

test.each([0, 0.5])('an account for one viewer counts a closed stream for %d s', async (countedSeconds) => {
  Object.assign(server.streams.account, { connectionLimit: 1, countedSeconds });
  const address = server.addressOf('Transport stream');
  const first = await fetch(address);
  expect((await fetch(address)).status).toBe(403);
  await first.body?.cancel();
  const closed = performance.now();
  await expect.poll(async () => (await fetch(address, { method: 'HEAD' })).status).toBe(200);
  expect((performance.now() - closed) / 1000).toBeGreaterThanOrEqual(countedSeconds);
});

test('another account cuts off the first viewer for the second', async () => {
  Object.assign(server.streams.account, { connectionLimit: 1, cutsOldest: true });
  const first = await fetch(server.addressOf('Transport stream'));
  const second = await fetch(server.addressOf('MP4 of 8 seconds'));
  await expect(first.arrayBuffer()).rejects.toThrow();
  expect((await second.arrayBuffer()).byteLength).toBe(Number(second.headers.get('content-length')));
});

test.each<[StreamName, string]>([
  ['HLS film', 'm3u8'],
  ['DASH film', 'mp4'],
])('"%s" is one stream, however many of its pieces are asked for', async (name, ending) => {
  Object.assign(server.streams.account, ONE_VIEWER);
  const address = server.addressOf(name);
  const description = await (await fetch(address)).text();
  const parts = [...description.matchAll(new RegExp(`[^">\\s]+\\.${ending}`, 'g'))];
  const statuses = await Promise.all(
    parts.map(async ([part]) => {
      const reply = await fetch(new URL(part, address));
      // As long as nobody has read it, the stream is open.
      await reply.arrayBuffer();
      return reply.status;
    }),
  );
  expect(statuses).toEqual(parts.map(() => 200));
  expect((await fetch(server.addressOf('MP4 of 8 seconds'))).status).toBe(403);
  expect(server.streams.account.mostAtOnce).toBe(1);
});

test('each kind of account leads to the streams', async () => {
  const { accounts, catalogue, origin } = server;
  const { url, username, password } = accounts.xtream;
  const login = `${encodeURIComponent(username)}/${encodeURIComponent(password)}`;
  const episode = catalogue.series(0).id * 1000 + 1;
  const portal = createStalkerClient({
    portalUrl: accounts.stalker.url,
    macAddress: accounts.stalker.macAddress,
    deviceId: 'a',
    deviceId2: 'b',
    serialNumber: 'c',
    timezone: 'Europe/Athens',
  });
  await portal.authenticate();
  const playlist = await (await fetch(accounts.m3u.url)).text();
  const listed = (section: string) => new RegExp(`^http.*/${section}/.*$`, 'm').exec(playlist)?.[0] ?? '';
  const { kind } = server.portal;
  const isOriginal = kind === 'original portal';
  const season = isOriginal
    ? `/media/file_${numberOfFile(episode, 0)}.mpg`
    : writeCommand({ type: 'series', series_id: catalogue.series(0).id, season_num: 1 });
  const film = isOriginal ? '/media/500001.mpg' : writeCommand({ type: 'movie', stream_id: 500001 });
  for (const [place, type] of [
    [`${url}/live/${login}/1001.ts`, 'video/mp2t'],
    [`${url}/live/${login}/1001.m3u8`, 'application/vnd.apple.mpegurl'],
    [`${url}/movie/${login}/500001.mkv`, 'video/x-matroska'],
    [`${url}/series/${login}/${episode}.mp4`, 'video/mp4'],
    [`${url}/live/anna/wrong/1001.ts`, null],
    [listed('live'), 'video/mp2t'],
    [`${listed('live')}&utc=1767225600&lutc=1767229200`, 'video/mp2t'],
    [listed('live').replace('token=day-', 'token=day-1'), 'text/plain'],
    [listed('movie'), 'video/x-matroska'],
    [listed('series'), 'video/mp4'],
    [{ section: 'live', mediaId: '1001', command: commandOf(kind, 1001) }, 'video/mp2t'],
    [{ section: 'vod', mediaId: '500001', command: film }, 'video/x-matroska'],
    [{ section: 'series', mediaId: 'x', command: season, episodeNumber: 1 }, 'video/mp4'],
  ] as const) {
    // Each link of a portal ends the one before.
    const address = typeof place === 'string' ? place : await portal.createLink(place);
    expect(address.startsWith(`${origin}/`)).toBe(true);
    const reply = await fetch(address);
    expect([address, reply.headers.get('content-type')]).toEqual([address, type]);
    await reply.body?.cancel();
  }
});
