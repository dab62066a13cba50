import type { IncomingMessage, ServerResponse } from 'node:http';
import type { ConvertedItem } from '../../../src/native/playerKit/ConvertedItem';
import { readConversionAddress } from '../../../src/native/playerKit/conversionAddress';
import { MediaError } from '../MediaError';
import type { RelaySource, RelaySources } from '../RelaySource';
import { Conversion } from './Conversion';
import { ConversionAnswer } from './ConversionAnswer';
import { findConverter } from './findConverter.mjs';
import { GraphicsHardware } from './GraphicsHardware';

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
  const playbacks = new WeakMap<RelaySource, Playback>();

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
    playback.ended = playback.ended.then(async () => {
      const conversion = new Conversion({ ...programs, hardware }, source, wish, parts, playback.item);
      try {
        await conversion.run();
      } catch (error) {
        // Everything else only says that the player has gone.
        if (error instanceof MediaError && !source.failures.last) source.failures.note(error);
      }
      playback.item = conversion.item;
    });
    await playback.ended;
    response.end();
  }

  return { answer };
}
