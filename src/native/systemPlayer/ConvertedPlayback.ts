import { MediaFeed } from '../media/MediaFeed';
import type { RelayedMedia } from '../mediaRelay';
import { type ConversionWish, EARLY_SECONDS } from '../playerKit/ConvertedItem';
import { convertedType } from '../playerKit/describeItem';
import { type ConversionNews, readConversion } from '../playerKit/readConversion';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import type { PlaybackEvents } from './Playback';

/** Plays what the converter makes of a source, for what the browser cannot show by itself. */
export class ConvertedPlayback implements PlainPlayback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #tell: ConversionNews;
  #feed: MediaFeed | null = null;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents, tell: ConversionNews) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
    this.#tell = tell;
  }

  get position(): number {
    return this.#element.currentTime;
  }

  start({ from, audio, subtitles, pictures }: TrackChoice): void {
    const { videoTracks, audioTracks, duration, comesOnce } = this.#media;
    const wish = {
      sound: audio,
      subtitles: subtitles ?? undefined,
      soundDelay: 0,
      usesGraphicsHardware: true,
      enlarges: false,
      ...pictures,
    };
    this.#feed = new MediaFeed(
      this.#element,
      {
        mimeType: convertedType({ picture: videoTracks[0] ?? null, sounds: audioTracks }),
        duration: duration || Number.POSITIVE_INFINITY,
        comesOnce,
        timestampOffset: -EARLY_SECONDS,
        read: (position, signal) => this.#read({ ...wish, from: position }, signal),
        onMissing: this.#events.missing,
        onFailure: this.#events.failure,
      },
      from,
    );
  }

  end(): void {
    this.#feed?.end();
  }

  async *#read(wish: ConversionWish, signal: AbortSignal): AsyncGenerator<Uint8Array<ArrayBuffer>> {
    for await (const part of readConversion(this.#media.id, wish, signal)) {
      if (part.kind === 'media') yield part.bytes;
      else if (part.kind === 'cue') this.#tell.cue(part.cue);
      else if (part.kind === 'late') this.#tell.late();
    }
  }
}
