import type { PreparedPlaybackEvent } from '../../../native/preparedPlayback';
import { finiteNonNegative } from '../finiteNonNegative';

/** How far the device is with the stream that it was asked for last. People are told once for every tenth. */
export class PreparationProgress {
  readonly #onProgress: (percent: number, isNews: boolean) => void;
  #token: string | null = null;
  #toldTenth = -1;

  constructor(onProgress: (percent: number, isNews: boolean) => void) {
    this.#onProgress = onProgress;
  }

  get isRunning(): boolean {
    return this.#token !== null;
  }

  start(requestToken: string): void {
    this.#token = requestToken;
    this.#toldTenth = -1;
  }

  /** With a token: unless another stream is being prepared by now. */
  end(requestToken = this.#token): void {
    if (requestToken === this.#token) this.#token = null;
  }

  report({ requestToken, preparationProgress }: PreparedPlaybackEvent): void {
    if (!requestToken || requestToken !== this.#token) return;
    const percent = Math.min(100, Math.floor(finiteNonNegative(preparationProgress) ?? 0));
    const tenth = Math.floor(percent / 10);
    const isNews = tenth > this.#toldTenth;
    if (isNews) this.#toldTenth = tenth;
    this.#onProgress(percent, isNews);
  }
}
