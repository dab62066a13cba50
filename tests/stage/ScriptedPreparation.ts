import type {
  PreparedAirPlayModule,
  PreparedPictureInPictureModule,
  PreparedPlaybackEvent,
} from '../../src/native/preparedPlayback';

type Call = keyof (PreparedAirPlayModule & PreparedPictureInPictureModule);

/** A device that prepares streams for another screen: it says what it is asked, and reports what a test tells it to. */
export class ScriptedPreparation {
  /** Answers the next call of that name. */
  readonly next: Partial<Record<Call, () => Promise<unknown>>> = {};
  readonly #log: string[];
  readonly #listeners = new Set<(event: PreparedPlaybackEvent) => void>();
  #lastSession = 0;

  constructor(log: string[]) {
    this.#log = log;
  }

  report(status: string, event: Omit<PreparedPlaybackEvent, 'status'> = {}): void {
    for (const listener of this.#listeners)
      listener({ status, sessionId: `s${this.#lastSession}`, ...event });
  }

  #call(name: Call, asked: unknown[], answer?: object): Promise<never> {
    this.#log.push([name, ...asked].join(' '));
    const scripted = this.next[name];
    delete this.next[name];
    return (scripted?.() ?? Promise.resolve(answer)) as Promise<never>;
  }

  #replace(name: Call, sessionId: string, options: object): Promise<never> {
    const { targetUrl, paused } = options as Record<string, unknown>;
    return this.#call(name, [sessionId, targetUrl, paused ? 'paused' : 'playing'], { status: 'playing' });
  }

  readonly module: PreparedAirPlayModule & PreparedPictureInPictureModule = {
    prepare: (options) => {
      const { targetUrl, startPositionMs } = options as Record<string, unknown>;
      this.#lastSession += 1;
      const stream = { sessionId: `s${this.#lastSession}`, url: 'local.m3u8' };
      return this.#call('prepare', [targetUrl, startPositionMs], stream);
    },
    start: (id) => this.#call('start', [id], { status: 'starting' }),
    replace: (id, options) => this.#replace('replace', id, options),
    replaceSource: (id, options) => this.#replace('replaceSource', id, options),
    seek: (id, position) =>
      this.#call('seek', [id, position], { status: 'seek-ready', absolutePositionMs: position }),
    getState: (id) => this.#call('getState', [id], { status: 'playing' }),
    play: (id) => this.#call('play', [id], { status: 'playing' }),
    pause: (id) => this.#call('pause', [id], { status: 'paused' }),
    stop: (id) => this.#call('stop', [id ?? 'all']),
    completeRestoreUserInterface: (_id, _token, requestId, isRestored) =>
      this.#call('completeRestoreUserInterface', [requestId, isRestored]),
    addListener: (run) => {
      this.#listeners.add(run);
      return () => this.#listeners.delete(run);
    },
  };
}
