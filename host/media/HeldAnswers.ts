import type { ProviderAnswer } from './ProviderAnswer';

/** A playlist that waits longer for its player is out of date. */
const HOLD_MS = 5_000;

/** What was asked to look at a source, until its player asks the same. So the provider is asked but once. */
export class HeldAnswers {
  readonly #held = new Map<string, ProviderAnswer>();

  hold({ href }: URL, answer: ProviderAnswer): void {
    this.#held.get(href)?.close();
    this.#held.set(href, answer);
  }

  /** Undefined when there is none, or the player wants another part of it. */
  take({ href }: URL, range: string | undefined): ProviderAnswer | undefined {
    if (range !== undefined && range !== 'bytes=0-') return undefined;
    const answer = this.#held.get(href);
    this.#held.delete(href);
    // Some servers give no more than a part, which only those can go on with who know of parts.
    const isUsable = answer && !answer.isClosed && (range || answer.facts.length === answer.facts.size);
    return isUsable ? answer : undefined;
  }

  /** From now on the player is expected. What it does not come for is closed. */
  awaitPlayer(): void {
    setTimeout(() => {
      for (const answer of this.#held.values()) answer.close();
      this.#held.clear();
    }, HOLD_MS).unref();
  }
}
