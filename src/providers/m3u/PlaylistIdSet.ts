import { NumberPairs } from './NumberPairs';

/** As many hexadecimal digits as a whole number holds. */
const DIGITS = 13;

/** The ids of a playlist's items: "m3u:" and two hashes. */
export class PlaylistIdSet {
  readonly #ids = new NumberPairs();
  size = 0;

  /** False when the id is there already. */
  add(id: string): boolean {
    const address = Number.parseInt(id.slice(4, 4 + DIGITS), 16);
    const naming = Number.parseInt(id.slice(-DIGITS), 16);
    if (this.#ids.add(address + naming, naming) === naming) return false;
    this.size += 1;
    return true;
  }
}
