import { setTimeout as wait } from 'node:timers/promises';
import { END_TOLERANCE_SECONDS } from '../../../src/native/media/endTolerance';
import type { ConversionWish, ConvertedItem, Cue } from '../../../src/native/playerKit/ConvertedItem';
import type { PieceTimes } from '../hls/PieceTimes';
import { picturesOf } from '../hls/picturesOf';
import type { PipedStream, RelaySource } from '../RelaySource';
import type { ConversionAnswer } from './ConversionAnswer';
import { CueReader } from './CueReader';
import { describeStream } from './describeStream';
import { FragmentReader, isHead } from './FragmentReader';
import type { GraphicsHardware } from './GraphicsHardware';
import type { GraphicsEncoder } from './graphicsEncoders';
import { isPiped, lookAtItem } from './lookAtItem';
import { isForHardware, PIPED, planConversion } from './planConversion';
import { readDescription } from './readDescription';
import { readInputReport } from './readInputReport';
import { type ConverterEnd, type ConverterRun, runConverter } from './runConverter';
import { ShapeFollower } from './ShapeFollower';

export interface ConversionTools {
  ffmpeg: string;
  ffprobe: string;
  hardware: GraphicsHardware;
}

/** A computer that makes pictures in time, be it but small ones, has the first one sooner. */
const LATE_MS = 3000;
const LOOK_MS = 100;
/** For the last texts, which may still be on their way when the pictures have ended. */
const TEXTS_MS = 3000;

/** Converts a source from one place on, to its end or until the player goes. */
export class Conversion {
  readonly #tools: ConversionTools;
  readonly #source: RelaySource;
  readonly #wish: ConversionWish;
  readonly #answer: ConversionAnswer;
  #hasMedia = false;
  #triesHardware = false;
  /** Opened and not read yet. */
  #input: PipedStream | null = null;
  /** Null until somebody has looked. */
  item: ConvertedItem | null;

  constructor(
    tools: ConversionTools,
    source: RelaySource,
    wish: ConversionWish,
    answer: ConversionAnswer,
    item: ConvertedItem | null,
  ) {
    this.#tools = tools;
    this.#source = source;
    this.#wish = wish;
    this.#answer = answer;
    this.item = item;
  }

  /** Rejects with a MediaError where there is nothing to convert, and otherwise when the player has gone. */
  async run(): Promise<void> {
    // It takes a weak computer a moment, in which the channel is on its way.
    if (this.#wish.usesGraphicsHardware && this.#source.media.isLive) void this.#tools.hardware.encoder();
    const watch = this.#source.media.isLive ? this.#watchBeginning() : undefined;
    try {
      await this.#run();
    } finally {
      clearInterval(watch);
    }
  }

  /**
   * Tells the player when the first picture is late. What the provider has yet to send says nothing of this computer, and a
   * graphics driver wakes up but once.
   */
  #watchBeginning(): NodeJS.Timeout {
    let passedMs = 0;
    const watch = setInterval(() => {
      if (!this.#source.isWaiting && !this.#triesHardware) passedMs += LOOK_MS;
      // The player has to know first what it waits for.
      const isLate = passedMs >= LATE_MS && this.item !== null;
      if (isLate || this.#hasMedia) clearInterval(watch);
      if (isLate && !this.#hasMedia) this.#answer.send('late', '').catch(() => {});
    }, LOOK_MS);
    return watch;
  }

  async #run(): Promise<void> {
    let end = this.item ? null : await this.#convertAtSight();
    if (!end?.hasWritten) {
      // A recording is described by whoever reads it.
      if (!this.item && isPiped(this.#source)) this.#input = await this.#openInput();
      try {
        this.item ??= await lookAtItem(this.#source, this.#tools.ffprobe);
        await this.#tellItem(this.item);
        end = await this.#convert(this.item);
      } finally {
        this.#input?.destroy();
      }
    }
    // Where the converter finds nothing, it ends as if that were all.
    const isEnd = this.#hasMedia || this.#wish.from >= this.item!.duration - END_TOLERANCE_SECONDS;
    if (end.isWhole && isEnd) await this.#answer.send('end', '');
  }

  /**
   * Begins with what the relay has seen of a film, and lets the converter itself tell the rest: a look at it before
   * would cost a process and a connection more. Writes nothing where the rest asks for another command.
   */
  async #convertAtSight(): Promise<ConverterEnd | null> {
    const { form } = this.#source.media;
    const seen = describeStream(this.#source.media);
    const isLookedAt = isPiped(this.#source) || form === 'hls' || form === 'dash';
    if (isLookedAt || !(seen.picture || seen.sounds.length > 0)) return null;
    const encoder = await this.#encoderFor(seen);
    const commandFor = (item: ConvertedItem) => planConversion(item, this.#wish, '', encoder).join(' ');
    return this.#runOnce(seen, encoder, async (report) => {
      this.item = readDescription(readInputReport(report), false);
      if (!this.item || commandFor(this.item) !== commandFor(seen))
        throw new Error('There is more to the film');
      await this.#tellItem(this.item);
    });
  }

  async #convert(item: ConvertedItem): Promise<ConverterEnd> {
    const encoder = await this.#encoderFor(item);
    const end = await this.#runOnce(item, encoder);
    if (!encoder || end.isWhole || end.hasWritten) return end;
    const second = await this.#runOnce(item, null);
    // Otherwise it was the source that failed.
    if (second.hasWritten) this.#tools.hardware.giveUp();
    return second;
  }

  async #encoderFor(item: ConvertedItem): Promise<GraphicsEncoder | null> {
    if (!isForHardware(item, this.#wish)) return null;
    this.#triesHardware = true;
    const encoder = await this.#tools.hardware.encoder();
    this.#triesHardware = false;
    return encoder;
  }

  /** @param report of the converter, which tells where it has begun */
  async #tellSideTexts(item: ConvertedItem, times: PieceTimes, report: string, signal: AbortSignal) {
    const track = item.subtitles.find(({ number }) => number === this.#wish.subtitles);
    if (!track?.isBeside) return;
    const begun = Number(readInputReport(report).format?.start_time ?? 0);
    const pictures = picturesOf(times, { ...item, from: this.#wish.from, begun });
    const cues = this.#source.readSideTexts(track.number, pictures, signal);
    if (cues) for await (const cue of cues) await this.#tellCue(cue);
  }

  #tellCue(cue: Cue): Promise<void> {
    return this.#answer.send('cue', JSON.stringify(cue));
  }

  #openInput(): Promise<PipedStream> {
    return this.#source.stream(this.#wish.from, this.#answer.signal);
  }

  #tellItem(item: ConvertedItem): Promise<void> {
    return this.#answer.send('item', JSON.stringify(item));
  }

  async #runOnce(
    item: ConvertedItem,
    encoder: GraphicsEncoder | null,
    onInput?: ConverterRun['onInput'],
  ): Promise<ConverterEnd> {
    const input = isPiped(this.#source) ? (this.#input ?? (await this.#openInput())) : undefined;
    this.#input = null;
    const access = input ? undefined : await this.#source.letIn();
    const media = new FragmentReader();
    const shapes = new ShapeFollower();
    const wish = { ...this.#wish, ...(input && { from: input.from }) };
    const cues = new CueReader();
    const end = new AbortController();
    let sideTexts: Promise<void> | undefined;
    try {
      const result = await runConverter({
        program: this.#tools.ffmpeg,
        arguments: planConversion(item, wish, access?.address ?? PIPED, encoder),
        environment: access?.environment,
        input,
        signal: this.#answer.signal,
        onInput: async (report) => {
          await onInput?.(report);
          if (access) sideTexts = this.#tellSideTexts(item, access.times, report, end.signal).catch(() => {});
        },
        onMedia: async (bytes) => {
          for (const part of media.push(bytes)) {
            this.#hasMedia ||= !isHead(part);
            await this.#answer.send('media', shapes.follow(part));
          }
        },
        onText: async (bytes) => {
          for (const cue of cues.push(bytes)) await this.#tellCue(cue);
        },
      });
      if (result.isWhole) await Promise.race([sideTexts, wait(TEXTS_MS, undefined, { ref: false })]);
      return result;
    } finally {
      end.abort();
      access?.end();
    }
  }
}
