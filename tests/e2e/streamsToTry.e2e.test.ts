/*
 * Checks the test tools themselves: that the prepared streams can be played by common players, and
 * that the viewer reads title, second, subtitles, movement and sound correctly from a page. play
 * opens a page at the provider, loads one player into it and returns the page with a viewer. The
 * tests then poll the viewer, since play does not wait for the first picture. Where the app's own
 * tests fail and these pass, the streams and the viewer are less likely to be the cause.
 */
import { execFile } from 'node:child_process';
import { resolve } from 'node:path';
import { promisify } from 'node:util';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { findChromium } from '../../host/findChromium.mjs';
import { TRACK_TONES } from '../media/encode';
import type { StreamName } from '../media/streamsToTry';
import { type ProviderServer, startProviderServer } from '../provider/startProviderServer';
import { Viewer } from './Viewer';

/** How a bare page plays a stream: the script that it loads, and what it runs with the video and the address. */
const PLAYERS = {
  element: { run: 'video.src = address' },
  'hls.js': {
    script: 'hls.js/dist/hls.min.js',
    run: 'player = new Hls(); player.loadSource(address); player.attachMedia(video)',
  },
  'mpegts.js': {
    script: 'mpegts.js/dist/mpegts.js',
    run: `player = mpegts.createPlayer({ type: 'mpegts', isLive: true, url: address });
      player.attachMediaElement(video); player.load()`,
  },
  shaka: {
    script: 'shaka-player/dist/shaka-player.compiled.js',
    run: 'player = new shaka.Player(); player.attach(video).then(() => player.load(address))',
  },
} as const;

let browser: Browser;
let provider: ProviderServer;
beforeAll(async () => {
  // When no Chromium is found, undefined leaves the choice to Playwright, which then takes its
  // own.
  [browser, provider] = await Promise.all([
    chromium.launch({ executablePath: findChromium() ?? undefined }),
    // Bare pages do not wait until an account is free.
    startProviderServer({ hasStreamsToTry: true, account: {} }),
  ]);
  await provider.streams.prepare('MP4', 'Transport stream', 'HLS in three qualities', 'DASH film');
  await provider.streams.prepare('Radio as MP3', 'Matroska with everything');
}, 600_000);
afterAll(() => Promise.all([browser.close(), provider.close()]));

/** A page of the provider's own, for a browser lets nobody else read the pictures. */
async function play(address: string, how: keyof typeof PLAYERS) {
  const page = await browser.newPage();
  onTestFinished(() => page.close());
  // setContent replaces the document but keeps its origin, so the page has to visit the provider
  // first.
  await page.goto(provider.origin);
  await page.setContent('<video autoplay></video>');
  // The wider type lets script be asked for, which the entry for the bare element does not have.
  const player: { script?: string; run: string } = PLAYERS[how];
  if (player.script) await page.addScriptTag({ path: resolve('node_modules', player.script) });
  // The names are assigned without a declaration and so become globals of the page; later steps
  // use video and player by name. The closing null is the result, because Playwright would
  // otherwise try to hand back the player or wait for a promise.
  await page.evaluate(
    `video = document.querySelector('video'); address = ${JSON.stringify(address)}; ${player.run}; null`,
  );
  return { page, viewer: new Viewer(page) };
}

/**
 * A matcher for use inside toMatchObject and toEqual: a tone counts as heard when it is less than
 * 10 away.
 */
const near = (tone: number) => expect.toSatisfy((heard: number) => Math.abs(heard - tone) < 10);

test.each<[StreamName, keyof typeof PLAYERS]>([
  ['MP4', 'element'],
  ['Transport stream', 'mpegts.js'],
  ['HLS in three qualities', 'hls.js'],
  ['DASH film', 'shaka'],
])('"%s" moves and sounds in a bare page', async (title, how) => {
  const { viewer } = await play(provider.addressOf(title), how);
  await expect.poll(() => viewer.look(), { timeout: 60_000 }).toMatchObject({ title });
  await expect.poll(() => viewer.isMoving()).toBe(true);
  // The sound may start after the picture, so it is polled too. The level keeps silence from
  // passing, and the tone tells that it is the first track.
  await expect
    .poll(() => viewer.listen())
    .toEqual({
      level: expect.toSatisfy((level: number) => level > -30),
      tone: near(TRACK_TONES[0]),
    });
});

// The bare element must fail with a decoding error on this film, which the app's own players are
// expected to play. If a browser learns to play it, this test is the one to tell.
test('a browser does not begin with the pictures of a station', async () => {
  await provider.streams.prepare('Film of a station');
  const { page } = await play(provider.addressOf('Film of a station'), 'element');
  // Until an error is there, the question mark makes this false, and the poll goes on.
  const cannotDecode = 'video.error?.code === MediaError.MEDIA_ERR_DECODE';
  await expect.poll(() => page.evaluate(cannotDecode), { timeout: 60_000 }).toBe(true);
});

test('the viewer knows the second after a seek, and sees and hears a pause', async () => {
  const { page, viewer } = await play(provider.addressOf('MP4'), 'element');
  await expect.poll(() => viewer.isMoving(), { timeout: 60_000 }).toBe(true);
  // Pausing first holds the picture still: at 222.5 the viewer must read 222, however late it
  // looks.
  await page.evaluate('video.pause(); video.currentTime = 222.5');
  await expect.poll(() => viewer.look()).toEqual({ title: 'MP4', second: 222, subtitles: undefined });
  // In a pause the picture stands, and -100 is the level for no sound at all.
  expect([await viewer.isMoving(), (await viewer.listen()).level]).toEqual([false, -100]);
});

test('the viewer hears which audio track plays, also without a picture', async () => {
  const { page, viewer } = await play(provider.addressOf('HLS in three qualities'), 'hls.js');
  await expect.poll(() => viewer.listen(), { timeout: 60_000 }).toMatchObject({ tone: near(TRACK_TONES[0]) });
  // Tracks count from 0 in hls.js, so this is the second one, with the second tone.
  await page.evaluate('player.audioTrack = 1');
  await expect.poll(() => viewer.listen(), { timeout: 60_000 }).toMatchObject({ tone: near(TRACK_TONES[1]) });

  const radio = await play(provider.addressOf('Radio as MP3'), 'element');
  await expect
    .poll(() => radio.viewer.listen(), { timeout: 60_000 })
    .toMatchObject({ tone: near(TRACK_TONES[0]) });
  // A stream without a picture gives null, not an error, while its sound is heard all the same.
  expect(await radio.viewer.look()).toBeNull();
});

test.each([
  ['dvb', 2],
  ['pgs', 3],
])('the viewer sees %s subtitles in the picture', async (subtitles, track) => {
  // Lays the chosen subtitle track over the picture with ffmpeg, for two seconds from second 61,
  // so that the viewer has nothing but pixels to go by. Tracks count from 0. MP4 usually needs to
  // go back in its file to finish the header, which a pipe cannot do, so it is written in
  // fragments. The buffer encoding keeps the bytes whole, and more than 10 MB would make the call
  // fail.
  const { stdout } = await promisify(execFile)(
    'ffmpeg',
    [
      ...['-v', 'error', '-ss', '61', '-i', provider.addressOf('Matroska with everything')],
      ...[
        '-filter_complex',
        `[0:v][0:s:${track}]overlay`,
        '-t',
        '2',
        '-c:v',
        'libx264',
        '-preset',
        'ultrafast',
      ],
      ...['-pix_fmt', 'yuv420p', '-movflags', 'empty_moov+default_base_moof+frag_keyframe', '-f', 'mp4', '-'],
    ],
    { encoding: 'buffer', maxBuffer: 10_000_000 },
  );
  const { viewer } = await play(`data:video/mp4;base64,${stdout.toString('base64')}`, 'element');
  await expect.poll(() => viewer.look(), { timeout: 60_000 }).toMatchObject({ subtitles });
});
