import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { ConversionWish } from '../../../src/native/playerKit/ConvertedItem';
import type { ConversionPart } from '../../../src/native/playerKit/conversionParts';
import type { StreamName } from '../../../tests/media/streamsToTry';
import { createSlowConverter } from '../../../tests/slowConverter';
import { startTestConverter } from '../../../tests/stage/startTestConverter';
import { startTestServer } from '../../http/startTestServer';
import { PieceTimes } from '../hls/PieceTimes';
import { GraphicsHardware } from './GraphicsHardware';
import type { GraphicsEncoder } from './graphicsEncoders';
import { lookAtItem } from './lookAtItem';

/** The streams are made the first time. */
const TIMEOUT = { timeout: 600_000 };

/** What is known of each track of a converted film. */
function probe(media: Uint8Array, facts: string): string[] {
  const file = join(mkdtempSync(join(tmpdir(), 'velmora-converted-')), 'film.mp4');
  writeFileSync(file, media);
  const options = ['-loglevel', 'error', '-show_entries', `stream=${facts}`, '-of', 'csv=p=0', file];
  return execFileSync('ffprobe', options, { encoding: 'utf8' }).trim().split('\n');
}

/** Its tracks: codec, size, and the seconds at which the first picture or sound is to play. */
const look = (media: Uint8Array): string[] =>
  probe(media, 'codec_name,width,height,start_time').map((track) => {
    const facts = track.split(',');
    const start = Math.round(Number(facts.pop()) - 10);
    return [...facts, `${start} s`].join(' ');
  });

/** The converters that run, those of other tests too. */
function running(): { pid: number; parent: number }[] {
  const all = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' }).split('\n');
  return all
    .map((line) => line.trim().split(/\s+/))
    .filter((words) => words.includes('pipe:1'))
    .map(([pid, parent]) => ({ pid: Number(pid), parent: Number(parent) }));
}
const converters = (host = process.pid) =>
  running().flatMap(({ pid, parent }) => (parent === host ? [pid] : []));
const untilNoneRuns = () => vi.waitUntil(() => converters().length === 0, { interval: 20 });

/** For whoever watches a conversion, time passes only as the test says: what else this computer has to do takes none. */
function holdWatches(): void {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  onTestFinished(() => void vi.useRealTimers());
}
/** What a player hears up to its first picture, a moment after it knows what it waits for. */
async function hearOf(parts: AsyncIterable<ConversionPart>): Promise<string[]> {
  const heard: string[] = [];
  for await (const { kind } of parts) {
    heard.push(kind);
    if (kind === 'item') vi.advanceTimersByTime(2000);
    if (kind === 'media') break;
  }
  return heard;
}

test('browsers can play what comes out, at the times that it has in the film', TIMEOUT, async () => {
  const { provider, open, convertAll } = await startTestConverter();
  const sound = 'aac';
  // What is copied begins with a key frame.
  const cases: [StreamName, Partial<ConversionWish>, string[]][] = [
    ['Matroska with everything', { from: 116 }, ['h264 640 360 116 s', `${sound} 116 s`]],
    [
      'Matroska with everything',
      { from: 116, subtitles: 3, enlarges: true },
      ['h264 1920 1080 116 s', `${sound} 116 s`],
    ],
    ['Matroska with everything', { from: 116, soundDelay: 4000 }, ['h264 640 360 112 s', `${sound} 116 s`]],
    ['H.264 with DTS and TrueHD', { from: 10, sound: 1 }, ['h264 640 360 8 s', `${sound} 10 s`]],
    // Films in pieces begin with one of those.
    ['HLS film', { from: 114 }, [expect.stringMatching(/^h264 .* 112 s$/), `${sound} 112 s`]],
    ['HLS film in HEVC', { from: 112 }, ['h264 640 360 112 s', `${sound} 108 s`]],
    ['HLS film that begins with sound', {}, ['h264 640 360 1 s', `${sound} 0 s`]],
    ['Audio book', { from: 100 }, [`${sound} 100 s`]],
    ['WMV of odd size', { from: 20 }, ['h264 638 358 20 s', `${sound} 20 s`]],
  ];
  await provider.streams.prepare(...cases.map(([name]) => name));
  for (const [name, wish, expected] of cases) {
    const { id } = await open(provider.addressOf(name));
    const { media, isWhole } = await convertAll(id, wish);
    expect([look(media), isWhole], name).toEqual([expected, true]);
  }
});

test('a Windows Media film keeps its rate of pictures, which its file does not name', TIMEOUT, async () => {
  const { provider, open, convertAll } = await startTestConverter();
  await provider.streams.prepare('WMV of odd size');
  const { id } = await open(provider.addressOf('WMV of odd size'));
  const { media } = await convertAll(id, { from: 28 });
  expect(probe(media, 'avg_frame_rate')[0]).toBe('25/1');
});

test('what the converter says of a film is what a look at it tells', TIMEOUT, async () => {
  const { provider, open, relay, convert } = await startTestConverter();
  const names = [
    'Matroska with everything',
    'MP4 of 8 seconds',
    'H.264 with DTS and TrueHD',
    'Audio book',
  ] as const;
  await provider.streams.prepare(...names);
  for (const name of names) {
    const { id } = await open(provider.addressOf(name));
    const { value: first } = await convert(id).next();
    const item = await lookAtItem(relay.source(id)!, 'ffprobe');
    const rounded = {
      duration: expect.closeTo(item.duration, 1),
      bitrate: expect.any(Number),
    };
    expect(first, name).toEqual({ kind: 'item', item: { ...item, ...rounded } });
  }
});

test('a programme of the past is converted from any place, with one connection more', TIMEOUT, async () => {
  const { provider, open, convertAll } = await startTestConverter();
  const address = provider.pastAddress(3);
  // It is made when it is asked for the first time, and the relay waits no longer than people do.
  await (await fetch(address)).body?.cancel();
  const { id } = await open(address);
  const { length } = provider.requests;
  const { media, isWhole } = await convertAll(id, { from: 100 });
  expect([look(media), isWhole]).toEqual([['h264 640 360 98 s', 'aac 98 s'], true]);
  expect(provider.requests.length - length).toBe(1);
});

test(
  'a recording of two fields a frame that arrives slowly gets whole pictures at once',
  TIMEOUT,
  async () => {
    const { provider, page, convert } = await startTestConverter();
    await provider.streams.prepare('Slow recording of two fields a frame');
    const url = provider.addressOf('Slow recording of two fields a frame');
    const { id, videoTracks } = await page.open('recording', { url, contentType: 'auto', duration: 120 });
    expect(videoTracks[0]?.isInterlaced).toBeUndefined();
    const { length } = provider.requests;
    const { value: first } = await convert(id).next();
    expect(first).toMatchObject({ kind: 'item', item: { picture: { isInterlaced: true } } });
    expect(provider.requests.length).toBe(length);
  },
);

test('texts come with the film, by its clock', TIMEOUT, async () => {
  const { provider, open, convertAll } = await startTestConverter();
  await provider.streams.prepare('Matroska with everything');
  const { id } = await open(provider.addressOf('Matroska with everything'));
  const texts = async (subtitles: number) =>
    (await convertAll(id, { from: 101, subtitles })).cues.slice(0, 2);
  const at = (start: number, text: string) => ({
    start: expect.closeTo(start, 0),
    end: expect.closeTo(start + 5, 0),
    text,
  });
  expect(await texts(0)).toEqual([at(100, 'English subtitle 1:40'), at(105, 'English subtitle 1:45')]);
  expect(await texts(1)).toEqual([
    at(100, '<i>Deutscher Untertitel</i> 1:40'),
    at(105, '<i>Deutscher Untertitel</i> 1:45'),
  ]);
});

test(
  'a film in pieces is whole where its clock begins anew, and the texts beside it are in time',
  TIMEOUT,
  async () => {
    const { provider, open, convertAll } = await startTestConverter();
    await provider.streams.prepare('HLS film of two fields a frame');
    const { id } = await open(provider.addressOf('HLS film of two fields a frame'));
    for (const from of [0, 44]) {
      const { media, cues, isWhole } = await convertAll(id, { from, subtitles: 1, leavesFields: true });
      expect([look(media)[0], isWhole]).toEqual([`h264 1920 1080 ${from} s`, true]);
      expect(Number(probe(media, 'duration')[0]) - 10).toBeCloseTo(60, 0);
      const texts = Array.from({ length: (60 - from) / 4 }, (_, index) => {
        const start = from + index * 4;
        return { start, end: start + 4, text: `Deutsch 0:${`${start}`.padStart(2, '0')}` };
      });
      expect(cues).toEqual(texts);
    }
  },
);

test.each<[string, StreamName, boolean]>([
  ['late', 'Two fields a frame', true],
  ['late in pieces, too', 'HLS of two fields a frame', true],
  ['never late in a film, which would be asked for again', 'Film of two fields a frame', false],
])('on a weak computer, the first picture is %s', TIMEOUT, async (_, name, isLate) => {
  const slow = createSlowConverter();
  onTestFinished(slow.remove);
  const { provider, open, convert, leavePage } = await slow.foundBy(() => startTestConverter());
  await provider.streams.prepare(name);
  const { id } = await open(provider.addressOf(name));
  const isToldLate = async () => {
    for await (const { kind } of convert(id)) if (kind === 'late' || kind === 'media') return kind === 'late';
  };
  const start = performance.now();
  const news = await Promise.race([isToldLate().catch(() => false), wait(isLate ? 60_000 : 8000, false)]);
  expect(news ?? false).toBe(isLate);
  // Longer than anybody would wait who only looks at the clock.
  expect(performance.now() - start).toBeGreaterThan(3000);
  leavePage();
  await vi.waitUntil(() => !slow.isRunning());
});

test('the first picture is not late where the provider is', TIMEOUT, async () => {
  const { provider, open, convert } = await startTestConverter();
  await provider.streams.prepare('HLS of two fields a frame');
  const { id } = await open(provider.addressOf('HLS of two fields a frame'));
  holdWatches();
  const until = vi.fn(async () => void vi.advanceTimersByTime(10_000));
  provider.misbehave({ match: '/media/', until });
  expect(await hearOf(convert(id))).toEqual(['item', 'media']);
  expect(until).toHaveBeenCalled();
});

test('one process runs for each playback, and ends with it', TIMEOUT, async () => {
  const { provider, open, page, convert, relay, leavePage } = await startTestConverter();
  await provider.streams.prepare('HEVC and AC-3', 'Matroska with everything');
  provider.streams.account.connectionLimit = 1;
  const begin = async (id: string) => {
    const parts = convert(id);
    for await (const { kind } of { [Symbol.asyncIterator]: () => ({ next: () => parts.next() }) })
      if (kind === 'media') break;
    return parts;
  };
  for (const name of ['HEVC and AC-3', 'Matroska with everything'] as const) {
    const { id } = await open(provider.addressOf(name));
    const first = await begin(id);
    const [old] = converters();
    const second = await begin(id);
    expect(converters()).toEqual([expect.not.toSatisfy((pid) => pid === old)]);
    await expect(first.next()).resolves.toBeDefined();
    await second.return(undefined);
    await untilNoneRuns();

    await begin(id);
    await page.close(id);
    await untilNoneRuns();
  }
  await begin((await open(provider.addressOf('HEVC and AC-3'))).id);
  leavePage();
  await untilNoneRuns();
  await relay.close();
});

test('a host that is killed leaves no converter behind', TIMEOUT, async () => {
  const { provider } = await startTestConverter();
  await provider.streams.prepare('HEVC and AC-3', 'Matroska with everything');
  for (const name of ['HEVC and AC-3', 'Matroska with everything'] as const) {
    const command = ['tests/runTypeScript.mjs', 'tests/stage/converterHost.ts', provider.addressOf(name)];
    const host = spawn(process.execPath, command, { stdio: ['ignore', 'pipe', 'inherit'] });
    const [address] = await once(host.stdout, 'data');
    const reply = await fetch(`${address}`.trim());
    await reply.body!.getReader().read();
    const [converter] = await vi.waitUntil(() => {
      const running = converters(host.pid);
      return running.length > 0 && running;
    });
    host.kill('SIGKILL');
    const hasEnded = () => running().every(({ pid }) => pid !== converter);
    await vi.waitUntil(hasEnded, { interval: 20 });
  }
});

/** Stands in for graphics hardware. */
const plain: GraphicsEncoder = {
  name: 'test',
  device: [],
  upload: 'format=yuv420p',
  arguments: ['-c:v', 'libx264', '-preset', 'ultrafast'],
};

test('the processor takes over where the graphics hardware gives up', TIMEOUT, async () => {
  const absent = { ...plain, arguments: ['-c:v', 'h264_nothing'] };
  expect(await new GraphicsHardware('ffmpeg', [absent, plain]).encoder()).toBe(plain);
  expect(await new GraphicsHardware('ffmpeg', [absent]).encoder()).toBeNull();

  // Takes the picture of the trial, and none of a film.
  const weak = { ...plain, upload: 'format=yuv420p,scale=w=if(eq(iw\\,640)*eq(ih\\,360)\\,640\\,-9):h=360' };
  const hardware = new GraphicsHardware('ffmpeg', [weak]);
  expect(await hardware.encoder()).toBe(weak);
  const { provider, open, convertAll } = await startTestConverter(hardware);
  await provider.streams.prepare('WMV of odd size');
  const { id } = await open(provider.addressOf('WMV of odd size'));
  const { media, isWhole } = await convertAll(id, { usesGraphicsHardware: true });
  expect([look(media)[0], isWhole]).toEqual(['h264 638 358 0 s', true]);
  expect(await hardware.encoder()).toBeNull();
});

test('a graphics driver that takes its time does not make the first picture late', TIMEOUT, async () => {
  const hardware = new GraphicsHardware('ffmpeg', []);
  const { provider, open, convert } = await startTestConverter(hardware);
  await provider.streams.prepare('Two fields a frame');
  const { id } = await open(provider.addressOf('Two fields a frame'));
  holdWatches();
  vi.spyOn(hardware, 'encoder').mockImplementation(async () => {
    vi.advanceTimersByTime(10_000);
    return null;
  });
  expect(await hearOf(convert(id, { usesGraphicsHardware: true }))).toEqual(['item', 'media']);
});

test('a source that fails is not put down to the graphics hardware', TIMEOUT, async () => {
  const hardware = new GraphicsHardware('ffmpeg', [plain]);
  const { provider, open, relay, convertAll } = await startTestConverter(hardware);
  await provider.streams.prepare('HEVC of 8 seconds');
  const { id } = await open(provider.addressOf('HEVC of 8 seconds'));
  const convert = () => convertAll(id, { usesGraphicsHardware: true });
  expect(await convert()).toMatchObject({ isWhole: true });
  const address = await startTestServer((_, response) => response.writeHead(404).end());
  vi.spyOn(relay.source(id)!, 'letIn').mockResolvedValue({
    address,
    environment: {},
    times: new PieceTimes(),
    end() {},
  });
  expect(await convert()).toMatchObject({ isWhole: false });
  expect(await hardware.encoder()).toBe(plain);
});

test('a film survives a lost connection, and has no end where it breaks off for good', TIMEOUT, async () => {
  const { provider, open, page, convertAll } = await startTestConverter();
  await provider.streams.prepare('MP4 of 8 seconds');
  const film = Buffer.from(await (await fetch(provider.addressOf('MP4 of 8 seconds'))).arrayBuffer());
  const half = film.length >> 1;
  let breaks = 0;
  const address = await startTestServer(({ headers }, response) => {
    const from = Number(/bytes=(\d+)/.exec(headers.range ?? '')?.[1] ?? 0);
    const range = `bytes ${from}-${film.length - 1}/${film.length}`;
    response.writeHead(206, { 'Content-Length': film.length - from, 'Content-Range': range });
    if (from > half || breaks === 0) response.end(film.subarray(from));
    else response.write(film.subarray(from, half), () => response.destroy());
    if (from <= half) breaks = Math.max(0, breaks - 1);
  });
  const { id } = await open(address);
  const whole = await convertAll(id);
  expect(whole.isWhole).toBe(true);
  breaks = 1;
  // What was read of the first one is not asked for again.
  const { id: broken } = await open(`${address}/broken`);
  expect(await convertAll(broken)).toMatchObject({ isWhole: true, media: { length: whole.media.length } });
  breaks = Number.POSITIVE_INFINITY;
  const { id: lost } = await open(`${address}/another`);
  const rest = await convertAll(lost);
  expect([rest.isWhole, rest.media.length > whole.media.length / 3]).toEqual([false, true]);
  expect(await page.lastFailure(lost)).toEqual({ code: 'unreachable' });
});

test('a place without picture and sound is the end of a film only in its last seconds', TIMEOUT, async () => {
  const { provider, open, convertAll } = await startTestConverter();
  await provider.streams.prepare('HEVC of 8 seconds');
  const film = Buffer.from(await (await fetch(provider.addressOf('HEVC of 8 seconds'))).arrayBuffer());
  const half = film.subarray(0, film.length >> 1);
  const address = await startTestServer(({ headers }, response) => {
    const from = Number(/bytes=(\d+)/.exec(headers.range ?? '')?.[1] ?? 0);
    const range = `bytes ${from}-${half.length - 1}/${half.length}`;
    response.writeHead(206, { 'Content-Range': range }).end(half.subarray(from));
  });
  const { id } = await open(address);
  const isWhole = async (from: number) => (await convertAll(id, { from })).isWhole;
  expect([await isWhole(5.5), await isWhole(7)]).toEqual([false, true]);
});

test('what the converter finds no track in is no media', TIMEOUT, async () => {
  const { open, page, convertAll } = await startTestConverter();
  const address = await startTestServer((_, response) =>
    response.end(`RIFF\0\0\0\0AVI ${'nothing'.repeat(1000)}`),
  );
  const { id } = await open(address);
  expect(await convertAll(id)).toMatchObject({ isWhole: false });
  expect(await page.lastFailure(id)).toEqual({ code: 'noMedia' });
});
