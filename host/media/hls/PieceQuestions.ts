/*
 * Puts two remedies around a plain question: patience, which repeats it, and the memory of lists
 * that have moved. An answer that breaks off in the middle is continued by a further question for
 * the rest, which takes the same way.
 */
import { MediaError } from '../MediaError';
import { isGone, Patience } from '../Patience';
import type { ProviderRequest } from '../Provider';
import type { ProviderAnswer } from '../ProviderAnswer';
import type { SourceFailures } from '../SourceFailures';
import { MovedLists } from './MovedLists';

type Ask = (url: URL, request: ProviderRequest) => Promise<ProviderAnswer>;

/**
 * Asks for lists and their pieces, for whoever gives up at the first failure: once the source plays, it is asked until its
 * server is back.
 */
export class PieceQuestions {
  readonly #askOnce: Ask;
  readonly #patience: Patience;
  readonly #lists = new MovedLists();

  constructor(askOnce: Ask, failures: SourceFailures) {
    this.#askOnce = askOnce;
    this.#patience = new Patience(failures, isGone);
  }

  noteFirstFrame(): void {
    this.#patience.begin();
  }

  async ask(url: URL, request: ProviderRequest & { signal: AbortSignal }): Promise<ProviderAnswer> {
    // Moved lists are looked up within each attempt, so a repeated question can go to a different
    // place than the one before.
    const ask = (range = request.range, broken?: MediaError) =>
      this.#patience.ask(
        (signal) =>
          this.#lists.ask(url, (place) => this.#askOnce(place, { ...request, range, signal }), signal),
        request.signal,
        broken,
      );
    const answer = await ask();
    await this.#lists.note(url, answer);
    const { takesRanges, offset, length } = answer.facts;
    if (takesRanges && length !== null)
      answer.goOnWith(async (from) => {
        const broken = new MediaError('unreachable');
        // For a part that starts at 1000 and is 500 long, a break at 1200 asks for
        // bytes=1200-1499.
        const rest = await ask(`bytes=${from}-${offset + length - 1}`, broken);
        // A rest that starts elsewhere would repeat or skip bytes in what has already been passed
        // on.
        if (rest.facts.offset === from) return rest;
        rest.close();
        throw broken;
      });
    return answer;
  }
}
