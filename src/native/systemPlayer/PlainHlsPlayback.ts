import type { RelayedMedia } from '../mediaRelay';
import { HlsPlayback } from './HlsPlayback';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import type { PlaybackEvents } from './Playback';

/** Plays a playlist with its first sound. */
export class PlainHlsPlayback implements PlainPlayback {
  readonly #element: HTMLVideoElement;
  readonly #player: HlsPlayback;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents, secondsAhead: number) {
    this.#element = element;
    // The tracks that people choose from are those of the source.
    this.#player = new HlsPlayback(element, media, { ...events, tracksChange() {} }, secondsAhead);
  }

  get position(): number {
    return this.#element.currentTime;
  }

  async start({ from }: TrackChoice): Promise<void> {
    await this.#player.start(from);
  }

  end(): void {
    this.#player.end();
  }
}
