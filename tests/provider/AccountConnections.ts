import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';

/** What an account allows, and how its server counts. */
export interface AccountRules {
  /** How many streams may be watched at the same time. */
  connectionLimit: number;
  /** For so long a stream counts after it was closed. */
  countedSeconds: number;
  /** One too many cuts off the oldest; otherwise it is refused. */
  cutsOldest: boolean;
}

/** Most accounts are for one viewer, and their servers take a moment to notice that somebody has gone. */
export const ONE_VIEWER: AccountRules = { connectionLimit: 1, countedSeconds: 2, cutsOldest: false };

/** A player closes one stream and opens the next; the server may hear of it the other way round. */
const GRACE_MS = 100;

interface Viewing {
  /** The one answer, or those with the pieces of the stream. */
  answers: Set<ServerResponse>;
  countsUntil: number;
}

/** Knows what is being watched with an account, and whether there is room for more. */
export class AccountConnections implements AccountRules {
  connectionLimit = Number.POSITIVE_INFINITY;
  countedSeconds = 0;
  cutsOldest = false;
  /** The most streams that somebody wanted open at the same time, also where one was refused. */
  mostAtOnce = 0;
  readonly #viewings = new Map<unknown, Viewing>();

  /** @param stream the same for all pieces of one; every other answer is a stream of its own */
  async admit(response: ServerResponse, stream: unknown): Promise<boolean> {
    if (this.#openBeside(stream).length >= this.connectionLimit) await wait(GRACE_MS);
    if (response.destroyed) return false;
    const open = this.#openBeside(stream);
    this.mostAtOnce = Math.max(this.mostAtOnce, open.length + 1);
    if (this.cutsOldest) {
      for (const { answers } of open.slice(0, Math.max(0, open.length + 1 - this.connectionLimit)))
        for (const answer of answers) answer.destroy();
    } else if (this.#countBeside(stream) >= this.connectionLimit) return false;

    const viewing = this.#viewings.get(stream) ?? { answers: new Set(), countsUntil: 0 };
    this.#viewings.set(stream, viewing);
    viewing.answers.add(response);
    response.once('close', () => {
      viewing.answers.delete(response);
      const hasBegun = response.headersSent && response.statusCode < 400;
      if (hasBegun) viewing.countsUntil = performance.now() + this.countedSeconds * 1000;
    });
    return true;
  }

  /** As if nobody had watched anything yet. */
  forget(): void {
    this.#viewings.clear();
  }

  #openBeside(stream: unknown): Viewing[] {
    return [...this.#viewings].flatMap(([each, viewing]) =>
      each !== stream && viewing.answers.size > 0 ? [viewing] : [],
    );
  }

  #countBeside(stream: unknown): number {
    for (const [each, { answers, countsUntil }] of this.#viewings)
      if (answers.size === 0 && countsUntil <= performance.now()) this.#viewings.delete(each);
    return this.#viewings.size - (this.#viewings.has(stream) ? 1 : 0);
  }
}
