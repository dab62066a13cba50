const groupOf = (id: string) => Number.parseInt(id.slice(4, 8), 16) ^ Number.parseInt(id.slice(-4), 16);

/**
 * The ids of a playlist's items ("m3u:" and two hashes). The browser keeps a list of all texts that stand in a Set and
 * goes through it whenever it collects garbage: half a million of them hold up the screen for 50 ms each time.
 */
export class PlaylistIdSet {
  readonly #groups: string[][] = [];
  size = 0;

  /** False when the id is there already. */
  add(id: string): boolean {
    const index = groupOf(id);
    const group = this.#groups[index];
    if (!group) this.#groups[index] = [id];
    else if (group.includes(id)) return false;
    else group.push(id);
    this.size += 1;
    return true;
  }
}
