import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ConversionWish, ConvertedItem } from '../../../src/native/playerKit/ConvertedItem';
import { readConversionAddress } from '../../../src/native/playerKit/conversionAddress';
import { MediaError } from '../MediaError';
import type { RelaySource, RelaySources } from '../RelaySource';
import { ConversionAnswer } from './ConversionAnswer';
import { CueReader } from './CueReader';
import { findConverter } from './findConverter.mjs';
import { GraphicsHardware } from './GraphicsHardware';
import type { GraphicsEncoder } from './graphicsEncoders';
import { isPiped, lookAtItem } from './lookAtItem';
import { PIPED, planConversion } from './planConversion';
import { type ConverterEnd, runConverter } from './runConverter';

/** What is known of a source for as long as it is open. */
interface Playback {
  item: Promise<ConvertedItem>;
  /** Ends the process that runs for it. */
  stop(): void;
  ended: Promise<unknown>;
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
    described: Promise<ConvertedItem>,
    wish: ConversionWish,
    answer: ConversionAnswer,
  ): Promise<void> {
    const [item, encoder] = await Promise.all([
      described,
      wish.usesGraphicsHardware ? hardware.encoder() : null,
    ]);
    await answer.send('item', JSON.stringify(item));
    let end = await runOnce(source, item, wish, answer, encoder);
    if (encoder && !end.isWhole && !end.hasWritten) {
      hardware.giveUp();
      end = await runOnce(source, item, wish, answer, null);
    }
    if (end.isWhole) await answer.send('end', '');
  }

  async function runOnce(
    source: RelaySource,
    item: ConvertedItem,
    wish: ConversionWish,
    answer: ConversionAnswer,
    encoder: GraphicsEncoder | null,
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

    const last = playbacks.get(source);
    const item = last?.item ?? lookAtItem(source, ffprobe);
    last?.stop();
    // The connection of the last one has to be free.
    const ended = Promise.resolve(last?.ended)
      .then(() => convert(source, item, wish, parts))
      .catch((error) => {
        // Everything else only says that the player has gone.
        if (error instanceof MediaError && !source.lastFailure) source.fail(error);
      });
    playbacks.set(source, { item, stop, ended });
    await ended;
    response.end();
  }

  return { answer };
}
