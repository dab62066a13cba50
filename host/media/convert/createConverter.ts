import { execFile } from 'node:child_process';
import { once } from 'node:events';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { promisify } from 'node:util';
import type { ConversionWish, ConvertedItem } from '../../../src/native/playerKit/ConvertedItem';
import { readConversionAddress } from '../../../src/native/playerKit/conversionAddress';
import { type ConversionPart, headOf } from '../../../src/native/playerKit/conversionParts';
import { MediaError } from '../MediaError';
import type { RelaySource, RelaySources } from '../RelaySource';
import { CueReader } from './CueReader';
import { describeStream } from './describeStream';
import { findConverter } from './findConverter.mjs';
import { GraphicsHardware } from './GraphicsHardware';
import { inputRules, PIPED, PROBING, planConversion } from './planConversion';
import { readDescription } from './readDescription';
import { type ConverterEnd, runConverter } from './runConverter';

const run = promisify(execFile);

const MOST_DESCRIPTION_BYTES = 16 * 1024 * 1024;

/** Turns what browsers do not decode into what they do, one process for each playback. */
export function createConverter(
  sources: RelaySources,
  programs = findConverter(),
  hardware = new GraphicsHardware(programs?.ffmpeg ?? ''),
) {
  const items = new WeakMap<RelaySource, Promise<ConvertedItem>>();

  function itemOf(source: RelaySource): Promise<ConvertedItem> {
    const known = items.get(source);
    if (known) return known;
    const item = isPiped(source) ? Promise.resolve(describeStream(source.media)) : lookAt(source);
    items.set(source, item);
    item.catch(() => items.delete(source));
    return item;
  }

  async function lookAt(source: RelaySource): Promise<ConvertedItem> {
    const access = await source.letIn();
    const questions = ['-show_streams', '-show_programs', '-show_chapters', '-show_format', '-of', 'json'];
    const input = [...inputRules(access.address), ...PROBING, access.address];
    try {
      const { stdout } = await run(programs!.ffprobe, ['-loglevel', 'quiet', ...questions, ...input], {
        env: { ...process.env, ...access.environment },
        signal: source.ended,
        killSignal: 'SIGKILL',
        maxBuffer: MOST_DESCRIPTION_BYTES,
      });
      const item = readDescription(JSON.parse(stdout), source.media.isLive);
      if (item) return item;
    } catch {
      source.ended.throwIfAborted();
    } finally {
      access.end();
    }
    throw new MediaError('noMedia');
  }

  async function convert(source: RelaySource, wish: ConversionWish, answer: ConversionAnswer): Promise<void> {
    const [item, encoder] = await Promise.all([
      itemOf(source),
      wish.usesGraphicsHardware ? hardware.encoder() : null,
    ]);
    answer.signal.throwIfAborted();
    await answer.send('item', JSON.stringify(item));
    let end = await runOnce(source, item, wish, answer, encoder);
    if (encoder && !end.isWhole && !end.hasWritten) {
      hardware.giveUp();
      end = await runOnce(source, item, wish, answer, null);
    }
    if (!end.isWhole) throw new MediaError('unreachable');
    await answer.send('end', '');
  }

  async function runOnce(
    source: RelaySource,
    item: ConvertedItem,
    wish: ConversionWish,
    answer: ConversionAnswer,
    encoder: Awaited<ReturnType<GraphicsHardware['encoder']>>,
  ): Promise<ConverterEnd> {
    const input = isPiped(source) ? await source.stream() : undefined;
    const access = input ? undefined : await source.letIn();
    const cues = new CueReader();
    try {
      return await runConverter({
        program: programs!.ffmpeg,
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

  return {
    isAvailable: programs !== null,

    /** Answers below `CONVERSION_FOLDER` with the parts of a conversion, for as long as somebody takes them. */
    async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
      const { id, wish } = readConversionAddress(request.url ?? '');
      const source = sources.source(id);
      if (!source || !programs) {
        response.writeHead(404).end();
        return;
      }
      const gone = new AbortController();
      response.once('close', () => gone.abort());
      if (response.destroyed) return;
      response.writeHead(200, { 'Content-Type': 'application/octet-stream', 'Cache-Control': 'no-store' });
      const answer = new ConversionAnswer(response, AbortSignal.any([gone.signal, source.ended]));
      try {
        await convert(source, wish, answer);
      } catch (error) {
        // Everything else only says that the player has gone.
        if (error instanceof MediaError && !source.lastFailure) source.fail(error);
      }
      response.end();
    },
  };
}

export type Converter = ReturnType<typeof createConverter>;

/** Many accounts allow but one connection: what has no end is read from that which the relay has already. */
const isPiped = ({ media }: RelaySource) =>
  media.isLive && (media.form === 'transport-stream' || media.form === 'file');

class ConversionAnswer {
  readonly #response: ServerResponse;

  constructor(
    response: ServerResponse,
    readonly signal: AbortSignal,
  ) {
    this.#response = response;
  }

  /** Ends when the player has room for more. */
  async send(kind: ConversionPart['kind'], content: string | Buffer): Promise<void> {
    this.signal.throwIfAborted();
    const bytes = Buffer.from(content as string);
    this.#response.write(headOf(kind, bytes.length));
    if (!this.#response.write(bytes)) await once(this.#response, 'drain', { signal: this.signal });
  }
}
