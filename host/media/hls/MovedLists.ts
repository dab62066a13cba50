import { FORM_BYTES, mediaForm } from '../mediaForm';
import type { ProviderAnswer } from '../ProviderAnswer';

/**
 * Players ask for a list again and again, and servers that send them on to another place count each who comes to the first
 * one as a viewer more. So a list is asked for where it was found.
 */
export class MovedLists {
  /** By the addresses under which players know them. */
  readonly #places = new Map<string, URL>();

  async note({ href }: URL, answer: ProviderAnswer): Promise<void> {
    const place = answer.facts.url;
    const hasMoved = place.href !== href && mediaForm(await answer.look(FORM_BYTES)) === 'hls';
    if (hasMoved) this.#places.set(href, place);
  }

  /** Whoever has paused or was cut off has to begin at the first place all the same. */
  async ask(
    url: URL,
    ask: (place: URL) => Promise<ProviderAnswer>,
    signal: AbortSignal,
  ): Promise<ProviderAnswer> {
    const place = this.#places.get(url.href);
    if (place)
      try {
        return await ask(place);
      } catch {
        signal.throwIfAborted();
      }
    const answer = await ask(url);
    // Not before: where nobody answers it is the network, and the pieces in hand are good for the place alone.
    this.#places.delete(url.href);
    return answer;
  }
}
