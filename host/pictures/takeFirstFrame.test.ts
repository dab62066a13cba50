import { spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, chromium } from 'playwright';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { MOVING_AVIF } from '../../tests/provider/hostilePictures';
import { findChromium } from '../findChromium.mjs';
import { findConverter } from '../media/convert/findConverter.mjs';
import { takeFirstFrame } from './takeFirstFrame';

const FRAMES =
  'color=red:s=300x200:d=1:r=1[a];color=blue:s=300x200:d=1:r=1[b];[a][b]concat,format=rgba,pad=300:240:0:40:black@0';

const folder = mkdtempSync(join(tmpdir(), 'velmora-frames-'));
afterAll(() => rmSync(folder, { recursive: true }));

/** Red at first, then blue, below a clear edge. */
function encode(...format: string[]): Buffer {
  const file = join(folder, 'moving');
  const input = ['-v', 'error', '-y', '-f', 'lavfi', '-i', FRAMES];
  const { stderr } = spawnSync(findConverter()?.ffmpeg ?? '', [...input, ...format, file]);
  expect(String(stderr)).toBe('');
  return readFileSync(file);
}

let browser: Browser;
beforeAll(async () => {
  browser = await chromium.launch({ executablePath: findChromium() ?? undefined });
});
afterAll(() => browser.close());

type Look = { sizes: [width: number, height: number]; color: number[] };
const RED = [5, 0, 0];
const WHOLE: Look = { sizes: [300, 240], color: RED };
/** The frames of a WebP leave out what is clear all around. */
const WITHOUT_EDGE: Look = { sizes: [300, 200], color: RED };
const GREY: Look = { sizes: [3_900, 3_900], color: [3, 3, 3] };

test.each<[type: string, picture: Buffer, moving: Look, still: Look]>([
  ['image/gif', encode('-f', 'gif'), WHOLE, WHOLE],
  ['image/png', encode('-f', 'apng'), WHOLE, WHOLE],
  ['image/webp', encode('-f', 'webp', '-c:v', 'libwebp_anim', '-lossless', '1'), WHOLE, WITHOUT_EDGE],
  ['image/webp', encode('-f', 'webp', '-c:v', 'libwebp_anim', '-lossless', '0'), WHOLE, WITHOUT_EDGE],
  ['image/avif', MOVING_AVIF, GREY, GREY],
])('of a moving %s the first frame stands still', async (type, picture, moving, still) => {
  const page = await browser.newPage();
  await page.route('**', (route) => route.fulfill({ contentType: 'text/html', body: '' }));
  await page.goto('http://localhost/');
  const look = (bytes: Buffer | null) =>
    page.evaluate(
      async ({ type, base64 }) => {
        const data = await (await fetch(`data:${type};base64,${base64}`)).arrayBuffer();
        const decoder = new ImageDecoder({ type, data });
        await decoder.completed;
        const { image } = await decoder.decode();
        const canvas = new OffscreenCanvas(1, 1).getContext('2d');
        canvas?.drawImage(image, -image.displayWidth / 2, -image.displayHeight / 2);
        return {
          frames: decoder.tracks.selectedTrack?.frameCount,
          sizes: [image.displayWidth, image.displayHeight],
          color: Array.from(canvas?.getImageData(0, 0, 1, 1).data ?? [])
            .slice(0, 3)
            .map((value) => Math.round(value / 50)),
        };
      },
      { type, base64: bytes?.toString('base64') ?? '' },
    );
  expect(await look(picture)).toEqual({ frames: 2, ...moving });
  expect(await look(takeFirstFrame(picture))).toEqual({ frames: 1, ...still });
  await page.close();
});
