import { MediaError } from './MediaError';

/** Nobody who comes back later remembers what was said. */
const REMEMBERED_MS = 120_000;
const LONGEST_SECONDS = 60;

/**
 * Providers send a short film in place of a channel, which says that the account has expired, or that nothing is on. Who has
 * seen it asks for the channel once more, and need not see the same again.
 */
export class Notices {
  #last = { href: '', size: 0, from: 0 };

  /** @param seconds of a channel in pieces that has an end */
  refuseSecond(url: URL, seconds: number): void {
    if (seconds > LONGEST_SECONDS) return;
    if (this.sizeAt(url) === seconds) throw new MediaError('notice');
    // Players may open it twice before they show anything.
    this.note(url, seconds, seconds * 500);
  }

  /**
   * @param size of what came in place of a channel and has ended: in bytes, or in seconds
   * @param seenAfterMs how long it takes to see it
   */
  note({ href }: URL, size: number, seenAfterMs = 0): void {
    this.#last = { href, size, from: performance.now() + seenAfterMs };
  }

  /** Of what people have seen there just now. */
  sizeAt({ href }: URL): number | null {
    const { from, size } = this.#last;
    const passedMs = performance.now() - from;
    return href === this.#last.href && passedMs >= 0 && passedMs < REMEMBERED_MS ? size : null;
  }
}
