import { logger } from '../../core/logging/logger';
import { createPublishedValue } from '../../core/publishedValue';
import { clock } from '../../native/clock';
import { isFinalPlaybackError, type PlaybackError } from './playbackErrors';

const DELAYS_MS = [1200, 2500, 4500];
const STALL_MS = 3500;
export const STALL_TICK_MS = 1000;

export type PlaybackStatus = 'buffering' | 'playing' | 'reconnecting' | 'failed';

/** A terminal one ends with a new stream or another try alone. */
type FailureKind = 'terminal' | 'firstFrameTimeout';

export interface WatchedPlayback {
  /** The player is shown, large or small. */
  isFocused: boolean;
  /** By people, or because the end is reached. */
  isPaused: boolean;
  streamId: string;
  streamUrl: string;
  /** The player connects live streams again by itself, and its errors are final. */
  nativeLiveReconnect: boolean;
}

const NOTHING: WatchedPlayback = {
  isFocused: false,
  isPaused: false,
  streamId: '',
  streamUrl: '',
  nativeLiveReconnect: false,
};

/** How playback is doing, and whether a broken stream is started again or given up. */
export class ReconnectPolicy {
  /** Each `reconnectNonce` is a surface of its own. */
  readonly published = createPublishedValue({
    playbackStatus: 'buffering' as PlaybackStatus,
    reconnectNonce: 0,
  });
  readonly #onFailed: (error: PlaybackError) => void;
  #playback = NOTHING;
  #failure: FailureKind | null = null;
  #attempts = 0;
  #lastProgressAt = clock.now();
  #cancelReconnect: (() => void) | null = null;
  /** An error while paused: the picture is dead, and going on has to start it again. */
  #missedError: PlaybackError | null = null;

  constructor(onFailed: (error: PlaybackError) => void) {
    this.#onFailed = onFailed;
  }

  follow(playback: WatchedPlayback): void {
    const before = this.#playback;
    this.#playback = playback;
    if (playback.streamId !== before.streamId || playback.streamUrl !== before.streamUrl)
      this.resetForNewStream();
    // Nobody has waited meanwhile.
    if (before.isPaused && !playback.isPaused) this.#lastProgressAt = clock.now();
    if (this.#cancelReconnect && !(playback.isFocused && !playback.isPaused)) {
      // The attempt was not made; it comes when playback goes on.
      this.#missedError ??= '';
      this.clearReconnectTimer();
      this.#setStatus('buffering');
    }
    if (this.#missedError !== null && playback.isFocused && !playback.isPaused)
      this.scheduleReconnect(this.#missedError);
    this.lookForStall();
  }

  /** Only what is shown changes. */
  readonly lookForStall = (): void => {
    const { playbackStatus } = this.published.get();
    if (playbackStatus === 'failed' || playbackStatus === 'reconnecting') return;
    const { isFocused, isPaused, streamId } = this.#playback;
    const isWatched = isFocused && !isPaused && streamId !== '';
    const isStalled = isWatched && clock.now() - this.#lastProgressAt > STALL_MS;
    if (isStalled) this.#setStatus('buffering');
    else if (!isWatched) this.#setStatus('playing');
  };

  readonly reportProgress = (): void => {
    if (this.#failure || this.#cancelReconnect) return;
    this.#lastProgressAt = clock.now();
    this.#setStatus('playing');
  };

  readonly resetForNewStream = (): void => {
    this.#forgetTrouble();
    this.published.set({ playbackStatus: 'buffering', reconnectNonce: 0 });
  };

  /** The player has reported an error that another start may cure. */
  readonly scheduleReconnect = (error: PlaybackError): void => {
    const { isFocused, isPaused, streamId, streamUrl, nativeLiveReconnect } = this.#playback;
    if (!isFocused || !streamId || !streamUrl || this.#failure === 'terminal') return;
    const isFinal = nativeLiveReconnect || isFinalPlaybackError(error);
    if (isPaused && !isFinal) this.#missedError = error;
    if (!isFinal && (this.#failure || isPaused || this.#cancelReconnect)) return;
    this.#missedError = null;
    const attempt = this.#attempts + 1;
    if (isFinal || attempt > DELAYS_MS.length) {
      this.setPlaybackFailed();
      this.#onFailed(error);
      return;
    }
    this.#setStatus('reconnecting');
    if (error) logger.info(`[PlayerScreen] Reconnect scheduled (attempt ${attempt}/${DELAYS_MS.length})`);
    this.#cancelReconnect = clock.setTimer(
      () => {
        this.#cancelReconnect = null;
        this.#attempts = attempt;
        this.#lastProgressAt = clock.now();
        this.#startSurface();
      },
      DELAYS_MS[attempt - 1]!,
    );
  };

  readonly clearReconnectTimer = (): void => {
    this.#cancelReconnect?.();
    this.#cancelReconnect = null;
  };

  readonly setPlaybackFailed = (kind: FailureKind = 'terminal'): void => {
    this.clearReconnectTimer();
    if (this.#failure !== 'terminal') this.#failure = kind;
    this.#setStatus('failed');
  };

  /** A first frame: whatever was wrong has healed, unless it was final. */
  readonly setPlaybackPlaying = (): void => {
    if (this.#failure === 'terminal') return;
    this.#forgetTrouble();
    this.#setStatus('playing');
  };

  /** People try again. */
  readonly retryNow = (): void => {
    this.#forgetTrouble();
    this.#startSurface();
  };

  #forgetTrouble(): void {
    this.clearReconnectTimer();
    this.#failure = null;
    this.#missedError = null;
    this.#attempts = 0;
    this.#lastProgressAt = clock.now();
  }

  #startSurface(): void {
    const { reconnectNonce } = this.published.get();
    this.published.set({ playbackStatus: 'buffering', reconnectNonce: reconnectNonce + 1 });
  }

  #setStatus(playbackStatus: PlaybackStatus): void {
    const known = this.published.get();
    if (known.playbackStatus !== playbackStatus) this.published.set({ ...known, playbackStatus });
  }
}
