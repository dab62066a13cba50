/**
 * Servers count in whole seconds, and begin anew after three without a question from the household. After twice as long, the
 * question of another television in between has not joined two rows to one.
 */
const REST_MS = 6500;
/** Locked out is who asks forty times without a rest: two televisions may ask as much at the same moment. */
const MOST_IN_A_ROW = 20;
/** What nobody waits for leaves some of them to those who come meanwhile. */
const MOST_BEFOREHAND = 16;
/** Of many questions at the same moment, a web server refuses all but the first few. */
const GAP_MS = 60;

interface Question {
  isAwaited: boolean;
  go(): void;
}

/** What a provider was asked without a rest, and what it is yet to be asked. */
interface Row {
  length: number;
  sentAt: number;
  /** When the server may have counted the last question. */
  countedAt: number;
  waiting: Set<Question>;
  timer?: NodeJS.Timeout;
}

export interface Turns {
  /** Completes when the server may be asked: most of the time at once. */
  awaitTurn(hostname: string, isAwaited: boolean, signal: AbortSignal): Promise<void>;
  /** A slow server counts a question long after it was sent, but never after its answer. */
  noteAnswer(hostname: string): void;
}

/** All servers of a provider lock out together. */
const providerOf = (hostname: string) => hostname.split('.').slice(-2).join('.');

/**
 * Many servers lock out a household for good that asks them forty questions without a rest. So each provider gets its
 * rests, whoever asks: first comes what somebody waits for.
 */
export class Pace implements Turns {
  readonly #rows = new Map<string, Row>();

  awaitTurn(hostname: string, isAwaited: boolean, signal: AbortSignal): Promise<void> {
    const row = this.#rowOf(hostname);
    return new Promise((resolve, reject) => {
      const giveUp = () => {
        row.waiting.delete(question);
        reject(signal.reason);
      };
      const question = {
        isAwaited,
        go() {
          signal.removeEventListener('abort', giveUp);
          resolve();
        },
      };
      if (signal.aborted) return giveUp();
      signal.addEventListener('abort', giveUp, { once: true });
      row.waiting.add(question);
      this.#proceed(row);
    });
  }

  noteAnswer(hostname: string): void {
    this.#rowOf(hostname).countedAt = performance.now();
  }

  #rowOf(hostname: string): Row {
    const provider = providerOf(hostname);
    const never = Number.NEGATIVE_INFINITY;
    const row = this.#rows.get(provider) ?? {
      length: 0,
      sentAt: never,
      countedAt: never,
      waiting: new Set(),
    };
    this.#rows.set(provider, row);
    return row;
  }

  #proceed(row: Row): void {
    clearTimeout(row.timer);
    const questions = [...row.waiting];
    const question = questions.find(({ isAwaited }) => isAwaited) ?? questions[0];
    if (!question) return;
    const now = performance.now();
    if (now - row.countedAt >= REST_MS) row.length = 0;
    const hasRoom = row.length < (question.isAwaited ? MOST_IN_A_ROW : MOST_BEFOREHAND);
    const turnAt = hasRoom ? row.sentAt + GAP_MS : row.countedAt + REST_MS;
    const isDue = turnAt <= now;
    if (isDue) {
      row.waiting.delete(question);
      row.length += 1;
      row.sentAt = now;
      row.countedAt = now;
      question.go();
    }
    // Timers end a little early: whoever waited for another whole gap then took twice as long.
    row.timer = setTimeout(() => this.#proceed(row), isDue ? GAP_MS : turnAt - now).unref();
  }
}
