import type { Computer } from '../media/Computer';
import { createVideoElement } from '../media/createVideoElement';
import type { Off } from '../off';
import type { MediaTrack, SystemPlayer, SystemPlayerEvents, VideoSource } from '../systemPlayer';
import { OpenedSource } from './OpenedSource';
import { Reports } from './Reports';

/** Whatever else is asked for: with less in hand, playback would stop whenever a server goes away for a moment. */
const LEAST_SECONDS_AHEAD = 20;

/** The system player over a video element of the page. A view shows the element. */
export class PageSystemPlayer implements SystemPlayer {
  readonly element = createVideoElement();
  readonly #computer: Computer;
  readonly #reports = new Reports();
  readonly #firstFrames = new Set<() => void>();
  readonly #subtitles = new Set<(texts: readonly string[]) => void>();
  #source: OpenedSource | null = null;
  #plays = false;
  #audioTrack: MediaTrack | null = null;
  #subtitleTrack: MediaTrack | null = null;
  #startsAt = 0;

  loop = false;
  playsInBackground = false;
  showsNowPlaying = false;
  timeUpdateSeconds = 1;
  /** The browser decides by itself when it has enough to begin. */
  buffer = { forwardSeconds: 0, minimumSeconds: 0, timeOverSize: true };

  constructor(computer: Computer) {
    this.#computer = computer;
  }

  on<Event extends keyof SystemPlayerEvents>(event: Event, run: (report: SystemPlayerEvents[Event]) => void) {
    return this.#reports.on(event, run);
  }

  /** Once for each source that shows a picture, or is heard where there is none, from now on. */
  onFirstFrame(run: () => void): Off {
    this.#firstFrames.add(run);
    this.#source?.watchFirstFrame();
    return () => void this.#firstFrames.delete(run);
  }

  /** Tells the texts that belong on the picture now. */
  onSubtitles(run: (texts: readonly string[]) => void): Off {
    this.#subtitles.add(run);
    return () => void this.#subtitles.delete(run);
  }

  get preservesPitch(): boolean {
    return this.element.preservesPitch;
  }
  set preservesPitch(preserves: boolean) {
    this.element.preservesPitch = preserves;
  }

  get rate(): number {
    return this.element.playbackRate;
  }
  set rate(rate: number) {
    // A new source would begin with the other one again.
    this.element.defaultPlaybackRate = rate;
    this.element.playbackRate = rate;
  }

  get currentTime(): number {
    return this.#source?.isStarted ? this.element.currentTime : this.#startsAt;
  }
  set currentTime(position: number) {
    if (this.#source?.isStarted) this.element.currentTime = position;
    else this.#startsAt = position;
  }

  get duration(): number {
    return this.#source?.duration ?? 0;
  }

  get audioTracks(): MediaTrack[] {
    return this.#source?.tracks.audio ?? [];
  }
  get subtitleTracks(): MediaTrack[] {
    return this.#source?.tracks.subtitles ?? [];
  }

  get audioTrack(): MediaTrack | null {
    return this.#audioTrack;
  }
  set audioTrack(track: MediaTrack | null) {
    this.#audioTrack = track;
    if (track) this.#source?.chooseAudio(track);
  }

  get subtitleTrack(): MediaTrack | null {
    return this.#subtitleTrack;
  }
  set subtitleTrack(track: MediaTrack | null) {
    this.#subtitleTrack = track;
    this.#source?.chooseSubtitles(track);
  }

  play(): void {
    this.#plays = true;
    this.#source?.follow();
  }

  pause(): void {
    this.#plays = false;
    this.#source?.follow();
  }

  async replaceSource(source: VideoSource | null): Promise<void> {
    const old = this.#source;
    this.#source = null;
    this.#audioTrack = null;
    this.#subtitleTrack = null;
    this.#showSubtitles([]);
    const ended = old?.end();
    if (source) {
      const opened = new OpenedSource(source, {
        element: this.element,
        computer: this.#computer,
        plays: () => this.#plays,
        playsInBackground: () => this.playsInBackground,
        timeUpdateSeconds: this.timeUpdateSeconds,
        secondsAhead: Math.max(this.buffer.forwardSeconds, LEAST_SECONDS_AHEAD),
        startsAt: () => this.#startsAt,
        report: (event, report) => {
          if (this.#source === opened) this.#reports.send(event, report);
        },
        firstFrame: () => {
          if (this.#source === opened) for (const run of [...this.#firstFrames]) run();
        },
        subtitles: (texts) => {
          if (this.#source === opened) this.#showSubtitles(texts);
        },
      });
      this.#source = opened;
      void opened.open();
    }
    this.#startsAt = 0;
    await ended;
  }

  #showSubtitles(texts: readonly string[]): void {
    for (const run of [...this.#subtitles]) run(texts);
  }
}
