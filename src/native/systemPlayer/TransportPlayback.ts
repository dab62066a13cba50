import type Mpegts from 'mpegts.js';
import type { RelayedMedia } from '../mediaRelay';
import { type Playback, type PlaybackEvents, type PlaybackTracks, tracksOf } from './Playback';
import { StreamLoader } from './StreamLoader';

const LOOK_EVERY_MS = 1_000;
const STUCK_MS = 3_000;

/** Plays a transport stream without an end. */
export class TransportPlayback implements Playback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  #library: typeof Mpegts | null = null;
  #player: Mpegts.Player | null = null;
  #watch: ReturnType<typeof setInterval> | undefined;
  #bytesArrive = false;
  #hasEnded = false;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
  }

  async start(): Promise<PlaybackTracks> {
    this.#library = (await import('mpegts.js')).default;
    this.#library.LoggingControl.enableAll = false;
    if (!this.#hasEnded) {
      this.#open();
      this.#watch = setInterval(this.#lookForJump(), LOOK_EVERY_MS);
    }
    return { audio: tracksOf(this.#media).slice(0, 1), subtitles: [] };
  }

  // The library plays the first one.
  chooseAudio(): void {}
  chooseSubtitles(): void {}

  end(): void {
    this.#hasEnded = true;
    clearInterval(this.#watch);
    this.#player?.destroy();
    this.#player = null;
  }

  #open(): void {
    const { createPlayer, Events } = this.#library!;
    const player = createPlayer(
      {
        type: 'mpegts',
        isLive: true,
        url: new URL(this.#media.address, location.href).href,
        hasAudio: this.#media.audioTracks.length > 0,
        hasVideo: this.#media.videoTracks.length > 0,
      },
      {
        enableStashBuffer: false,
        autoCleanupSourceBuffer: true,
        fixAudioTimestampGap: false,
        customLoader: StreamLoader,
      },
    );
    this.#player = player;
    const fail = () => {
      if (this.#player === player) this.#events.failure();
    };
    player.on(Events.ERROR, fail);
    // What has no end was ended by the server.
    player.on(Events.LOADING_COMPLETE, fail);
    player.on(Events.STATISTICS_INFO, ({ speed }: { speed?: number }) => {
      this.#bytesArrive = (speed ?? 0) > 0;
    });
    player.attachMediaElement(this.#element);
    player.load();
  }

  /** When the clock of the stream jumps back, the picture stands still without an error. */
  #lookForJump(): () => void {
    let place = -1;
    let stuckMs = 0;
    return () => {
      const { currentTime, paused, readyState } = this.#element;
      const stands = currentTime === place && !paused && readyState > 0 && this.#bytesArrive;
      stuckMs = stands ? stuckMs + LOOK_EVERY_MS : 0;
      place = currentTime;
      if (stuckMs < STUCK_MS) return;
      stuckMs = 0;
      this.#player?.destroy();
      this.#open();
      void this.#element.play().catch(() => {});
    };
  }
}
