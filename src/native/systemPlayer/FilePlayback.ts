import { MediaFeed } from '../media/MediaFeed';
import type { RelayedMedia } from '../mediaRelay';
import { type Playback, type PlaybackEvents, type PlaybackTracks, tracksOf } from './Playback';

/**
 * Plays what has an end. The element reads a file by itself; for another audio track, and for transport streams, the
 * relay packs it anew from any place.
 */
export class FilePlayback implements Playback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #end = new AbortController();
  #audio = 0;
  #feed: MediaFeed | null = null;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
  }

  async start(from: number): Promise<PlaybackTracks> {
    this.#element.addEventListener('error', this.#events.failure, { signal: this.#end.signal });
    if (this.#media.form === 'transport-stream') this.#startFeed(from);
    else {
      this.#element.src = this.#media.address;
      if (from > 0) this.#element.currentTime = from;
    }
    return { audio: tracksOf(this.#media), subtitles: [] };
  }

  chooseAudio(place: number): void {
    if (place === this.#audio || !this.#media.audioTracks[place]) return;
    this.#audio = place;
    const goesOn = !this.#element.paused;
    // Another track may be of another codec, which the buffer would refuse.
    this.#startFeed(this.#element.currentTime);
    if (goesOn) void this.#element.play().catch(() => {});
  }

  chooseSubtitles(): void {}

  end(): void {
    this.#end.abort();
    this.#feed?.end();
    this.#element.removeAttribute('src');
    this.#element.load();
  }

  #startFeed(from: number): void {
    const { address, audioTracks, videoTracks, duration } = this.#media;
    const audio = audioTracks[this.#audio];
    const codecs = [videoTracks[0]?.codec, audio?.codec].filter(Boolean).join(',');
    const mimeType = `${videoTracks.length > 0 ? 'video' : 'audio'}/mp4; codecs="${codecs}"`;
    const addressFrom = (position: number) =>
      `${address}?from=${position}${audio ? `&audio=${audio.number}` : ''}`;
    this.#feed?.end();
    this.#feed = null;
    if (MediaSource.isTypeSupported(mimeType)) {
      this.#feed = new MediaFeed(
        this.#element,
        {
          mimeType,
          duration,
          read: (position, signal) => readAnswer(addressFrom(position), signal),
          onFailure: this.#events.failure,
        },
        from,
      );
    } else {
      // Such as MP3 in an MP4 file, which only the element itself takes.
      this.#element.src = addressFrom(from);
    }
  }
}

async function* readAnswer(address: string, signal: AbortSignal): AsyncGenerator<Uint8Array<ArrayBuffer>> {
  const reply = await fetch(address, { signal });
  if (!reply.ok || !reply.body) throw new Error('The film cannot be read');
  const reader = reply.body.getReader();
  for (let next = await reader.read(); !next.done; next = await reader.read()) yield next.value;
}
