import type Mpegts from 'mpegts.js';
import type { RelayedMedia } from '../mediaRelay';
import type { Off } from '../off';
import { leapOverHoles } from './leapOverHoles';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import type { PlaybackEvents } from './Playback';
import { StreamLoader } from './StreamLoader';
import { subtitlesOf } from './subtitlesOf';

const LOOK_EVERY_MS = 1_000;
const STUCK_MS = 3_000;

/** Plays a transport stream without an end. */
export class TransportPlayback implements PlainPlayback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  #library: typeof Mpegts | null = null;
  #player: Mpegts.Player | null = null;
  #watch: ReturnType<typeof setInterval> | undefined;
  #stopLeaping: Off | undefined;
  #bytesArrive = false;
  #hasEnded = false;
  /** Where in the stream the element has its position 0. */
  #beginning = 0;
  /** Where it is to go on, until it is there. */
  #goal: number | null = null;

  constructor(element: HTMLVideoElement, media: RelayedMedia, events: PlaybackEvents) {
    this.#element = element;
    this.#media = media;
    this.#events = events;
  }

  get position(): number {
    return this.#goal ?? this.#beginning + this.#element.currentTime;
  }

  async start({ from, audio }: TrackChoice): Promise<void> {
    this.#goal = from;
    this.#library = (await import('mpegts.js')).default;
    this.#library.LoggingControl.enableAll = false;
    if (this.#hasEnded) return;
    this.#open(from, audio);
    this.#watch = setInterval(this.#lookForJump(audio), LOOK_EVERY_MS);
    // The library leaves one wherever the picture changes its size.
    this.#stopLeaping = leapOverHoles(this.#element);
    if (from > 0) await this.#reach(from);
    this.#goal = null;
  }

  end(): void {
    this.#hasEnded = true;
    clearInterval(this.#watch);
    this.#stopLeaping?.();
    this.#player?.destroy();
    this.#player = null;
  }

  #open(from: number, audio: number): void {
    const { createPlayer, Events } = this.#library!;
    const { address, audioTracks, videoTracks } = this.#media;
    const hasChoice = audioTracks.length > 1 || subtitlesOf(this.#media).length > 0;
    const url = new URL(address, location.href);
    if (hasChoice) url.search = `?audio=${audio}&from=${from}`;
    const begin = (second: number) => {
      this.#beginning = second;
    };
    const player = createPlayer(
      {
        type: 'mpegts',
        isLive: true,
        url: url.href,
        hasAudio: audioTracks.length > 0,
        hasVideo: videoTracks.length > 0,
      },
      {
        enableStashBuffer: false,
        autoCleanupSourceBuffer: true,
        fixAudioTimestampGap: false,
        customLoader: class extends StreamLoader {
          override onBeginning = begin;
        },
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

  /** What arrives begins a little earlier. The library would load anew for a place that is not there yet. */
  #reach(second: number): Promise<void> {
    return new Promise((resolve) => {
      const look = () => {
        const { buffered } = this.#element;
        const place = second - this.#beginning;
        const isThere = buffered.length > 0 && buffered.end(buffered.length - 1) > place;
        if (isThere) this.#element.currentTime = Math.max(place, buffered.start(0));
        if (isThere || this.#hasEnded) resolve();
        else requestAnimationFrame(look);
      };
      look();
    });
  }

  /** When the clock of the stream jumps back, the picture stands still without an error. */
  #lookForJump(audio: number): () => void {
    let place = -1;
    let stuckMs = 0;
    return () => {
      const { currentTime, paused, readyState } = this.#element;
      const stands = currentTime === place && !paused && readyState > 0 && this.#bytesArrive;
      stuckMs = stands ? stuckMs + LOOK_EVERY_MS : 0;
      place = currentTime;
      if (stuckMs < STUCK_MS) return;
      stuckMs = 0;
      const from = this.position + STUCK_MS / 1000;
      this.#player?.destroy();
      this.#open(from, audio);
      this.#events.renewal();
    };
  }
}
