import type { FileEnds } from './FileEnds';

/** Whoever opens a film once more, as another player does that takes it over, need not ask for its index again. */
export class LastFile {
  #address = '';
  #ends: FileEnds | null = null;

  remember({ href }: URL, ends: FileEnds | null): void {
    this.#address = href;
    this.#ends = ends;
  }

  endsOf({ href }: URL): FileEnds | null {
    return href === this.#address ? this.#ends : null;
  }
}
