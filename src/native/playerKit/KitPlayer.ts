import type { Computer } from '../media/Computer';
import { createVideoElement } from '../media/createVideoElement';
import { END_TOLERANCE_SECONDS } from '../media/endTolerance';
import { followWish, whenWishMatters } from '../media/followWish';
import { keepPicture } from '../media/keepPicture';
import { MediaFeed, type MissingPlace, NEW_BEGINNING } from '../media/MediaFeed';
import { failureIn, type MediaFailure } from '../media/mediaFailures';
import { hasStumbled, PictureCourse } from '../media/PictureCourse';
import { closeInTurn } from '../media/relayTurns';
import { watchPlayback } from '../media/watchPlayback';
import type { StopWatch } from '../media/watchStops';
import type {
  VLPlayerKitExternalPlaybackHandoff,
  VLPlayerKitMedia,
  VLPlayerKitProgress,
  VLPlayerKitState,
  VLPlayerKitTracks,
} from '../playerKit';
import { type ConversionWish, type ConvertedItem, EARLY_SECONDS, soundOf } from './ConvertedItem';
import { CueTrack } from './CueTrack';
import { convertedType, describeMedia, describeTrack } from './describeItem';
import { KitSource } from './KitSource';

export interface KitStream {
  url: string;
  userAgent?: string;
  /** It is opened again when it breaks off. */
  isLive: boolean;
  /** Seconds of what is not live, as far as the app knows them. */
  knownDuration?: number;
  /** As in `VideoSource`. */
  addressEnds?: boolean;
}

/** All that can change while a stream plays. */
export interface KitSettings {
  isPaused: boolean;
  rate: number;
  /** Milliseconds by which sound and texts come later. */
  soundDelay: number;
  subtitleDelay: number;
  /** Numbers of tracks; undefined for the stream's own choice of sound, and for no subtitles. */
  sound?: number;
  subtitles?: number;
  usesGraphicsHardware: boolean;
  enlarges: boolean;
  bufferMegabytes: number;
}

export interface KitReports {
  load(media: VLPlayerKitMedia): void;
  tracks(tracks: VLPlayerKitTracks): void;
  state(state: VLPlayerKitState): void;
  firstFrame(): void;
  progress(progress: VLPlayerKitProgress): void;
  /** Milliseconds. */
  placeMissing(places: MissingPlace): void;
  error(failure: MediaFailure): void;
  /** Texts that belong on the picture now. */
  subtitles(texts: readonly string[]): void;
}

const PROGRESS_MS = 500;

let lastGeneration = 0;

/** Plays one stream in a video element of its own, from its opening to its end. */
export class KitPlayer {
  readonly element = createVideoElement();
  readonly #stream: KitStream;
  readonly #reports: KitReports;
  readonly #generation = ++lastGeneration;
  readonly #cues: CueTrack;
  #settings: KitSettings;
  /** Ends what plays now; another one begins when playback comes back from elsewhere. */
  #end = new AbortController();
  #item: ConvertedItem | null = null;
  #feed: MediaFeed | null = null;
  /** Seconds; where playback begins once the element has something to play. */
  #startsAt = 0;
  #hasFirstFrame = false;
  readonly #pictures: PictureCourse;
  #watch: StopWatch | null = null;
  #dropPicture = () => {};
  #chapter: number | undefined;

  constructor(stream: KitStream, settings: KitSettings, reports: KitReports, computer: Computer) {
    this.#stream = stream;
    this.#settings = settings;
    this.#reports = reports;
    this.#pictures = new PictureCourse(computer);
    this.#cues = new CueTrack(this.element, reports.subtitles);
    this.#cues.setDelay(settings.subtitleDelay / 1000);
  }

  get #position(): number {
    return this.#feed ? this.element.currentTime : this.#startsAt;
  }

  get #duration(): number {
    return this.#item?.duration ?? 0;
  }

  async start(): Promise<void> {
    const end = new AbortController();
    const { signal } = end;
    this.#end = end;
    const source = new KitSource(
      {
        url: this.#stream.url,
        contentType: 'auto',
        ...(this.#stream.addressEnds && { addressEnds: true }),
        ...(this.#stream.userAgent && { headers: { 'User-Agent': this.#stream.userAgent } }),
        ...(!this.#stream.isLive && { duration: this.#stream.knownDuration ?? 0 }),
      },
      this.#stream.isLive,
      {
        cue: (cue) => this.#settings.subtitles !== undefined && this.#cues.add(cue),
        late: () => this.#watch?.giveUp(),
      },
    );
    signal.addEventListener('abort', () => closeInTurn(source.close()));
    try {
      const item = await source.open(this.#wishFrom(this.#startsAt));
      signal.throwIfAborted();
      this.#play(item, source, signal);
    } catch (error) {
      this.#fail(error, signal);
    }
  }

  /** Frees everything. The element keeps its last picture. */
  stop(): void {
    // First the page's own questions: an answer that ends under them is an error in the browser's eyes.
    this.#feed?.end();
    this.#feed = null;
    this.#watch?.end();
    this.#dropPicture();
    this.#end.abort();
    this.element.pause();
    this.element.removeAttribute('src');
    this.element.load();
  }

  /** Seconds. */
  seek(position: number): void {
    let last = this.#duration > 0 ? Math.max(0, this.#duration - END_TOLERANCE_SECONDS) : position;
    // What is sent as it goes has no place yet but those that have arrived: it would wait for the others in real time.
    if (this.#item?.isLive && this.#feed) last = this.#bufferedTo();
    this.#startsAt = Math.min(position, last);
    if (this.#feed) this.element.currentTime = this.#startsAt;
  }

  /** Lets go of the source, so that something else can play it. */
  handOver(): VLPlayerKitExternalPlaybackHandoff {
    this.#startsAt = this.#position;
    this.stop();
    return {
      playbackSuppressed: true,
      inlineAudioMuted: true,
      inputReleased: true,
      generation: this.#generation,
      positionMs: Math.round(this.#startsAt * 1000),
      paused: this.#settings.isPaused,
    };
  }

  takeBack(generation: number, positionMs: number | null, isPaused: boolean): void {
    if (generation !== this.#generation) throw new Error('The kit plays another stream now');
    if (positionMs !== null) this.#startsAt = positionMs / 1000;
    this.#settings = { ...this.#settings, isPaused };
    void this.start();
  }

  setPaused(isPaused: boolean): void {
    this.change({ ...this.#settings, isPaused });
  }

  change(settings: KitSettings): void {
    const old = this.#settings;
    this.#settings = settings;
    if (settings.subtitleDelay !== old.subtitleDelay) this.#cues.setDelay(settings.subtitleDelay / 1000);
    if (settings.subtitles !== old.subtitles) this.#cues.clear();
    this.#follow();
    const item = this.#item;
    if (!item) return;
    if (needsNewConversion(item, old, settings)) this.#restart();
    const { signal } = this.#end;
    queueMicrotask(() => {
      if (signal.aborted) return;
      if (settings.sound !== old.sound || settings.subtitles !== old.subtitles) this.#reportTracks(item);
      this.#reports.state(this.state);
    });
  }

  /** False where there is no such chapter. */
  selectChapter(index: number): boolean {
    const start = this.#item?.chapters[index];
    if (start === undefined) return false;
    this.seek(start);
    // Nobody else knows where that is, and people may leave before its picture comes.
    this.#reportProgress();
    return true;
  }

  get state(): VLPlayerKitState {
    const { isPaused, rate, soundDelay, subtitleDelay } = this.#settings;
    const chapters = this.#item?.chapters ?? [];
    const position = this.#position;
    return {
      supportsTimingOffsets: true,
      supportsChapterSelection: chapters.length > 1,
      chapterCount: chapters.length,
      currentChapter: chapters.findLastIndex((start) => start <= position),
      playbackState: isPaused ? 'paused' : this.#hasFirstFrame ? 'playing' : 'loading',
      positionMs: Math.round(position * 1000),
      durationMs: Math.round(this.#duration * 1000),
      playbackRate: rate,
      audioDelayMs: soundDelay,
      subtitleDelayMs: subtitleDelay,
      ...(this.#item && this.#describeTracks(this.#item)),
      playerSessionGeneration: this.#generation,
    };
  }

  #play(item: ConvertedItem, source: KitSource, signal: AbortSignal): void {
    const isNew = this.#item === null;
    this.#item = item;
    // It was asked for before anybody knew how long the film is.
    this.seek(this.#startsAt);
    if (isNew) this.#reports.load(describeMedia(item, this.#settings.sound));
    this.#reportTracks(item);
    const { element } = this;
    const fail = (error: unknown) => {
      if (!signal.aborted && !this.#getOverPictures(item, source, fail)) this.#fail(error, signal);
    };
    this.#feed = this.#createFeed(item, source, fail);
    element.addEventListener('error', () => fail(null), { signal });
    const reachEnd = () => (this.#stream.isLive ? this.#beginAnew() : this.#reportEnd());
    element.addEventListener('ended', reachEnd, { signal });
    whenWishMatters(element, this.#follow, signal);
    watchPlayback(element, {
      hasPicture: item.picture !== null,
      everyMs: PROGRESS_MS,
      signal,
      onFirstFrame: () => {
        if (!this.#hasFirstFrame) this.#reports.firstFrame();
        this.#hasFirstFrame = true;
        this.#reports.state(this.state);
      },
      onProgress: this.#reportProgress,
      // Live streams are opened again by their source.
      onSilence: async () => this.#stream.isLive || this.#fail(await source.explain(null), signal),
    });
    this.#follow();
    this.#reports.state(this.state);
  }

  #createFeed(item: ConvertedItem, source: KitSource, onFailure: (error: unknown) => void): MediaFeed {
    return new MediaFeed(
      this.element,
      {
        mimeType: convertedType(item),
        duration: item.duration || Number.POSITIVE_INFINITY,
        timestampOffset: -EARLY_SECONDS,
        bytesAhead: this.#settings.bufferMegabytes * 1024 * 1024,
        comesOnce: item.comesOnce,
        read: (from, reading) => this.#read(source, from, reading),
        onMissing: ({ wanted, present }) =>
          this.#reports.placeMissing({
            wanted: Math.round(wanted * 1000),
            present: Math.round(present * 1000),
          }),
        onFailure,
      },
      this.#startsAt,
    );
  }

  /** Goes on where the browser has failed to decode what was copied. False where it has failed for another reason. */
  #getOverPictures(item: ConvertedItem, source: KitSource, onFailure: (error: unknown) => void): boolean {
    const { element } = this;
    const isCopied = item.picture !== null && this.#pictures.workOn(item.picture) === 'copied';
    if (!isCopied || !hasStumbled(element)) return false;
    this.#startsAt = this.#position + this.#pictures.stumble(element, item.isLive);
    this.#feed?.end();
    this.#dropPicture();
    this.#dropPicture = keepPicture(element);
    this.#feed = this.#createFeed(item, source, onFailure);
    element.requestVideoFrameCallback(this.#dropPicture);
    this.#follow();
    return true;
  }

  async *#read(source: KitSource, from: number, signal: AbortSignal) {
    this.#watchPictures(source);
    for await (const piece of source.read(this.#wishFrom(from), this.#bufferedTo, signal)) {
      // That it broke off is no fault of this computer.
      if (piece === NEW_BEGINNING) this.#watchPictures(source);
      yield piece;
    }
  }

  /** Something else comes from here on, which people wait for on any computer. */
  #restart(): void {
    this.#watch?.end();
    this.#feed?.restart();
  }

  #watchPictures(source: KitSource): void {
    this.#watch?.end();
    const { picture } = this.#item!;
    const isWaiting = () => source.isWaiting();
    this.#watch = picture && this.#pictures.watch(this.element, picture, isWaiting, () => this.#restart());
  }

  readonly #follow = (): void => {
    if (!this.#feed) return;
    const { element } = this;
    const { isPaused, rate } = this.#settings;
    if (element.playbackRate !== rate) element.playbackRate = rate;
    followWish(element, !isPaused);
  };

  #wishFrom(from: number): ConversionWish {
    const { sound, subtitles, soundDelay, usesGraphicsHardware, enlarges } = this.#settings;
    const { wish } = this.#pictures;
    return { from, sound, subtitles, soundDelay, usesGraphicsHardware, enlarges, ...wish };
  }

  readonly #bufferedTo = (): number => {
    const { buffered, currentTime } = this.element;
    return buffered.length > 0 ? buffered.end(buffered.length - 1) : currentTime;
  };

  readonly #reportProgress = (): void => {
    const chapter = this.state.currentChapter;
    this.#reports.progress({
      currentTime: Math.round(this.#position * 1000),
      duration: Math.round(this.#duration * 1000),
    });
    if (chapter !== this.#chapter) this.#reports.state(this.state);
    this.#chapter = chapter;
  };

  /** What ends in place of a channel was a notice, and the channel may come now. */
  #beginAnew(): void {
    this.stop();
    this.#item = null;
    this.#startsAt = 0;
    void this.start();
  }

  #reportEnd(): void {
    const end = Math.round((this.#duration || this.element.duration) * 1000);
    this.#reports.progress({ currentTime: end, duration: end });
  }

  #reportTracks(item: ConvertedItem): void {
    this.#reports.tracks(this.#describeTracks(item));
  }

  #describeTracks(item: ConvertedItem) {
    const sound = soundOf(item, this.#settings)?.number;
    const { subtitles } = this.#settings;
    return {
      audioTracks: item.sounds.map(describeTrack(sound)),
      textTracks: item.subtitles.map(describeTrack(subtitles)),
      selectedAudioTrackId: sound ?? null,
      selectedTextTrackId: subtitles ?? null,
    };
  }

  #fail(error: unknown, signal: AbortSignal): void {
    if (signal.aborted) return;
    const otherwise = this.element.error ? 'cannotDecode' : this.#hasFirstFrame ? 'brokenOff' : 'unreachable';
    this.stop();
    this.#reports.error(failureIn(error, otherwise));
  }
}

/** Texts are taken off without one. */
function needsNewConversion(item: ConvertedItem, old: KitSettings, wanted: KitSettings): boolean {
  const isText = item.subtitles.some(({ number, isPicture }) => number === old.subtitles && !isPicture);
  return (
    soundOf(item, old) !== soundOf(item, wanted) ||
    old.soundDelay !== wanted.soundDelay ||
    (old.subtitles !== wanted.subtitles && !(isText && wanted.subtitles === undefined))
  );
}
