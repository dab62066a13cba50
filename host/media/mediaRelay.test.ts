import { execFile } from 'node:child_process';
import { getEventListeners } from 'node:events';
import { type AddressInfo, createServer } from 'node:net';
import { Readable } from 'node:stream';
import { promisify } from 'node:util';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { gzipSync } from 'node:zlib';
import { expect, onTestFinished, test, vi } from 'vitest';
import { television } from '../../tests/media/recording';
import { sendRange } from '../../tests/media/sendRange';
import type { StreamName } from '../../tests/media/streamsToTry';
import { ONE_VIEWER } from '../../tests/provider/AccountConnections';
import type { Misbehaviour } from '../../tests/provider/misbehaviour';
import { PANELS } from '../../tests/provider/panels';
import { startTestRelay } from '../../tests/stage/startTestRelay';
import { startTestServer } from '../http/startTestServer';
import { createMediaRelay } from './createMediaRelay';

/** The streams are made the first time. */
const TIMEOUT = { timeout: 600_000 };
const run = promisify(execFile);

test('tells by its content what a source is and holds', TIMEOUT, async () => {
  const { provider, open } = await startTestRelay();
  const h264 = { codec: expect.stringMatching(/^avc1\./), width: 640, height: 360 };
  const aac = { codec: 'mp4a.40.2' };
  const live = { isLive: true, duration: 0 };
  const expected: Partial<Record<StreamName, object>> = {
    'Transport stream': { form: 'transport-stream', ...live, videoTracks: [h264], audioTracks: [aac] },
    'HEVC and AC-3': {
      videoTracks: [{ codec: expect.stringMatching(/^hvc1\.1\./), width: 640, height: 360 }],
      audioTracks: [{ codec: 'ac-3' }],
    },
    'MPEG-2 interlaced': { videoTracks: [{ codec: 'mpeg2video' }], audioTracks: [{ codec: 'mp2' }] },
    'Radio as MP3': { form: 'file', ...live, videoTracks: [], audioTracks: [{ codec: 'mp3' }] },
    'Playlist in disguise': { form: 'hls', ...live, videoTracks: [h264], audioTracks: [aac] },
    'HLS film': {
      form: 'hls',
      isLive: false,
      duration: 120,
      videoTracks: [{ height: 180, isInterlaced: false }, {}, {}],
      audioTracks: [{ ...aac, language: 'en' }, { language: 'de' }],
      subtitleTracks: [{ title: 'English' }, { title: 'Deutsch' }],
    },
    'DASH film': {
      form: 'dash',
      isLive: false,
      duration: 120,
      videoTracks: [{ height: 360 }, {}],
      audioTracks: [aac],
    },
    'HLS of two fields a frame': { videoTracks: [{ height: 1080, isInterlaced: true }] },
    'HLS of two fields a frame, with a key': { videoTracks: [{ height: 1080, isInterlaced: true }] },
    'Film of two fields a frame': { videoTracks: [{ height: 1080, isInterlaced: true }] },
    MP4: { form: 'file', isLive: false, duration: 300, videoTracks: [h264], audioTracks: [aac] },
    'Matroska with everything': {
      videoTracks: [{ codec: expect.stringMatching(/^hev1\.1/) }],
      audioTracks: [
        { number: 0, codec: 'ac-3', language: 'eng', title: 'Surround' },
        { number: 1, codec: 'ec-3', isDefault: true },
        { number: 2, ...aac },
      ],
      subtitleTracks: [
        { number: 0, codec: 'subrip', language: 'eng', title: 'English' },
        { number: 1, codec: 'ass', language: 'ger', title: 'Deutsch' },
        { number: 2, codec: 'dvb_subtitle' },
        { number: 3, codec: 'hdmv_pgs_subtitle' },
      ],
    },
    // Its chapters have names, which are texts as well.
    'MP4 in two languages': {
      audioTracks: [{ language: 'eng' }, { language: 'ger' }],
      subtitleTracks: [
        { number: 0, codec: 'mov_text', language: 'eng', title: 'English' },
        { number: 1, codec: 'mov_text', language: 'ger', title: 'Deutsch' },
      ],
    },
  };
  const names = Object.keys(expected) as StreamName[];
  await provider.streams.prepare(...names);
  for (const name of names) {
    expect(await open(provider.addressOf(name)), name).toMatchObject(expected[name]!);
  }
});

test('a live stream is one connection, from the first byte to the last', TIMEOUT, async () => {
  const { provider, open, get, page, relay } = await startTestRelay();
  await provider.streams.prepare('Transport stream');
  provider.streams.account.connectionLimit = 1;
  const { id, address } = await open(provider.addressOf('Transport stream'), { 'User-Agent': 'Velmora' });
  const reader = (await get(address)).body!.getReader();
  const { value } = await reader.read();
  // The two tables that name the streams are sent once, in front.
  expect([value?.[0], value?.subarray(1, 3)]).toEqual([0x47, Uint8Array.of(0x40, 0)]);
  for (let bytes = 0; bytes < 100_000; ) bytes += (await reader.read()).value!.length;
  expect(provider.requests).toMatchObject([{ headers: { 'user-agent': 'Velmora' } }]);
  expect(await page.lastFailure(id)).toBeNull();

  await page.close(id);
  const next = await open(provider.addressOf('Transport stream'));
  const stream = await relay.source(next.id)!.stream();
  for await (const piece of stream) {
    expect(piece[0]).toBe(0x47);
    break;
  }
  expect(provider.requests).toHaveLength(2);
});

test('a channel that begins between two key pictures is described later, on its way', TIMEOUT, async () => {
  const name = 'Two fields a frame, from anywhere';
  const { provider, open, page } = await startTestRelay();
  await provider.streams.prepare(name);
  const tuneIn = () => open(provider.addressOf(name));
  let media = await tuneIn();
  // Sometimes a key picture comes at once.
  for (; media.videoTracks[0]?.width; media = await tuneIn()) await page.close(media.id);
  const { length } = provider.requests;
  const { videoTracks } = await page.describe(media.id);
  expect(videoTracks).toMatchObject([{ width: 1920, height: 1080, isInterlaced: true }]);
  expect(provider.requests.length).toBe(length);
});

test('a recording that arrives slowly is described by whoever reads it', TIMEOUT, async () => {
  const name = 'Slow recording of two fields a frame';
  const { provider, get, page } = await startTestRelay();
  await provider.streams.prepare(name);
  const source = { url: provider.addressOf(name), contentType: 'auto', duration: 120 } as const;
  const { id, address, videoTracks } = await page.open('recording', source);
  expect(videoTracks[0]?.isInterlaced).toBeUndefined();
  const description = page.describe(id);
  await get(`${address}?from=0`);
  const { length } = provider.requests;
  expect((await description).videoTracks).toMatchObject([{ height: 1080, isInterlaced: true }]);
  expect(provider.requests.length).toBe(length);
});

test('a live playlist is asked for until its server is back, once it plays', TIMEOUT, async () => {
  const { provider, open, get, page } = await startTestRelay();
  await provider.streams.prepare('HLS in three qualities');
  const { id, address } = await open(provider.addressOf('HLS in three qualities'));
  const [variant] = (await (await get(address)).text()).match(/^\d+\.m3u8$/gm) ?? [];
  const ask = async (status: number) => {
    provider.misbehave({ match: '.m3u8', status, times: 2 });
    const reply = await get(new URL(variant!, `http://relay${address}`).pathname);
    provider.behave();
    return reply.status;
  };
  // What was read to look at it is there for the first question.
  await ask(200);
  expect(await ask(503)).toBe(503);
  await page.noteFirstFrame(id);
  expect([await ask(503), await ask(404)]).toEqual([200, 404]);
});

test('an account for one viewer is free again a moment after a closing', TIMEOUT, async () => {
  const { provider, open, get, page } = await startTestRelay();
  const names = ['Transport stream', 'HLS with a key', 'MP4 of 8 seconds', 'Transport stream'] as const;
  await provider.streams.prepare(...names);
  Object.assign(provider.streams.account, ONE_VIEWER);
  for (const name of names) {
    const { id, address } = await open(provider.addressOf(name));
    expect((await get(address)).status).toBe(200);
    await page.close(id);
  }
  expect(provider.streams.account.mostAtOnce).toBe(1);
});

test(
  'a film opens however often its provider has to free a connection first, and tells each time',
  TIMEOUT,
  async () => {
    const { provider, page, open } = await startTestRelay();
    const names = ['Transport stream', 'MP4 with its index at the end'] as const;
    await provider.streams.prepare(...names);
    Object.assign(provider.streams.account, { ...ONE_VIEWER, countedSeconds: 4.9 });
    const tell = vi.fn();
    onTestFinished(page.subscribe(tell));
    const { id } = await open(provider.addressOf(names[0]));
    await page.close(id);
    expect(tell).not.toHaveBeenCalled();
    const start = performance.now();
    expect(await open(provider.addressOf(names[1]))).toMatchObject({ duration: 120 });
    expect(performance.now() - start).toBeGreaterThan(9500);
    expect(tell.mock.calls.length).toBeGreaterThanOrEqual(2);
  },
);

test('a page that stays for weeks keeps nothing of the players that it had', () => {
  const gone = new AbortController();
  const page = createMediaRelay().forPage(gone.signal);
  const kept = () => getEventListeners(gone.signal, 'abort').length;
  const before = kept();
  for (let player = 0; player < 3; player++) page.subscribe(() => {})();
  expect(kept()).toBe(before);
});

test('a channel that does not answer holds up nobody who gives it up', TIMEOUT, async () => {
  const { provider, open, page } = await startTestRelay();
  await provider.streams.prepare('Transport stream');
  Object.assign(provider.streams.account, ONE_VIEWER);
  provider.misbehave({ match: '/1001.', silent: true });
  const opening = page.open('silent', { url: `${provider.origin}/media/1001.ts`, contentType: 'auto' });
  opening.catch(() => {});
  await vi.waitUntil(() => provider.requests.length === 1);
  await page.close('silent');
  await expect(opening).rejects.toMatchObject({ code: 'unreachable' });
  await open(provider.addressOf('Transport stream'));
  expect(provider.requests).toHaveLength(2);
});

test('a wrong login is told at once, at the next channel as well', async () => {
  const { provider, open } = await startTestRelay();
  const { length } = provider.requests;
  const status = PANELS[provider.panel].refusals.stream;
  for (const id of [1001, 1002])
    await expect(open(`${provider.origin}/live/anna/wrong/${id}.ts`)).rejects.toMatchObject({ status });
  expect(provider.requests.length - length).toBe(2);
});

test('whoever ends a stream ends its connections at once', TIMEOUT, async () => {
  const { provider, open, get, page, relay, leavePage } = await startTestRelay();
  await provider.streams.prepare('Transport stream', 'HLS behind a redirect');
  const isQuiet = () => vi.waitUntil(() => provider.streams.connections.length === 0, { timeout: 5_000 });
  const watch = async (name: StreamName = 'Transport stream') => {
    const media = await open(provider.addressOf(name));
    const body = (await get(media.address)).body!;
    return { ...media, body };
  };

  await (await watch()).body.cancel();
  await isQuiet();
  await page.close((await watch()).id);
  await isQuiet();
  // Nobody came for the piece that was looked at.
  await page.close((await open(provider.addressOf('HLS behind a redirect'))).id);
  await isQuiet();

  const zaps = Array.from({ length: 10 }, async () => {
    const { id, body } = await watch();
    return { id, body };
  });
  const opened = await Promise.all(zaps);
  const last = opened.pop()!;
  await Promise.all(opened.map(({ id }) => page.close(id)));
  await vi.waitUntil(() => provider.streams.connections.length === 1, { timeout: 5_000 });
  expect((await last.body.getReader().read()).done).toBe(false);

  await watch();
  leavePage();
  await isQuiet();
  await expect(open(provider.addressOf('Transport stream'))).rejects.toThrow('The page has gone');
  expect((await get('/media/1/1.ts')).status).toBe(404);

  const other = relay.forPage(new AbortController().signal);
  const { address } = await other.open('other', {
    url: provider.addressOf('Transport stream'),
    contentType: 'auto',
  });
  await get(address);
  await relay.close();
  await isQuiet();
});

test('playlists, keys and pieces come through the relay unchanged', TIMEOUT, async () => {
  const { provider, open, get } = await startTestRelay();
  const names: StreamName[] = ['HLS in three qualities', 'HLS with a key', 'HLS behind a redirect'];
  await provider.streams.prepare(...names);
  for (const name of names) {
    const { address } = await open(provider.addressOf(name));
    const pending = [address];
    const kinds = new Map<string, number>();
    for (const each of pending) {
      const response = await get(each);
      expect(response.status, each).toBe(200);
      const kind = each.split('.').at(-1)!;
      const body = Buffer.from(await response.arrayBuffer());
      kinds.set(kind, (kinds.get(kind) ?? 0) + body.length);
      if (kind !== 'm3u8') continue;
      const playlist = body.toString();
      expect(playlist).not.toMatch(/:\/\/|moved|live|\dp/);
      const addresses = [...playlist.matchAll(/URI="([^"]+)"|^([^#\n].*)$/gm)].map(([, a, b]) => a ?? b!);
      for (const next of addresses.slice(0, 6)) pending.push(new URL(next, `http://x${each}`).pathname);
    }
    const isWhole = name === 'HLS in three qualities' ? ['m3u8', 'ts', 'vtt'] : ['m3u8', 'ts'];
    expect([...kinds.keys()], name).toEqual(expect.arrayContaining(isWhole));
    if (name === 'HLS with a key') expect(kinds.get('key')).toBe('evening+sun/2026'.length);
  }
});

test(
  'whoever watches pieces stays one viewer, and is let in again when somebody else has come',
  TIMEOUT,
  async () => {
    const { provider, open, get } = await startTestRelay();
    await provider.streams.prepare('HLS for one viewer');
    const url = provider.addressOf('HLS for one viewer');
    const viewers = () => provider.requests.filter(({ path }) => url.endsWith(path)).length;
    const { address } = await open(url);
    const look = async () => [(await get(address)).status, viewers()];
    expect([await look(), await look(), await look()]).toEqual(Array(3).fill([200, 1]));
    await fetch(url);
    expect([await look(), await look()]).toEqual(Array(2).fill([200, 3]));
    // The server to which it was sent on goes away.
    provider.misbehave({ match: '/seat-3/', hangUp: true });
    expect([await look(), await look()]).toEqual(Array(2).fill([200, 4]));
  },
);

test('the pieces in hand stay good where the network was away for a moment', TIMEOUT, async () => {
  const { provider, open, get, page } = await startTestRelay();
  await provider.streams.prepare('HLS for one viewer');
  const { id, address } = await open(provider.addressOf('HLS for one viewer'));
  const [piece] = (await (await get(address)).text()).match(/^\d+\.ts$/m) ?? [];
  const ask = async () => {
    const list = await get(address);
    return [list.status, (await get(address.replace(/[^/]+$/, piece!))).status];
  };

  provider.misbehave({ match: '/', hangUp: true });
  expect(await ask()).toEqual([502, 502]);
  provider.behave();
  expect(await ask()).toEqual([200, 200]);

  provider.misbehave({ match: '/', silent: true });
  await expect(get(address, { signal: AbortSignal.timeout(300) })).rejects.toThrow();
  await expect.poll(() => page.isWaiting(id)).toBe(false);
  provider.behave();
  expect(await ask()).toEqual([200, 200]);
});

test('a film can be sought in, and comes from any place with any of its sounds', TIMEOUT, async () => {
  const { provider, open, get, page } = await startTestRelay();
  await provider.streams.prepare('Matroska with everything');
  const url = provider.addressOf('Matroska with everything');
  const film = await open(url);
  const { id, address } = film;
  const direct = Buffer.from(await (await fetch(url)).arrayBuffer());
  const part = await get(address, { headers: { Range: 'bytes=1000-1999' } });
  expect([part.status, part.headers.get('content-range')]).toEqual([206, `bytes 1000-1999/${direct.length}`]);
  expect(direct.subarray(1000, 2000).equals(Buffer.from(await part.arrayBuffer()))).toBe(true);
  expect(direct.equals(Buffer.from(await (await get(address)).arrayBuffer()))).toBe(true);

  const recording = provider.pastAddress(3);
  // The provider makes it when somebody first asks for it, which a busy machine needs its time for.
  await (await fetch(recording)).arrayBuffer();
  // The second request, for the end of the stream, comes while the server still counts the first.
  provider.misbehave({ match: 'utc=', times: 1 }, { match: 'utc=', status: 403, times: 1 });
  const past = await open(recording);
  expect(past).toMatchObject({ form: 'transport-stream', isLive: false, duration: expect.closeTo(180, 0) });

  for (const [from, codecs, { duration }] of [
    [`${address}?from=61&audio=0`, ['hevc', 'ac3'], film],
    [`${address}?from=61&audio=2`, ['hevc', 'aac'], film],
    [`${past.address}?from=61`, ['h264', 'aac'], past],
  ] as const) {
    const body = Buffer.from(await (await get(from)).arrayBuffer());
    const tracks = await probe(body);
    expect(tracks.map(({ codec }) => codec)).toEqual(codecs);
    // From the key frame before, to the end of the item, and the sound with the picture.
    const [picture, sound] = tracks;
    expect(picture!.start).toBeGreaterThan(58);
    expect(picture!.start).toBeLessThanOrEqual(61.1);
    expect(Math.abs(sound!.start - picture!.start)).toBeLessThan(0.15);
    expect(Math.abs(sound!.end - duration)).toBeLessThan(0.2);
  }
  expect(await page.lastFailure(id)).toBeNull();
});

test('a film with its index at the end takes three connections, one after the other', TIMEOUT, async () => {
  const { provider, open, get, page } = await startTestRelay();
  await provider.streams.prepare('MP4 with its index at the end');
  const url = provider.addressOf('MP4 with its index at the end');
  const film = Buffer.from(await (await fetch(url)).arrayBuffer());
  const index = film.lastIndexOf('moov') - 4;
  const { length } = provider.requests;
  Object.assign(provider.streams.account, { connectionLimit: 1, mostAtOnce: 0 });

  const { id, address } = await open(url);
  const read = async (from: number) => {
    const reply = await get(address, { headers: { Range: `bytes=${from}-` } });
    expect(reply.headers.get('content-range')).toMatch(new RegExp(`^bytes ${from}-\\d+/${film.length}$`));
    return reply;
  };
  // As browsers do: the start, whole blocks from that of the index on, and then the pictures.
  const start = Buffer.from(await (await read(0)).arrayBuffer());
  const end = await (await read(index - (index % 32_768))).arrayBuffer();
  const rest = await (await read(start.length)).arrayBuffer();
  expect(film.equals(Buffer.concat([start, Buffer.from(rest)]))).toBe(true);
  expect(film.subarray(-end.byteLength).equals(Buffer.from(end))).toBe(true);
  expect(provider.requests.length - length).toBe(3);

  const pastEnd = await get(address, { headers: { Range: `bytes=${film.length}-` } });
  expect([pastEnd.status, await page.lastFailure(id)]).toEqual([416, null]);

  // Another player takes over.
  await page.close(id);
  const { id: next, ...media } = await open(url);
  expect(media.videoTracks).toHaveLength(1);
  expect(provider.requests.length - length).toBe(3);
  expect(provider.streams.account.mostAtOnce).toBe(1);
});

test(
  'the index of a long film comes over one connection, and the player needs none for it',
  TIMEOUT,
  async () => {
    const { provider, open, get } = await startTestRelay();
    const name = 'MP4 of 20 GB with its index at the end';
    await provider.streams.prepare(name);
    const { address, duration } = await open(provider.addressOf(name));
    expect(duration).toBeGreaterThan(4 * 3600);
    const ranges = provider.requests.map(({ headers }) => headers.range);
    expect(ranges).toEqual(['bytes=0-', expect.stringMatching(/^bytes=\d+-$/)]);
    const index = await get(address, { headers: { Range: ranges[1]! } });
    expect((await index.arrayBuffer()).byteLength).toBeGreaterThan(8 * 1024 * 1024);
    expect(provider.requests).toHaveLength(2);
  },
);

test.each<StreamName>(['Long MP4 without ranges', 'Long MP4 without a length'])(
  '"%s" is opened with its whole index in front, and sent on over the same connection',
  TIMEOUT,
  async (name) => {
    const { provider, open, get } = await startTestRelay();
    await provider.streams.prepare(name);
    const media = await open(provider.addressOf(name));
    expect(media).toMatchObject({ form: 'file', isLive: false, videoTracks: [{ width: 640 }] });
    expect(media.duration).toBeGreaterThan(4 * 3600);
    const film = await get(media.address, { headers: { Range: 'bytes=0-' } });
    const reader = film.body!.getReader();
    const { value: start } = await reader.read();
    expect(Buffer.from(start!).toString('latin1', 4, 8)).toBe('ftyp');
    await reader.cancel();
    expect(provider.requests).toHaveLength(1);
  },
);

test('whoever asks for a new place in a film before letting go of the old one gets it', TIMEOUT, async () => {
  const { provider, open, get } = await startTestRelay();
  await provider.streams.prepare('H.264 with AC-3 at 5 Mbit/s');
  Object.assign(provider.streams.account, ONE_VIEWER);
  const { address } = await open(provider.addressOf('H.264 with AC-3 at 5 Mbit/s'));
  for (const megabyte of [10, 30, 20]) {
    const range = `bytes=${megabyte}000000-`;
    const reader = (await get(address, { headers: { Range: range } })).body!.getReader();
    expect((await reader.read()).done).toBe(false);
  }
  expect(provider.streams.account.mostAtOnce).toBe(1);
});

test.each<[what: string, then: Misbehaviour[], mostQuestions: number, failure: object | null]>([
  ['goes on where it was when its provider is back', [{ match: '/movie/', hangUp: true, times: 2 }], 4, null],
  ['ends where nothing more comes', [{ match: '/movie/', breakAfter: 0 }], 2, { code: 'unreachable' }],
  ['ends where its server says so', [{ match: '/movie/', status: 416 }], 2, { code: 'unreachable' }],
  // Its server may count the lost connection for some seconds.
  ['ends at a refusal', [{ match: '/movie/', status: 401 }], 8, { code: 'refused', status: 401 }],
])('a film that breaks off while it plays %s', TIMEOUT, async (_, then, mostQuestions, failure) => {
  const { provider, open, get, page } = await startTestRelay();
  await provider.streams.prepare('MP4 in 1080p');
  const url = provider.addressOf('MP4 in 1080p');
  const film = Buffer.from(await (await fetch(url)).arrayBuffer());
  const { length } = provider.requests;
  const half = film.length >> 1;
  provider.misbehave({ match: '/movie/', breakAfter: half, times: 1 }, ...then);
  const { id, address } = await open(url);
  await page.noteFirstFrame(id);
  const pieces: Uint8Array[] = [];
  const readAll = async () => {
    for await (const piece of (await get(address, { headers: { Range: 'bytes=0-' } })).body!)
      pieces.push(piece);
  };
  await (failure ? expect(readAll()).rejects.toThrow() : readAll());
  expect(Buffer.concat(pieces).equals(failure ? film.subarray(0, half) : film)).toBe(true);
  const [first, ...rest] = provider.requests.slice(length).map(({ headers }) => headers.range);
  expect([first, new Set(rest)]).toEqual(['bytes=0-', new Set([`bytes=${half}-`])]);
  expect(rest.length).toBeLessThan(mostQuestions);
  expect(await page.lastFailure(id)).toEqual(failure);
});

test('what is live is read anew each time, also from a server that sends it like a file', async () => {
  const { open, get } = await startTestRelay();
  let version = 0;
  const address = await startTestServer(({ url }, response) => {
    if (url !== '/') return void response.writeHead(404).end();
    const playlist = `#EXTM3U\n#EXT-X-MEDIA-SEQUENCE:${++version}\n#EXTINF:4,\n1.ts\n`;
    const range = `bytes 0-${playlist.length - 1}/${playlist.length}`;
    response.writeHead(206, { 'Content-Length': playlist.length, 'Content-Range': range }).end(playlist);
  });
  const { address: playlist } = await open(`${address}/`);
  for (const expected of [1, 2, 3]) {
    const reply = await get(playlist, { headers: { Range: 'bytes=0-' } });
    expect(await reply.text()).toContain(`SEQUENCE:${expected}`);
  }
});

test('a playlist that comes packed is unpacked, up to a limit', async () => {
  const { open, get } = await startTestRelay();
  const playlist = '#EXTM3U\n#EXTINF:4,\n1.ts\n';
  const address = await startTestServer(({ url }, response) => {
    if (url === '/1.ts') return void response.writeHead(404).end();
    const text = url === '/huge' ? playlist.padEnd(17 * 1024 * 1024) : playlist;
    response.writeHead(200, { 'Content-Encoding': 'gzip' }).end(gzipSync(text));
  });
  const media = await open(`${address}/`);
  expect(media).toMatchObject({ form: 'hls', isLive: true });
  expect(await (await get(media.address)).text()).toMatch(/^#EXTM3U\n#EXTINF:4,\n\d+\.ts\n$/);
  await expect(open(`${address}/huge`)).rejects.toMatchObject({ code: 'noMedia' });
});

test('a programme of the past begins anywhere with one connection more', TIMEOUT, async () => {
  const { provider, open, get } = await startTestRelay();
  const { address } = await open(provider.pastAddress(60));
  Object.assign(provider.streams.account, { connectionLimit: 1, mostAtOnce: 0 });
  for (const from of [1800, 90, 3200]) {
    const { length } = provider.requests;
    const reader = (await get(`${address}?from=${from}`)).body!.getReader();
    for (let bytes = 0; bytes < 100_000; ) bytes += (await reader.read()).value!.length;
    expect(provider.requests.length - length, `${from} s`).toBe(1);
    await reader.cancel();
  }
  expect(provider.streams.account.mostAtOnce).toBe(1);
});

test('a programme that is still being recorded is longer each time it is opened', TIMEOUT, async () => {
  const { open, page } = await startTestRelay();
  const loop = await television({ title: 'Growing' })();
  let seconds = 0;
  const address = await startTestServer((request, response) => {
    const bytes = loop.segment(0, seconds);
    const read = (from: number, to: number) => Readable.from([bytes.subarray(from, to)]);
    const content = { type: 'video/mp2t', bytes: bytes.length, read };
    void sendRange({ request, response, part: '', folder: '', airTime: () => 0 }, content);
  });
  const durations: number[] = [];
  for (seconds of [60, 120]) {
    const { id, duration } = await open(address);
    durations.push(Math.round(duration));
    await page.close(id);
  }
  expect(durations).toEqual([60, 120]);
});

test('an old radio server is understood, and ends with its listener', TIMEOUT, async () => {
  const { provider, open, get, page } = await startTestRelay();
  const song = Buffer.from(await (await fetch(provider.addressOf('Audio book'))).arrayBuffer());
  const closed = vi.fn();
  const server = createServer((socket) => {
    socket.on('error', () => {}).on('close', closed);
    socket.once('data', () => socket.write('ICY 200 OK\r\ncontent-type:audio/mpeg\r\nicy-br:96\r\n\r\n'));
    socket.once('data', () => socket.write(song));
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  onTestFinished(() => void server.close());
  const { id, address, ...media } = await open(
    `http://127.0.0.1:${(server.address() as AddressInfo).port}/;`,
  );
  expect(media).toMatchObject({ form: 'file', isLive: true, audioTracks: [{ codec: 'mp3' }] });
  const reader = (await get(address)).body!.getReader();
  expect((await reader.read()).value![0]).toBe(song[0]);
  await page.close(id);
  await vi.waitUntil(() => closed.mock.calls.length === 2, { timeout: 5_000 });
});

async function probe(file: Buffer): Promise<{ codec: string; start: number; end: number }[]> {
  const child = run('ffprobe', ['-v', 'error', '-show_packets', '-show_streams', '-of', 'json', '-'], {
    maxBuffer: 64 * 1024 * 1024,
  });
  child.child.stdin!.end(file);
  const { streams, packets } = JSON.parse((await child).stdout);
  return streams.map(({ codec_name, index }: { codec_name: string; index: number }) => {
    const times = packets
      .filter((packet: { stream_index: number }) => packet.stream_index === index)
      .map(({ pts_time }: { pts_time: string }) => Number(pts_time));
    return { codec: codec_name, start: Math.min(...times), end: Math.max(...times) };
  });
}

test('a process reads what it was let in for, and nothing else', TIMEOUT, async () => {
  const { provider, open, relay, page } = await startTestRelay();
  const asked = vi.fn();
  const elsewhere = await startTestServer((_, response) => {
    asked();
    response.end('#EXTM3U');
  });
  const read = (address: string, environment: Record<string, string>) =>
    run(
      'ffmpeg',
      ['-v', 'error', '-protocol_whitelist', 'http,tcp,crypto', '-i', address, '-t', '2', '-f', 'null', '-'],
      {
        env: { PATH: process.env.PATH, ...environment },
      },
    );
  const names: StreamName[] = ['HLS with a key', 'Playlist in disguise', 'Matroska with everything'];
  await provider.streams.prepare(...names);
  for (const name of names) {
    const { id } = await open(provider.addressOf(name));
    const { address, environment, end } = await relay.source(id)!.letIn();
    expect(address).toMatch(/^http:\/\/relay\/1\.\w+$/);
    expect((await read(address, environment)).stderr).toBe('');
    await expect(read(`${elsewhere}/x.m3u8`, environment)).rejects.toThrow('403');
    const stranger = { ...environment, http_proxy: environment.http_proxy!.replace(/:\w+@/, ':guess@') };
    await expect(read(address, stranger)).rejects.toThrow();
    end();
    await expect(read(address, environment)).rejects.toThrow();
    await page.close(id);
  }
  expect(asked).not.toHaveBeenCalled();
});

test('a source that does not play says why, and never where', TIMEOUT, async () => {
  const { provider, open, get, page } = await startTestRelay();
  const failures: Partial<Record<StreamName, object>> = {
    'Refused with 403': { code: 'refused', status: 403, message: 'HTTP 403' },
    'Encrypted channel': { code: 'encrypted' },
    Garbage: { code: 'noMedia' },
    'Web page': { code: 'noMedia' },
    'Playlist of empty pieces': { code: 'noMedia' },
    'Playlist that leads to itself': { code: 'noMedia' },
    'Playlist of other schemes': { code: 'noMedia' },
    'Redirect to another scheme': { code: 'noMedia' },
    'Smooth Streaming film': { code: 'noMedia' },
  };
  for (const [name, failure] of Object.entries(failures)) {
    const error = await open(provider.addressOf(name as StreamName)).catch((reason) => reason);
    expect(error, name).toMatchObject(failure);
    expect(error.message, name).not.toMatch(/:\/\/|127|media/);
  }
  const nobody = await open('http://127.0.0.1:1/live/anna/secret/1.ts').catch((reason) => reason);
  expect(nobody).toMatchObject({ code: 'unreachable', message: 'The server does not answer' });
  await expect(open('rtsp://tv.test/1')).rejects.toMatchObject({ code: 'noMedia' });

  await provider.streams.prepare('Film that breaks off', 'HEVC film that breaks off', 'HLS film');
  for (const name of ['Film that breaks off', 'HEVC film that breaks off'] as const) {
    const { id, address } = await open(provider.addressOf(name));
    const response = await get(address);
    let arrived = 0;
    const readAll = async () => {
      for await (const piece of response.body!) arrived += piece.length;
    };
    await expect(readAll()).rejects.toThrow();
    expect(arrived).toBe(Number(response.headers.get('content-length')) >> 1);
    expect(await page.lastFailure(id)).toEqual({ code: 'unreachable' });
  }

  const channel = await open(provider.addressOf('HLS film'));
  const playlist = await (await get(channel.address)).text();
  provider.misbehave({ match: '/media/', status: 401 });
  const variant = new URL(playlist.match(/^\d+\.m3u8$/gm)!.at(-1)!, `http://x${channel.address}`);
  expect((await get(variant.pathname)).status).toBe(401);
  expect(await page.lastFailure(channel.id)).toEqual({ code: 'refused', status: 401 });
});

test(
  'a channel that another device takes again and again is left to it, and people are told so',
  TIMEOUT,
  async () => {
    const { provider, open, get, page } = await startTestRelay();
    await provider.streams.prepare('Transport stream');
    Object.assign(provider.streams.account, { connectionLimit: 1, cutsOldest: true });
    const channel = provider.addressOf('Transport stream');
    for (let cut = 0; cut < 3; cut++) {
      const { id, address } = await open(channel);
      const watched = get(`${address}?from=0`).then((reply) => reply.arrayBuffer());
      // Whoever is cut off at once has met a fault.
      await new Promise((resolve) => setTimeout(resolve, 500));
      const other = new AbortController();
      await fetch(channel, { signal: other.signal });
      await watched.catch(() => {});
      other.abort();
      await page.close(id);
    }
    await expect(open(channel)).rejects.toMatchObject({ code: 'taken', status: 403 });
  },
);

test('nothing is kept of a channel in pieces that people have zapped past', TIMEOUT, async () => {
  setFlagsFromString('--expose-gc');
  const collect: () => void = runInNewContext('gc');
  const { provider, open, get, page, relay } = await startTestRelay();
  await provider.streams.prepare('Playlist of endless pieces');
  const { id, address } = await open(provider.addressOf('Playlist of endless pieces'));
  const source = new WeakRef(relay.source(id)!);
  const pieces = (await (await get(address)).text()).match(/^\d+\.ts$/gm)!;
  // The one that was looked at before its player came.
  await Promise.all(pieces.slice(-3).map((piece) => get(address.replace(/[^/]+$/, piece))));
  await page.close(id);
  const isGone = () => {
    collect();
    return source.deref() === undefined;
  };
  await expect.poll(isGone).toBe(true);
});

test.each([
  ['never answers', false],
  ['trickles', true],
])('a server that %s is given up when the slowest channel would have begun', async (_, trickles) => {
  const { open } = await startTestRelay();
  const closed = vi.fn();
  const asked = vi.fn();
  const origin = await startTestServer((_request, response) => {
    response.on('close', closed);
    if (trickles) response.write('G');
    asked();
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const opening = open(origin);
  opening.catch(() => {});
  await vi.waitUntil(() => asked.mock.calls.length > 0);
  vi.advanceTimersByTime(24_000);
  expect(closed).not.toHaveBeenCalled();
  vi.advanceTimersByTime(1_000);
  await expect(opening).rejects.toMatchObject({ code: 'late' });
  await vi.waitUntil(() => closed.mock.calls.length > 0);
});
