import { logger } from '../../core/logging/logger';
import { queryChannels, queryMovies, querySeries } from '../../library/catalogue/providerLibrary';
import type { LibraryKind } from '../../library/libraryTypes';
import type { M3UIdentityEntry } from '../../library/playlistChanges/m3uIdentityAliases';
import { channelIdentity, movieIdentity, seriesIdentities } from './playlistIdentityEntries';

const PAGE_ITEMS = 60_000;

/** Stored ids by what their items were known by. */
class IdsByText {
  readonly #ids = new Map<string, Set<string>>();

  add(text: string, id: string): void {
    const known = this.#ids.get(text);
    if (known) known.add(id);
    else this.#ids.set(text, new Set([id]));
  }

  /** An id that shares its text with another one identifies nothing. */
  only(text: string): string | undefined {
    const known = this.#ids.get(text);
    return known?.size === 1 ? [...known][0] : undefined;
  }
}

/** Finds the stored items of a library that was written without an identity index. */
export class LegacyM3ULocatorIndex {
  readonly #byLocator = { item: new IdsByText(), episode: new IdsByText() };
  readonly #bySignature = { item: new IdsByText(), episode: new IdsByText() };

  add({ identityKind, itemId, locator, metadataSignature }: M3UIdentityEntry): void {
    if (/^https?:\/\//i.test(locator)) this.#byLocator[identityKind].add(locator, itemId);
    this.#bySignature[identityKind].add(metadataSignature, itemId);
  }

  find({ identityKind, locator, metadataSignature }: M3UIdentityEntry) {
    return {
      byLocator: this.#byLocator[identityKind].only(locator),
      bySignature: this.#bySignature[identityKind].only(metadataSignature),
    };
  }
}

async function addPages<T>(
  index: LegacyM3ULocatorIndex,
  readPage: (options: { limit: number; offset: number; includeAdult: true }) => Promise<T[]>,
  identitiesOf: (item: T) => Iterable<M3UIdentityEntry>,
  signal: AbortSignal | undefined,
): Promise<void> {
  for (let offset = 0; !signal?.aborted; offset += PAGE_ITEMS) {
    const page = await readPage({ limit: PAGE_ITEMS, offset, includeAdult: true });
    if (signal?.aborted) return;
    for (const item of page) for (const entry of identitiesOf(item)) index.add(entry);
    if (page.length < PAGE_ITEMS) return;
  }
}

/** An abort ends the reading quietly; the import that follows stops by itself. */
export async function loadLegacyM3ULocatorIndex(
  profileId: string,
  kinds: readonly LibraryKind[],
  signal?: AbortSignal,
): Promise<LegacyM3ULocatorIndex> {
  const index = new LegacyM3ULocatorIndex();
  try {
    if (kinds.includes('live')) {
      await addPages(
        index,
        (page) => queryChannels(profileId, page),
        (item) => [channelIdentity(item)],
        signal,
      );
    }
    if (kinds.includes('movie')) {
      await addPages(
        index,
        (page) => queryMovies(profileId, page),
        (item) => [movieIdentity(item)],
        signal,
      );
    }
    if (kinds.includes('series')) {
      await addPages(index, (page) => querySeries(profileId, page), seriesIdentities, signal);
    }
  } catch (error) {
    if (signal?.aborted) return index;
    logger.warn('[M3U] Legacy identity index unavailable', error);
    throw new Error('M3U legacy identity index unavailable', { cause: error });
  }
  return index;
}
