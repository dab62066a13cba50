import type {
  MediaTrack,
  SystemPlayer,
  SystemPlayerEvents,
  VideoSource,
} from '../../src/native/systemPlayer';

type Listeners = { [Event in keyof SystemPlayerEvents]?: ((report: SystemPlayerEvents[Event]) => void)[] };

/** A system player that plays nothing and reports what a test tells it to. */
export class ScriptedSystemPlayer implements SystemPlayer {
  loop = true;
  preservesPitch = false;
  rate = 1;
  playsInBackground = true;
  showsNowPlaying = true;
  timeUpdateSeconds = 0;
  buffer = { forwardSeconds: 0, minimumSeconds: 0, timeOverSize: false };
  currentTime = 0;
  audioTrack: MediaTrack | null = null;
  subtitleTrack: MediaTrack | null = null;
  duration = 0;
  audioTracks: MediaTrack[] = [];
  subtitleTracks: MediaTrack[] = [];
  isPlaying = false;
  source: VideoSource | null;
  readonly #listeners: Listeners = {};

  constructor(source: VideoSource | null = null) {
    this.source = source;
  }

  play(): void {
    this.isPlaying = true;
  }

  pause(): void {
    this.isPlaying = false;
  }

  async replaceSource(source: VideoSource | null): Promise<void> {
    this.source = source;
  }

  on<Event extends keyof SystemPlayerEvents>(event: Event, run: (report: SystemPlayerEvents[Event]) => void) {
    const listeners = this.#listenersOf(event);
    listeners.push(run);
    return () => void listeners.splice(listeners.indexOf(run), 1);
  }

  report<Event extends keyof SystemPlayerEvents>(event: Event, report: SystemPlayerEvents[Event]): void {
    for (const run of [...this.#listenersOf(event)]) run(report);
  }

  #listenersOf<Event extends keyof SystemPlayerEvents>(event: Event) {
    this.#listeners[event] ??= [];
    return this.#listeners[event] as ((report: SystemPlayerEvents[Event]) => void)[];
  }
}
