import type { ServerResponse } from 'node:http';
import { setTimeout as wait } from 'node:timers/promises';

/** What an account allows, and how its server counts. */
export interface AccountRules {
  /** How many streams may be watched at the same time. */
  connectionLimit: number;
  /** For so long a stream counts after it was closed. */
  countedSeconds: number;
  /** One too many cuts off the oldest, as nearly everywhere; otherwise it is refused. */
  cutsOldest: boolean;
}

/** Most accounts are for one viewer, and their servers take a moment to notice that somebody has gone. */
export const ONE_VIEWER: AccountRules = { connectionLimit: 1, countedSeconds: 2, cutsOldest: false };

/** A player closes one stream and opens the next; the server may hear of it the other way round. */
const GRACE_MS = 100;
/** Nobody knows whether a viewer of pieces will ask for the next one. */
const BETWEEN_PIECES_SECONDS = 10;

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
  /** How many streams were cut off for another one. */
  cutOff = 0;
  readonly #viewings = new Map<unknown, Viewing>();
  readonly #sentAway = new Set<unknown>();

  /** @param viewer the same for all pieces of one stream; every other answer is a stream of its own */
  async admit(response: ServerResponse, viewer: unknown): Promise<boolean> {
    if (this.#openBeside(viewer).length >= this.connectionLimit) await wait(GRACE_MS);
    if (response.destroyed) return false;
    this.mostAtOnce = Math.max(this.mostAtOnce, this.#openBeside(viewer).length + 1);
    if (this.cutsOldest) this.#makeRoomFor(viewer);
    else if (this.#countBeside(viewer) >= this.connectionLimit) return false;

    const viewing = this.#viewings.get(viewer) ?? { answers: new Set(), countsUntil: 0 };
    this.#viewings.set(viewer, viewing);
    viewing.answers.add(response);
    response.once('close', () => {
      viewing.answers.delete(response);
      const hasBegun = response.headersSent && response.statusCode < 400;
      const isInPieces = this.cutsOldest && viewer !== response;
      const seconds = isInPieces ? BETWEEN_PIECES_SECONDS : this.countedSeconds;
      if (hasBegun) viewing.countsUntil = performance.now() + seconds * 1000;
    });
    return true;
  }

  /** Whether a viewer of pieces had to make room for another one. */
  hasCutOff(viewer: unknown): boolean {
    return this.#sentAway.has(viewer);
  }

  /** As if nobody had watched anything yet. */
  forget(): void {
    this.#viewings.clear();
  }

  #makeRoomFor(viewer: unknown): void {
    this.#forgetGone();
    const others = [...this.#viewings].filter(([each]) => each !== viewer);
    for (const [each, { answers }] of others.slice(
      0,
      Math.max(0, others.length + 1 - this.connectionLimit),
    )) {
      // Whoever was about to go notices nothing.
      if (answers.size > 0) this.cutOff += 1;
      for (const answer of answers) answer.destroy();
      this.#viewings.delete(each);
      this.#sentAway.add(each);
    }
  }

  #openBeside(viewer: unknown): Viewing[] {
    return [...this.#viewings].flatMap(([each, viewing]) =>
      each !== viewer && viewing.answers.size > 0 ? [viewing] : [],
    );
  }

  #countBeside(viewer: unknown): number {
    this.#forgetGone();
    return this.#viewings.size - (this.#viewings.has(viewer) ? 1 : 0);
  }

  #forgetGone(): void {
    for (const [each, { answers, countsUntil }] of this.#viewings)
      if (answers.size === 0 && countsUntil <= performance.now()) this.#viewings.delete(each);
  }
}
