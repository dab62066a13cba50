import type { Page } from 'playwright';
import { BAR } from '../media/drawPicture';
import { BEEP_FACTOR, TRACK_TONES } from '../media/encode';
import { markOf, readStrip, STRIP_BLOCKS, STRIP_SHARE } from '../media/pictureStrip';
import { SUBTITLE_PAPER } from '../media/pictureSubtitles';
import { CHANNELS_TO_TRY, FILMS_TO_TRY } from '../media/streamsToTry';

export interface Sight {
  /** Of the stream, if the viewer knows it. */
  title: string | undefined;
  /** Of a film, or of the minute for live television. */
  second: number;
  /** Subtitles that are part of the picture. */
  subtitles: keyof typeof SUBTITLE_PAPER | undefined;
}

export interface Sound {
  /** In decibels below full level. The provider's tones have about −25; silence has −100. */
  level: number;
  /** In hertz: `TRACK_TONES` has that of each audio track. */
  tone: number;
}

/** Where picture subtitles show nothing but their paper, as shares of the picture. */
const PAPER_SPOT = { x: 0.5, y: 304 / 360 };
const SILENCE = -100;

/** A person in front of the screen, who reads what the provider's pictures say and hears its tones. */
export class Viewer {
  readonly #page: Page;
  readonly #titles: readonly string[];

  /** The viewer knows the streams to try, and these titles besides. */
  constructor(page: Page, titles: readonly string[] = []) {
    this.#page = page;
    this.#titles = [...Object.keys(CHANNELS_TO_TRY), ...Object.keys(FILMS_TO_TRY), ...titles];
  }

  /** Null while the screen shows no picture of the provider. */
  async look(): Promise<Sight | null> {
    const spots = Array.from({ length: STRIP_BLOCKS }, (_, block) => ({
      x: (block + 0.5) / STRIP_BLOCKS,
      y: STRIP_SHARE / 2,
    }));
    const colours = await this.#page.evaluate(readColours, [...spots, PAPER_SPOT]);
    const paper = colours?.pop();
    const strip = readStrip((colours ?? []).map(([red, green, blue]) => (red + green + blue) / 3));
    if (!strip || !paper) return null;
    return {
      title: this.#titles.find((title) => markOf(title) === strip.mark),
      second: strip.second,
      subtitles: (['pgs', 'dvb'] as const).find((kind) => isNear(paper, SUBTITLE_PAPER[kind])),
    };
  }

  /** Of the picture, its width to its height. */
  shape(): Promise<number> {
    return this.#page.evaluate(measure);
  }

  /** By how many dots the ends of neighbouring lines of the running bar differ at most. */
  combs(): Promise<number> {
    return this.#page.evaluate(compareLines, BAR);
  }

  /** Whether the picture changes within a few frames. */
  isMoving(): Promise<boolean> {
    return this.#page.evaluate(watch);
  }

  /** What can be heard just now, whatever the volume. */
  async listen(): Promise<Sound> {
    return (await this.#page.evaluate(hear)) ?? { level: SILENCE, tone: 0 };
  }

  /** Seconds by which the beep of a second is heard after its picture is seen; negative where it comes first. */
  soundDelay(): Promise<number> {
    return this.#page.evaluate(compare, {
      blocks: STRIP_BLOCKS,
      share: STRIP_SHARE,
      tone: TRACK_TONES[0] * BEEP_FACTOR,
    });
  }
}

/** Compares what a picture shows with a colour of the subtitles' palette. */
function isNear(shown: readonly number[], [y, cr, cb]: readonly [number, number, number]): boolean {
  const light = 1.164 * (y - 16);
  const expected = [
    light + 1.596 * (cr - 128),
    light - 0.813 * (cr - 128) - 0.391 * (cb - 128),
    light + 2.018 * (cb - 128),
  ];
  return expected.every((value, part) => Math.abs(Math.max(0, Math.min(255, value)) - shown[part]!) < 50);
}

// What follows runs in the page, each function by itself.

function readColours(spots: { x: number; y: number }[]): [number, number, number][] | null {
  const video = [...document.querySelectorAll('video')].find(({ readyState }) => readyState >= 2);
  if (!video?.videoWidth) return null;
  const canvas = new OffscreenCanvas(video.videoWidth, video.videoHeight);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  context?.drawImage(video, 0, 0);
  return spots.map(({ x, y }) => {
    const dot = context?.getImageData(Math.floor(x * canvas.width), Math.floor(y * canvas.height), 1, 1).data;
    return [dot?.[0] ?? 0, dot?.[1] ?? 0, dot?.[2] ?? 0];
  });
}

function measure(): number {
  const video = [...document.querySelectorAll('video')].find(({ readyState }) => readyState >= 2);
  return (video?.videoWidth ?? 0) / (video?.videoHeight || 1);
}

function compareLines(bar: { top: number; height: number }): number {
  const video = [...document.querySelectorAll('video')].find(({ readyState }) => readyState >= 2)!;
  const { videoWidth: width, videoHeight: height } = video;
  const context = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  context.drawImage(video, 0, 0);
  // Its first and last lines may be mixed with what lies around.
  const lines = Math.floor(height * bar.height) - 8;
  const { data } = context.getImageData(0, Math.ceil(height * bar.top) + 4, width, lines);
  const ends = Array.from({ length: lines }, (_, line) => {
    const dots = data.subarray(line * width * 4, (line + 1) * width * 4);
    return dots.findIndex((_value, at) => at % 4 === 0 && Math.min(...dots.subarray(at, at + 3)) > 200) / 4;
  });
  return Math.max(...ends.slice(1).map((end, line) => Math.abs(end - ends[line]!)));
}

async function watch(): Promise<boolean> {
  const video = [...document.querySelectorAll('video')].find(({ readyState }) => readyState >= 2);
  const canvas = new OffscreenCanvas(160, 90);
  const context = canvas.getContext('2d', { willReadFrequently: true });
  if (!video || !context) return false;
  const look = () => {
    context.drawImage(video, 0, 0, canvas.width, canvas.height);
    return context.getImageData(0, 0, canvas.width, canvas.height).data;
  };
  const before = look();
  await new Promise((resolve) => setTimeout(resolve, 250));
  return look().some((value, index) => Math.abs(value - before[index]!) > 40);
}

async function hear(): Promise<Sound | null> {
  const elements = [...document.querySelectorAll<HTMLMediaElement>('video, audio')];
  const element = elements.find(({ paused, readyState }) => !paused && readyState >= 2);
  const stream = (element as { captureStream?(): MediaStream } | undefined)?.captureStream?.();
  if (!stream?.getAudioTracks().length) return null;
  const context = new AudioContext();
  await context.resume();
  const analyser = new AnalyserNode(context, { fftSize: 8192, smoothingTimeConstant: 0 });
  context.createMediaStreamSource(stream).connect(analyser);
  await new Promise((resolve) => setTimeout(resolve, 300));
  const wave = new Float32Array(analyser.fftSize);
  const spectrum = new Float32Array(analyser.frequencyBinCount);
  analyser.getFloatTimeDomainData(wave);
  analyser.getFloatFrequencyData(spectrum);
  await context.close();
  const power = wave.reduce((sum, value) => sum + value * value, 0) / wave.length;
  return {
    level: Math.round(Math.max(-100, 10 * Math.log10(power))),
    tone: Math.round((spectrum.indexOf(Math.max(...spectrum)) * context.sampleRate) / analyser.fftSize),
  };
}

async function compare(marks: { blocks: number; share: number; tone: number }): Promise<number> {
  const video = [...document.querySelectorAll('video')].find(({ readyState }) => readyState >= 2)!;
  const stream = (video as unknown as { captureStream(): MediaStream }).captureStream();
  const context = new AudioContext();
  await context.resume();
  const analyser = new AnalyserNode(context, { fftSize: 512, smoothingTimeConstant: 0 });
  context.createMediaStreamSource(stream).connect(analyser);
  const spectrum = new Float32Array(analyser.frequencyBinCount);
  const hearsBeep = () => {
    analyser.getFloatFrequencyData(spectrum);
    return spectrum[Math.round((marks.tone * analyser.fftSize) / context.sampleRate)]! > -50;
  };
  const strip = new OffscreenCanvas(marks.blocks, 1).getContext('2d', { willReadFrequently: true })!;
  const readStrip = () => {
    const { videoWidth, videoHeight } = video;
    strip.drawImage(video, 0, 0, videoWidth, videoHeight * marks.share, 0, 0, marks.blocks, 1);
    return strip
      .getImageData(0, 0, marks.blocks, 1)
      .data.map((value) => Number(value > 120))
      .join('');
  };
  const seen: number[] = [];
  const heard: number[] = [];
  // On a busy machine, some beeps are not heard: the next one would be a second late.
  const delays = () =>
    seen.flatMap((at) => heard.map((beep) => beep - at).filter((delay) => Math.abs(delay) < 0.5));
  let shown = readStrip();
  let beeps = true;
  while (delays().length < 5 && seen.length < 40) {
    await new Promise((resolve) => setTimeout(resolve, 5));
    const [lastShown, beeped] = [shown, beeps];
    // To read a picture takes a busy machine longer than to show it.
    const shownAt = video.currentTime;
    shown = readStrip();
    beeps = hearsBeep();
    if (shown !== lastShown) seen.push(shownAt);
    if (beeps && !beeped) heard.push(video.currentTime);
  }
  await context.close();
  // Between two pictures of different sizes, seconds are not whole.
  return delays().sort((a, b) => a - b)[2] ?? Number.NaN;
}
