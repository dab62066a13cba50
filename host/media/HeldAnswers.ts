import type { ProviderAnswer } from './ProviderAnswer';

/** A playlist that waits longer for its player is out of date. */
const HOLD_MS = 5_000;

/** What was asked to look at a source, until its player asks the same. So the provider is asked but once. */
export class HeldAnswers {
  readonly #held = new Map<string, { answer: ProviderAnswer; timer: NodeJS.Timeout }>();

  hold({ href }: URL, answer: ProviderAnswer): void {
    this.#forget(href)?.close();
    const timer = setTimeout(() => this.#forget(href)?.close(), HOLD_MS).unref();
    this.#held.set(href, { answer, timer });
  }

  /** Undefined when there is none, or the player wants another part of it. */
  take({ href }: URL, range: string | undefined): ProviderAnswer | undefined {
    if (range !== undefined && range !== 'bytes=0-') return undefined;
    const answer = this.#forget(href);
    // Some servers give no more than a part, which only those can go on with who know of parts.
    const isUsable = answer && !answer.isClosed && (range || answer.facts.length === answer.facts.size);
    return isUsable ? answer : undefined;
  }

  #forget(href: string): ProviderAnswer | undefined {
    const held = this.#held.get(href);
    clearTimeout(held?.timer);
    this.#held.delete(href);
    return held?.answer;
  }
}
