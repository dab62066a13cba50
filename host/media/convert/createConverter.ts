import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ConversionWish, ConvertedItem } from '../../../src/native/playerKit/ConvertedItem';
import { readConversionAddress } from '../../../src/native/playerKit/conversionAddress';
import { MediaError } from '../MediaError';
import type { RelaySource, RelaySources } from '../RelaySource';
import { ConversionAnswer } from './ConversionAnswer';
import { CueReader } from './CueReader';
import { describeStream } from './describeStream';
import { findConverter } from './findConverter.mjs';
import { GraphicsHardware } from './GraphicsHardware';
import type { GraphicsEncoder } from './graphicsEncoders';
import { isPiped, lookAtItem } from './lookAtItem';
import { PIPED, planConversion } from './planConversion';
import { readDescription } from './readDescription';
import { readInputReport } from './readInputReport';
import { type ConverterEnd, type ConverterRun, runConverter } from './runConverter';

/** What is known of a source for as long as it is open. */
interface Playback {
  item: ConvertedItem | null;
  /** Ends the process that runs for it. */
  stop(): void;
  ended: Promise<void>;
}

/** Turns what browsers do not decode into what they do, with one process for each playback. */
export function createConverter(
  sources: RelaySources,
  programs = findConverter(),
  hardware = new GraphicsHardware(programs?.ffmpeg ?? ''),
) {
  const { ffmpeg = '', ffprobe = '' } = programs ?? {};
  const playbacks = new WeakMap<RelaySource, Playback>();

  async function convert(
    source: RelaySource,
    playback: Playback,
    wish: ConversionWish,
    answer: ConversionAnswer,
  ): Promise<void> {
    const encoder = wish.usesGraphicsHardware ? await hardware.encoder() : null;
    let end = playback.item ? null : await convertAtSight(source, playback, wish, answer, encoder);
    if (!end?.hasWritten) {
      playback.item ??= await lookAtItem(source, ffprobe);
      await answer.send('item', JSON.stringify(playback.item));
      end = await runOnce(source, playback.item, wish, answer, encoder);
      if (encoder && !end.isWhole && !end.hasWritten) {
        hardware.giveUp();
        end = await runOnce(source, playback.item, wish, answer, null);
      }
    }
    if (end.isWhole) await answer.send('end', '');
  }

  /**
   * Begins with what the relay has seen of a film, and lets the converter itself tell the rest: a look at it before
   * would cost a process and a connection more. Writes nothing where the rest asks for another command.
   */
  async function convertAtSight(
    source: RelaySource,
    playback: Playback,
    wish: ConversionWish,
    answer: ConversionAnswer,
    encoder: GraphicsEncoder | null,
  ): Promise<ConverterEnd | null> {
    const { form, isLive } = source.media;
    const seen = describeStream(source.media);
    if (isLive || form === 'hls' || form === 'dash' || !(seen.picture || seen.sounds.length > 0)) return null;
    const commandFor = (item: ConvertedItem) => planConversion(item, wish, '', encoder).join(' ');
    return runOnce(source, seen, wish, answer, encoder, async (report) => {
      const item = readDescription(readInputReport(report), false);
      playback.item = item;
      if (!item || commandFor(item) !== commandFor(seen)) throw new Error('There is more to the film');
      await answer.send('item', JSON.stringify(item));
    });
  }

  async function runOnce(
    source: RelaySource,
    item: ConvertedItem,
    wish: ConversionWish,
    answer: ConversionAnswer,
    encoder: GraphicsEncoder | null,
    onInput?: ConverterRun['onInput'],
  ): Promise<ConverterEnd> {
    const input = isPiped(source) ? await source.stream() : undefined;
    const access = input ? undefined : await source.letIn();
    const cues = new CueReader();
    try {
      return await runConverter({
        program: ffmpeg,
        arguments: planConversion(item, wish, access?.address ?? PIPED, encoder),
        environment: access?.environment,
        input,
        signal: answer.signal,
        onInput,
        onMedia: (bytes) => answer.send('media', bytes),
        async onText(bytes) {
          for (const cue of cues.push(bytes)) await answer.send('cue', JSON.stringify(cue));
        },
      });
    } finally {
      access?.end();
    }
  }

  /** Answers below `CONVERSION_FOLDER` with the parts of a conversion. One that breaks off has no last part. */
  async function answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { id, wish } = readConversionAddress(request.url ?? '');
    const source = sources.source(id);
    if (!source || !programs) {
      response.writeHead(404).end();
      return;
    }
    const end = new AbortController();
    const stop = () => end.abort();
    response.once('close', stop);
    if (response.destroyed) return;
    const parts = new ConversionAnswer(response, AbortSignal.any([end.signal, source.ended]));

    const playback = playbacks.get(source) ?? { item: null, stop, ended: Promise.resolve() };
    playbacks.set(source, playback);
    if (playback.stop !== stop) playback.stop();
    playback.stop = stop;
    // The connection of the last conversion has to be free.
    playback.ended = playback.ended
      .then(() => convert(source, playback, wish, parts))
      .catch((error) => {
        // Everything else only says that the player has gone.
        if (error instanceof MediaError && !source.lastFailure) source.fail(error);
      });
    await playback.ended;
    response.end();
  }

  return { answer };
}
