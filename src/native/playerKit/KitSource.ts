import { NEW_BEGINNING } from '../media/MediaFeed';
import { failureIn, isAbsence, isFinalFailure, type MediaFailure } from '../media/mediaFailures';
import { openInTurn } from '../media/relayTurns';
import { mediaRelay } from '../mediaRelay';
import type { VideoSource } from '../systemPlayer';
import { type ConversionWish, type ConvertedItem, soundOf } from './ConvertedItem';
import type { ConversionPart } from './conversionParts';
import { type ConversionNews, readConversion } from './readConversion';

/** How long a live stream that has broken off is left alone, each time without data between; then the last again. */
const PAUSES_MS = [1000, 2000, 4000, 5000];
/** A live stream without data for so long has ended. */
const PATIENCE_MS = 30_000;
/** Nothing arrives, though the connection stands: another one may do better. */
const SILENCE_MS = 10_000;
/** However long it has lasted, whoever has just been asked may answer. */
const LEAST_WAIT_MS = 1000;
/** What has been nothing to play so often will not become a channel. */
const MOST_LOOKS = 3;

interface Conversion {
  wish: ConversionWish;
  item: ConvertedItem;
  parts: AsyncGenerator<ConversionPart, void>;
  stop(): void;
}

/** What a provider offers, converted from any place on. Live streams are opened again when they break off. */
export class KitSource {
  readonly #source: VideoSource;
  readonly #isLive: boolean;
  readonly #tell: ConversionNews;
  readonly #end = new AbortController();
  #openId: string | null = null;
  /** Opened to see what there is, and not read yet. */
  #first: Conversion | null = null;
  /** Since when nothing has come that somebody waits for. */
  #waitsSince: number | null = null;
  #breaks = 0;
  #hasPlayed = false;

  constructor(source: VideoSource, isLive: boolean, tell: ConversionNews) {
    this.#source = source;
    this.#isLive = isLive;
    this.#tell = tell;
  }

  /** Begins the conversion and tells what will come. Rejects with a `MediaFailure` where the provider is the cause. */
  async open(wish: ConversionWish): Promise<ConvertedItem> {
    this.#first = await this.#connect(wish, this.#end.signal);
    return this.#first.item;
  }

  /** @param bufferedTo where a live stream goes on that was opened again */
  async *read(
    wish: ConversionWish,
    bufferedTo: () => number,
    signal: AbortSignal,
  ): AsyncGenerator<Uint8Array<ArrayBuffer>, void> {
    const first = this.#first;
    this.#first = null;
    const isStillWished = first && isSameWish(first.item, first.wish, wish);
    if (!isStillWished) first?.stop();
    let conversion = isStillWished ? first : await this.#connect(wish, signal);
    const stop = () => conversion.stop();
    signal.addEventListener('abort', stop);
    try {
      for (;;) {
        let failure: unknown = null;
        try {
          yield* this.#readMedia(conversion);
          if (!conversion.item.isLive) return;
        } catch (error) {
          signal.throwIfAborted();
          failure = await this.explain(error);
        }
        // Some streams can be opened again and again, and never play.
        if ((failure !== null && !this.#isLive) || this.#patience <= 0) throw failure;
        await this.#pause(signal);
        conversion = await this.#connect({ ...wish, from: bufferedTo() }, signal);
        yield NEW_BEGINNING;
      }
    } finally {
      stop();
      signal.removeEventListener('abort', stop);
    }
  }

  /** Whether the provider is the one that is waited for. */
  async isWaiting(): Promise<boolean> {
    return this.#openId === null || mediaRelay.isWaiting(this.#openId);
  }

  /** What the relay knows of the cause says more than a connection that has ended. */
  async explain(error: unknown): Promise<unknown> {
    if ((error as Partial<MediaFailure> | null)?.code || this.#openId === null) return error;
    return (await mediaRelay.lastFailure(this.#openId).catch(() => null)) ?? error;
  }

  async close(): Promise<void> {
    this.#end.abort();
    await this.#closeSource();
  }

  async #connect(wish: ConversionWish, signal: AbortSignal): Promise<Conversion> {
    for (;;) {
      this.#waitsSince ??= performance.now();
      try {
        // After a break, the relay looks anew at what the provider sends.
        if (this.#breaks > 0) await this.#closeSource();
        this.#openId ??= (await openInTurn(this.#source, signal)).id;
        const conversion = startConversion(this.#openId, wish, signal);
        return this.#isLive
          ? await orSilence(conversion, Math.max(LEAST_WAIT_MS, this.#patience))
          : await conversion;
      } catch (error) {
        signal.throwIfAborted();
        const failure = await this.explain(error);
        if (!this.#isLive || this.#isFinal(failure)) throw failure;
      }
      await this.#pause(signal);
    }
  }

  async *#readMedia(conversion: Conversion): AsyncGenerator<Uint8Array<ArrayBuffer>, void> {
    for (;;) {
      this.#waitsSince ??= performance.now();
      const next = conversion.parts.next();
      const silence = Math.max(LEAST_WAIT_MS, Math.min(SILENCE_MS, this.#patience));
      const { value: part } = this.#isLive ? await orSilence(next, silence) : await next;
      if (!part) return;
      if (part.kind === 'cue') this.#tell.cue(part.cue);
      if (part.kind === 'late') this.#tell.late();
      if (part.kind !== 'media') continue;
      this.#waitsSince = null;
      this.#breaks = 0;
      if (!this.#hasPlayed && this.#openId) void mediaRelay.noteFirstFrame(this.#openId).catch(() => {});
      this.#hasPlayed = true;
      yield part.bytes;
    }
  }

  /** Milliseconds that are left of it. */
  get #patience(): number {
    return PATIENCE_MS - (performance.now() - (this.#waitsSince ?? performance.now()));
  }

  #isFinal(error: unknown): boolean {
    const failure = failureIn(error, 'unreachable');
    const { code, status = 0 } = failure;
    if (isFinalFailure(failure)) return true;
    if (this.#source.addressEnds && status >= 400 && status < 500) return true;
    const isNothing = code === 'noMedia' || isAbsence(failure);
    if (isNothing && !this.#hasPlayed && this.#breaks >= MOST_LOOKS) return true;
    return this.#patience <= 0;
  }

  async #pause(signal: AbortSignal): Promise<void> {
    const pause = PAUSES_MS[Math.min(this.#breaks++, PAUSES_MS.length - 1)];
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, pause);
      signal.addEventListener('abort', () => {
        clearTimeout(timer);
        resolve();
      });
    });
    signal.throwIfAborted();
  }

  async #closeSource(): Promise<void> {
    const id = this.#openId;
    this.#openId = null;
    if (id !== null) await mediaRelay.close(id);
  }
}

async function startConversion(id: string, wish: ConversionWish, signal: AbortSignal): Promise<Conversion> {
  const end = new AbortController();
  const parts = readConversion(id, wish, AbortSignal.any([signal, end.signal]));
  const { value: first } = await parts.next();
  if (first?.kind !== 'item') throw new Error('The converter has found nothing');
  return { wish, item: first.item, parts, stop: () => end.abort() };
}

/** Rejects when nothing comes for too long. */
async function orSilence<Value>(next: Promise<Value>, silenceMs: number): Promise<Value> {
  next.catch(() => {});
  let timer: ReturnType<typeof setTimeout> | undefined;
  const silence = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new Error('The stream has fallen silent')), silenceMs);
  });
  return Promise.race([next, silence]).finally(() => clearTimeout(timer));
}

/** The page may have named the track by now that was chosen anyhow. */
function isSameWish(item: ConvertedItem, ...wishes: ConversionWish[]): boolean {
  const [one, other] = wishes.map((wish) => JSON.stringify({ ...wish, sound: soundOf(item, wish)?.number }));
  return one === other;
}
