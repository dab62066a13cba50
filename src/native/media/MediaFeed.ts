import type { ComesOnce } from '../mediaRelay';

export interface MissingPlace {
  wanted: number;
  present: number;
}

export interface MediaFeedOptions {
  mimeType: string;
  /** Seconds; infinite for what has no end. */
  duration: number;
  /** Added to the times that the media names. */
  timestampOffset?: number;
  /** What may lie ahead; for pictures with many bits it is reached before the usual seconds. */
  bytesAhead?: number;
  /**
   * It is sent from one end to the other: only what has arrived can be read once more. A recording of that kind is over
   * when it ends, in whatever way, within its last minute, or as a whole.
   */
  comesOnce?: ComesOnce;
  /** Gives the media from the position on, or from the key frame before it. */
  read(from: number, signal: AbortSignal): AsyncIterable<Uint8Array<ArrayBuffer>>;
  /** Of what comes once: somebody wants a place that is not there, and playback goes on at the nearest. Seconds. */
  onMissing?(places: MissingPlace): void;
  /** Reading has failed, and what has arrived is played. The feed goes on with the next seek. */
  onFailure(error: unknown): void;
}

/** Read in the middle of an answer: what comes next begins like a new one and goes on at its own times. */
export const NEW_BEGINNING = new Uint8Array();

/** Browsers keep some 150 MB, with what has been played. */
const MOST_BYTES_AHEAD = 40 * 1024 * 1024;
const LEAST_SECONDS = 2;
const SECONDS_AHEAD = 20;
/** What comes but once may break off, and cannot be asked for again. */
const SECONDS_AHEAD_ONCE = 60;
const SECONDS_BEHIND = 30;
/** The guide is rarely more exact. */
const LAST_MINUTE = 60;
/** For what comes soon. */
const PATIENCE_MS = 500;
/** Of a range that has been played, where the element waits for more. */
const SMALLEST_REST = 0.1;
/** The element rounds the places that it is given, and the beginnings of what it has, each in its own way. */
const PLACE_TOLERANCE = 0.001;
/** With less in hand, nothing is left to play. */
const LEAST_SECONDS_LEFT = 0.5;
/** A seek so far behind the last piece waits for it. */
const SECONDS_TO_WAIT_FOR = 3;
/** So long people wait for a place in the next minute, and twice as long again where that will do. */
const ARRIVAL_MS = 3000;

/**
 * Feeds a media element from answers that can begin anywhere in the item. One loop owns the buffer, since none of its
 * calls may come while another one runs; seeks only leave a wish.
 */
export class MediaFeed {
  readonly #element: HTMLMediaElement;
  readonly #options: MediaFeedOptions;
  readonly #mediaSource = new MediaSource();
  readonly #end = new AbortController();
  #reading = new AbortController();
  /** Where the answer that is read began. */
  #readFrom = 0;
  #wish: number | null;
  #readBytes = 0;
  /** Why no more comes. */
  #broken: { error: unknown } | null = null;
  /** The last seek that has been looked at. */
  #soughtTo: number;
  /** A place that has not arrived, and may soon. */
  #awaited: number | null = null;
  #wake = () => {};

  constructor(element: HTMLMediaElement, options: MediaFeedOptions, from = 0) {
    this.#element = element;
    this.#options = options;
    this.#wish = from;
    this.#soughtTo = from;
    const address = URL.createObjectURL(this.#mediaSource);
    const { signal } = this.#end;
    const follow = { signal } as const;
    element.addEventListener('seeking', this.#followSeek, follow);
    element.addEventListener('timeupdate', () => this.#followTime(), follow);
    // A seek may find more.
    element.addEventListener('waiting', () => element.seeking || this.#tellFailure(), follow);
    // Somebody may zap away before it opens.
    signal.addEventListener('abort', () => URL.revokeObjectURL(address));
    const open = () => {
      // An element that was given something else closes the source under the loop.
      this.#run().catch((error) => signal.aborted || options.onFailure(error));
    };
    // It opens anew for a seek after its end, where the loop still runs.
    this.#mediaSource.addEventListener('sourceopen', open, { once: true });
    element.src = address;
    if (from > 0) element.currentTime = from;
  }

  /** Reads anew from where playback is, because something else comes now. */
  restart(): void {
    this.#wishFor(this.#element.currentTime);
  }

  end(): void {
    this.#end.abort();
    this.#reading.abort();
    this.#wake();
  }

  readonly #followSeek = () => {
    const { currentTime } = this.#element;
    this.#soughtTo = currentTime;
    // What is buffered goes, and with it the place that somebody has come back to.
    if (this.#wish !== null) return this.#wishFor(currentTime);
    if (this.#secondsFrom(currentTime) > 0) return;
    const readTo = this.#readTo;
    const comesSoon = currentTime >= readTo && currentTime <= readTo + SECONDS_TO_WAIT_FOR;
    const hasEnded = this.#reading.signal.aborted || this.#mediaSource.readyState === 'ended';
    if (comesSoon && !hasEnded) this.#wake();
    else if (this.#options.comesOnce && currentTime > readTo) this.#awaitPlace(hasEnded);
    else this.#wishFor(currentTime);
  };

  /** How much there is to play without a hole. */
  #secondsFrom(place: number): number {
    const { buffered } = this.#element;
    for (let index = 0; index < buffered.length; index++)
      if (buffered.start(index) <= place + PLACE_TOLERANCE && place < buffered.end(index))
        return buffered.end(index) - place;
    return 0;
  }

  get #readTo(): number {
    const { buffered } = this.#element;
    return buffered.length > 0 ? buffered.end(buffered.length - 1) : this.#readFrom;
  }

  /** What comes once may bring the wanted place in a few seconds. */
  #awaitPlace(hasEnded = false): void {
    const { currentTime: wanted } = this.#element;
    if (this.#awaited === wanted) return;
    this.#awaited = wanted;
    let missing = wanted - this.#readTo;
    const look = () => {
      const { buffered, currentTime } = this.#element;
      const before = missing;
      missing = wanted - this.#readTo;
      if (!this.#end.signal.aborted && currentTime === wanted && missing >= 0) {
        if (missing < 2 * (before - missing)) return void setTimeout(look, ARRIVAL_MS);
        if (buffered.length > 0) this.#goTo(Math.max(buffered.start(0), this.#readTo - 1));
      }
      this.#awaited = null;
    };
    if (hasEnded || missing > SECONDS_AHEAD_ONCE) look();
    else setTimeout(look, ARRIVAL_MS);
  }

  #wishFor(position: number): void {
    this.#wish = position;
    this.#broken = null;
    this.#reading.abort();
    this.#wake();
  }

  async #run(): Promise<void> {
    const buffer = this.#mediaSource.addSourceBuffer(this.#options.mimeType);
    buffer.timestampOffset = this.#options.timestampOffset ?? 0;
    // Before it is known, seeks are cut to 0.
    this.#mediaSource.duration = this.#options.duration;
    // Without an end, they are cut to what has arrived.
    if (this.#options.duration === Number.POSITIVE_INFINITY)
      this.#mediaSource.setLiveSeekableRange(0, Number.MAX_SAFE_INTEGER);
    buffer.addEventListener('updateend', () => this.#wake());
    while (!this.#end.signal.aborted) {
      if (this.#wish === null) {
        await this.#change();
        continue;
      }
      await this.#update(buffer, () => buffer.remove(0, Number.POSITIVE_INFINITY));
      if (this.#end.signal.aborted) return;
      buffer.abort();
      this.#readFrom = this.#wish;
      this.#wish = null;
      this.#reading = new AbortController();
      await this.#fill(buffer, this.#reading.signal);
    }
  }

  async #fill(buffer: SourceBuffer, signal: AbortSignal): Promise<void> {
    const isNoLongerWanted = () => signal.aborted || this.#end.signal.aborted;
    this.#readBytes = 0;
    try {
      for await (const piece of this.#options.read(this.#readFrom, signal)) {
        if (isNoLongerWanted()) return;
        if (piece === NEW_BEGINNING) {
          buffer.abort();
          continue;
        }
        const { ahead, behind } = this.#room(buffer);
        await this.#trim(buffer, behind);
        await this.#update(buffer, () => buffer.appendBuffer(piece));
        this.#readBytes += piece.length;
        if (isNoLongerWanted()) return;
        this.#skipHole(buffer);
        while (!isNoLongerWanted() && secondsAhead(this.#element, buffer) > ahead) await this.#change();
        if (isNoLongerWanted()) return;
      }
      if (!isNoLongerWanted()) this.#finish(null);
    } catch (error) {
      if (!isNoLongerWanted()) this.#finish({ error });
    }
  }

  /** Nothing more comes. */
  #finish(failure: { error: unknown } | null): void {
    const { comesOnce, duration } = this.#options;
    const hasKnownEnd = comesOnce && duration < Number.POSITIVE_INFINITY;
    const isWhole = !failure && (!hasKnownEnd || comesOnce === 'whole');
    if (isWhole || (hasKnownEnd && this.#readTo > duration - LAST_MINUTE)) this.#mediaSource.endOfStream();
    else {
      this.#reading.abort();
      this.#broken = failure ?? { error: new Error('The recording ends too early') };
      this.#followTime();
      // It may wait for more already, but takes a moment to look at what has just arrived.
      setTimeout(
        () => this.#element.readyState < HTMLMediaElement.HAVE_FUTURE_DATA && this.#tellFailure(),
        PATIENCE_MS,
      );
    }
  }

  /** A picture without sound does not wait for more: its time runs on. */
  #followTime(): void {
    this.#wake();
    if (this.#secondsFrom(this.#element.currentTime) < LEAST_SECONDS_LEFT) this.#tellFailure();
  }

  #tellFailure(): void {
    if (this.#broken && !this.#end.signal.aborted) this.#options.onFailure(this.#broken.error);
  }

  /**
   * Media that is copied begins at a key frame, which can lie behind the wanted place, and so does a live stream that
   * was opened again.
   */
  #skipHole({ buffered }: SourceBuffer): void {
    const { currentTime, readyState, seeking } = this.#element;
    if (readyState >= HTMLMediaElement.HAVE_FUTURE_DATA) return;
    // Somebody has just gone elsewhere; what arrives is not for that place.
    if (seeking && currentTime !== this.#soughtTo) return;
    for (let index = 0; index < buffered.length; index++) {
      if (buffered.end(index) <= currentTime + SMALLEST_REST) continue;
      const start = buffered.start(index);
      if (start > currentTime + PLACE_TOLERANCE) this.#goTo(start);
      return;
    }
    if (!seeking || buffered.length === 0) return;
    if (this.#options.comesOnce) return void this.#awaitPlace();
    const reading = this.#reading;
    const begin = () => {
      const isStillWanted = reading === this.#reading && currentTime === this.#element.currentTime;
      if (isStillWanted && !this.#end.signal.aborted) this.#beginBefore();
    };
    setTimeout(begin, PATIENCE_MS);
  }

  /** Some servers send no faster than people watch: rather a few seconds again than as many of waiting. */
  #beginBefore(): void {
    const { buffered, currentTime, seeking } = this.#element;
    if (seeking && buffered.length > 0 && currentTime > this.#readTo) this.#goTo(buffered.start(0));
  }

  /** In place of where the element is to be. */
  #goTo(present: number): void {
    const { comesOnce, onMissing } = this.#options;
    const wanted = this.#element.currentTime;
    this.#element.currentTime = present;
    if (comesOnce && Math.abs(wanted - present) > SECONDS_TO_WAIT_FOR) onMissing?.({ wanted, present });
  }

  /** Seconds to keep on both sides of what plays. */
  #room({ buffered }: SourceBuffer): { ahead: number; behind: number } {
    const seconds = buffered.length > 0 ? buffered.end(buffered.length - 1) - this.#readFrom : 0;
    const bytes = Math.min(this.#options.bytesAhead ?? MOST_BYTES_AHEAD, MOST_BYTES_AHEAD);
    const wanted = this.#options.comesOnce ? SECONDS_AHEAD_ONCE : SECONDS_AHEAD;
    const most = seconds > 0 ? Math.max(LEAST_SECONDS, (bytes * seconds) / this.#readBytes) : wanted;
    return { ahead: Math.min(wanted, most), behind: Math.min(SECONDS_BEHIND, most) };
  }

  async #trim(buffer: SourceBuffer, seconds: number): Promise<void> {
    const keptFrom = this.#element.currentTime - seconds;
    if (buffer.buffered.length > 0 && buffer.buffered.start(0) < keptFrom - seconds)
      await this.#update(buffer, () => buffer.remove(0, keptFrom));
  }

  async #update(buffer: SourceBuffer, start: () => void): Promise<void> {
    start();
    while (buffer.updating) await this.#change();
  }

  #change(): Promise<void> {
    return new Promise((resolve) => {
      this.#wake = resolve;
    });
  }
}

function secondsAhead({ currentTime }: HTMLMediaElement, { buffered }: SourceBuffer): number {
  return buffered.length > 0 ? buffered.end(buffered.length - 1) - currentTime : 0;
}
