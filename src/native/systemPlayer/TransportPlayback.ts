import type Mpegts from 'mpegts.js';
import { clock } from '../clock';
import type { RelayedMedia } from '../mediaRelay';
import type { Off } from '../off';
import { leapOverHoles } from './leapOverHoles';
import type { PlainPlayback, TrackChoice } from './PlainPlayback';
import type { PlaybackEvents } from './Playback';
import { StreamLoader } from './StreamLoader';

/** In which the element takes in what has come. */
const TAKING_IN_MS = 1000;
/** With less in hand, nothing is left to play. */
const LEAST_SECONDS = 0.5;

/** Plays a transport stream without an end. */
export class TransportPlayback implements PlainPlayback {
  readonly #element: HTMLVideoElement;
  readonly #media: RelayedMedia;
  readonly #events: PlaybackEvents;
  #player: Mpegts.Player | null = null;
  #stopLeaping: Off | undefined;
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
    const library = (await import('mpegts.js')).default;
    library.LoggingControl.enableAll = false;
    if (this.#hasEnded) return;
    this.#open(library, from, audio);
    // The library leaves one wherever the picture changes its size.
    this.#stopLeaping = leapOverHoles(this.#element);
    if (from > 0) await this.#reach(from);
    this.#goal = null;
  }

  end(): void {
    this.#hasEnded = true;
    this.#stopLeaping?.();
    this.#player?.destroy();
    this.#player = null;
  }

  #open({ createPlayer, Events }: typeof Mpegts, from: number, audio: number): void {
    const { address, audioTracks, videoTracks } = this.#media;
    const url = new URL(`${address}?audio=${audio}&from=${from}`, location.href);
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
    // What has no end was ended by the server. In its place many send a notice at once, which is there to be read.
    player.on(Events.LOADING_COMPLETE, () => {
      clock.setTimer(() => {
        const { buffered, currentTime } = this.#element;
        const isOver =
          buffered.length === 0 || buffered.end(buffered.length - 1) - currentTime < LEAST_SECONDS;
        if (isOver) fail();
      }, TAKING_IN_MS);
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
}
