import type { RelayedMedia } from '../mediaRelay';
import { HlsPlayback } from './HlsPlayback';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import type { PlaybackEvents } from './Playback';

/** Plays a playlist with its first sound. */
export class PlainHlsPlayback implements PlainPlayback {
  readonly #element: HTMLVideoElement;
  readonly #isLive: boolean;
  readonly #player: HlsPlayback;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents, secondsAhead: number) {
    this.#element = element;
    this.#isLive = media.isLive;
    // The tracks that people choose from are those of the source.
    this.#player = new HlsPlayback(element, media, { ...events, tracksChange() {} }, secondsAhead);
  }

  get position(): number {
    return this.#element.currentTime;
  }

  async start({ from }: TrackChoice): Promise<void> {
    // A live playlist counts from its oldest piece, and would be waited for as long as people have watched.
    await this.#player.start(this.#isLive ? 0 : from);
  }

  end(): void {
    this.#player.end();
  }
}
