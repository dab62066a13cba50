import { createPublishedValue } from '../../../core/publishedValue';
import type { LibraryChannel } from '../../../library/libraryTypes';

interface EpgBounds {
  minStart: number;
  maxEnd: number;
}

interface KnownBounds {
  /** The guide that they belong to. */
  revision: unknown;
  bounds: EpgBounds | null;
}

/** The time for which programmes of the channels are stored. Each page of channels is asked for once. */
export class GuideBounds {
  /** Those of the guide before, until there is an answer about the new one. */
  readonly known = createPublishedValue<KnownBounds>({ revision: undefined, bounds: null });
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
    if (asked !== this.#asked) return;
    const before = this.known.get();
    const known = before.revision === revision ? before.bounds : null;
    this.known.set({ revision, bounds: known && bounds ? uniteBounds(known, bounds) : (known ?? bounds) });
  }
}

const uniteBounds = (a: EpgBounds, b: EpgBounds): EpgBounds => ({
  minStart: Math.min(a.minStart, b.minStart),
  maxEnd: Math.max(a.maxEnd, b.maxEnd),
});
