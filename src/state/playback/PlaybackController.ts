import { logger } from '../../core/logging/logger';
import { sanitizeError } from '../../core/logging/redaction';
import { createPublishedValue } from '../../core/publishedValue';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { MediaFailure } from '../../native/media/mediaFailures';

/** Gives the stream with an address that plays; asked anew for every request. Of a renewal people know nothing. */
export type ResolveStream = (
  stream: PlaybackStream,
  signal: AbortSignal,
  isRenewal: boolean,
) => Promise<PlaybackStream>;

export interface PublishedPlayback {
  currentStream: PlaybackStream | null;
  /** Rises with every play and stop. */
  playbackSessionGeneration: number;
  playbackError: string | null;
  /** Why, where the provider has said so. */
  playbackFailure?: MediaFailure;
  isResolving: boolean;
}

function messageOf(error: unknown): string {
  const redacted = sanitizeError(error);
  if (typeof redacted === 'string') return redacted;
  const message = (redacted as { message?: unknown } | null | undefined)?.message;
  return typeof message === 'string' ? message : '';
}

/** Holds the one request to play something. Only the latest request is ever answered. */
export class PlaybackController {
  readonly published = createPublishedValue<PublishedPlayback>({
    currentStream: null,
    playbackSessionGeneration: 0,
    playbackError: null,
    isResolving: false,
  });

  readonly #resolveStream: ResolveStream;
  #generation = 0;
  #resolution: AbortController | undefined;
  /** As it was asked for: a retry needs a fresh address. */
  #requested: PlaybackStream | undefined;

  constructor(resolveStream: ResolveStream) {
    this.#resolveStream = resolveStream;
  }

  /** What `playbackSessionGeneration` will be for screens with their next update. */
  readonly getPlaybackSessionGeneration = (): number => this.#generation;

  /** The stream is current at once, so that the player can open while its address is being resolved. */
  readonly playStream = (stream: PlaybackStream): true => this.#play(stream, false);

  readonly retryStream = (isRenewal = false): void => {
    if (this.#requested) this.#play(this.#requested, isRenewal);
  };

  #play(stream: PlaybackStream, isRenewal: boolean): true {
    this.#requested = stream;
    this.#startSession(stream);
    const resolution = new AbortController();
    this.#resolution = resolution;
    void this.#resolve(stream, resolution.signal, isRenewal);
    return true;
  }

  readonly clearPlaybackError = (): void => this.#publish({ playbackError: null });

  readonly stopStream = (): void => {
    this.#requested = undefined;
    this.#startSession(null);
  };

  unmount(): void {
    this.#generation += 1;
    this.#resolution?.abort();
  }

  #startSession(currentStream: PlaybackStream | null): void {
    this.#generation += 1;
    this.#resolution?.abort();
    this.#resolution = undefined;
    this.#publish({
      currentStream,
      playbackSessionGeneration: this.#generation,
      playbackError: null,
      isResolving: currentStream !== null,
    });
  }

  async #resolve(stream: PlaybackStream, signal: AbortSignal, isRenewal: boolean): Promise<void> {
    const generation = this.#generation;
    let outcome: Partial<PublishedPlayback>;
    try {
      outcome = { currentStream: await this.#resolveStream(stream, signal, isRenewal), playbackError: null };
    } catch (error) {
      logger.warn('[Playback] Provider link resolution failed', error);
      outcome = {
        playbackError: messageOf(error) || 'provider-playback-resolution-failed',
        playbackFailure: (Object(error) as { failure?: MediaFailure }).failure,
      };
    }
    if (generation === this.#generation) this.#publish({ ...outcome, isResolving: false });
  }

  #publish(change: Partial<PublishedPlayback>): void {
    this.published.set({ ...this.published.get(), ...change });
  }
}
