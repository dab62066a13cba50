import { setTimeout as wait } from 'node:timers/promises';
import { MediaError } from './MediaError';
import type { ProviderAnswer } from './ProviderAnswer';
import type { SourceFailures } from './SourceFailures';
import { SILENCE_MS } from './silence';

/** Seconds before each further question. */
const PAUSES = [0.5, 1, 2, 3, 4, 5];
/** These are meant: a connection that is not free yet has been waited for already. */
const isRefusal = (status: number): boolean => status === 401 || status === 403;
/** Servers lose pieces, and those of live streams go with their time. */
export const isGone = (status: number): boolean => status > 0 && status < 500;
const NOTHING_THERE = 416;

/**
 * Asks a provider that has gone away in the middle of a film until it is back: players have some seconds in hand, and
 * give up at the first refusal.
 */
export class Patience {
  readonly #failures: SourceFailures;
  readonly #isFinal: (status: number) => boolean;
  #hasBegun = false;

  /**
   * @param failures get what is waited for, until that is over
   * @param isFinal whether waiting is of no use after such an answer
   */
  constructor(failures: SourceFailures, isFinal = isRefusal) {
    this.#failures = failures;
    this.#isFinal = isFinal;
  }

  /** Before the first picture people are better served by a quick refusal. */
  begin(): void {
    this.#hasBegun = true;
  }

  /** @param broken why there is a question at all, when it is for the rest of an answer */
  async ask(
    question: (signal: AbortSignal) => Promise<ProviderAnswer>,
    signal: AbortSignal,
    broken: MediaError | null = null,
  ): Promise<ProviderAnswer> {
    let failure = broken;
    for (const pause of broken ? PAUSES : [0, ...PAUSES]) {
      if (failure) {
        if (!this.#hasBegun || this.#isFinal(failure.status ?? 0)) throw failure;
        this.#failures.note(failure);
        await wait(pause * 1000, undefined, { signal });
      }
      const silence = new AbortController();
      const timer = this.#hasBegun ? setTimeout(() => silence.abort(), SILENCE_MS) : undefined;
      const answer = await question(AbortSignal.any([signal, silence.signal]))
        .catch((error: unknown) => {
          signal.throwIfAborted();
          if (silence.signal.aborted) return new MediaError('unreachable');
          if (error instanceof MediaError) return error;
          throw error;
        })
        .finally(() => clearTimeout(timer));
      const hasFailed = answer instanceof MediaError;
      // Some files are shorter than their servers say.
      const isEnd = this.#hasBegun && (hasFailed ? answer.status === NOTHING_THERE : await answer.isEmpty());
      signal.throwIfAborted();
      if (isEnd) throw new MediaError('unreachable');
      if (!hasFailed) {
        if (failure) this.#failures.forget();
        return answer;
      }
      failure = this.#hasBegun && answer.code === 'unreachable' ? new MediaError('away') : answer;
    }
    throw failure;
  }
}
