/**
 * What is cut off so soon after its beginning was taken by somebody else, whose television asks anew after little more
 * than a second. Restless servers cut a channel after some seconds, too, which plays on for whoever asks again. Of a film
 * the cut is noticed when its player has used up what came before.
 */
const SOON_MS = { live: 3_000, film: 20_000 };
/** Where a file is shorter than its server says, an answer ends at once. */
const AT_ONCE_MS = 200;
const MOST_CUTS = 3;
/** In that time another player takes over by itself, and nobody has read yet why. */
const PEACE_MS = 1_000;

/**
 * Some accounts end the oldest connection for each new one. Two televisions would take it from each other for ever, so
 * the one that was cut off first gives in: people have chosen something on the other one since.
 */
export class Rivals {
  /** Whatever people choose next may be asked for. */
  #contested = { href: '', cuts: 0, leftUntil: 0 };

  noteCut({ href }: URL, kind: keyof typeof SOON_MS, afterMs: number): void {
    if (afterMs < AT_ONCE_MS) return;
    const isAgain = href === this.#contested.href && afterMs < SOON_MS[kind];
    this.#contested = { href, cuts: isAgain ? this.#contested.cuts + 1 : 1, leftUntil: 0 };
  }

  /** Whether a stream is left to them for now. */
  haveWon({ href }: URL): boolean {
    const { cuts, leftUntil } = this.#contested;
    const now = performance.now();
    if (href !== this.#contested.href) return false;
    if (cuts >= MOST_CUTS) this.#contested = { href, cuts: 0, leftUntil: now + PEACE_MS };
    return cuts >= MOST_CUTS || now < leftUntil;
  }
}
