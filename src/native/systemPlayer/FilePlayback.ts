import { MediaFeed } from '../media/MediaFeed';
import type { RelayedMedia } from '../mediaRelay';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import type { PlaybackEvents } from './Playback';

/**
 * Plays what has an end. The element reads a file by itself; for another audio track, and for transport streams, the
 * relay packs it anew from any place.
 */
export class FilePlayback implements PlainPlayback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  readonly #end = new AbortController();
  #feed: MediaFeed | null = null;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
  }

  get position(): number {
    return this.#element.currentTime;
  }

  start({ from, audio }: TrackChoice): void {
    this.#element.addEventListener('error', this.#events.failure, { signal: this.#end.signal });
    if (this.#media.form === 'transport-stream' || audio > 0) this.#startFeed(from, audio);
    else {
      this.#element.src = this.#media.address;
      if (from > 0) this.#element.currentTime = from;
    }
  }

  end(): void {
    this.#end.abort();
    this.#feed?.end();
  }

  #startFeed(from: number, number: number): void {
    const { address, audioTracks, videoTracks, duration, comesOnce } = this.#media;
    const audio = audioTracks[number];
    const codecs = [videoTracks[0]?.codec, audio?.codec].filter(Boolean).join(',');
    const mimeType = `${videoTracks.length > 0 ? 'video' : 'audio'}/mp4; codecs="${codecs}"`;
    const addressFrom = (position: number) => `${address}?from=${position}${audio ? `&audio=${number}` : ''}`;
    if (MediaSource.isTypeSupported(mimeType)) {
      this.#feed = new MediaFeed(
        this.#element,
        {
          mimeType,
          duration: duration || Number.POSITIVE_INFINITY,
          comesOnce,
          read: (position, signal) => readAnswer(addressFrom(position), signal),
          onMissing: this.#events.missing,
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
