import { createPublishedValue } from '../../../core/publishedValue';
import type { LibraryChannel } from '../../../library/libraryTypes';

interface EpgBounds {
  minStart: number;
  maxEnd: number;
}

/** The time for which programmes of the channels are stored. Each page of channels is asked for once. */
export class GuideBounds {
  readonly known = createPublishedValue<EpgBounds | null>(null);
  #revision: unknown;
  #asked = new Set<string>();

  async read(
    channels: readonly LibraryChannel[],
    revision: unknown,
    getBounds: (channels: readonly LibraryChannel[]) => Promise<EpgBounds | null>,
  ): Promise<void> {
    if (revision !== this.#revision) this.#asked = new Set();
    this.#revision = revision;
    const asked = this.#asked;
    const fresh = channels.filter(({ id }) => !asked.has(id));
    if (fresh.length === 0) return;
    for (const { id } of fresh) asked.add(id);
    const bounds = await getBounds(fresh).catch(() => null);
    if (asked !== this.#asked || !bounds) return;
    const known = this.known.get() ?? bounds;
    this.known.set({
      minStart: Math.min(known.minStart, bounds.minStart),
      maxEnd: Math.max(known.maxEnd, bounds.maxEnd),
    });
  }
}
