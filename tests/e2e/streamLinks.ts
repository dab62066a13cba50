import type Database from 'better-sqlite3';
import { RECENTLY_WATCHED_KEY } from '../../src/core/storage/storageKeys';
import { buildLibraryKey } from '../../src/library/keys/libraryKey';
import { CHANNELS_TO_TRY, type StreamName } from '../media/streamsToTry';
import type { ProviderServer } from '../provider/startProviderServer';

/** As the launcher's row has it. */
export const linkTo = (kind: 'live' | 'recent', id = '' as string | number) =>
  `de.orvani.redizevodeziz://top-shelf?kind=${kind}&id=${id}`;

/** Leads to the streams to try. Where they lie in long lists is of no interest then. */
export class StreamLinks {
  readonly #provider: ProviderServer;
  #profile = '';

  constructor(provider: ProviderServer) {
    this.#provider = provider;
  }

  /** Films can be opened by a link when they have been watched. */
  watch(store: Database.Database, films: readonly StreamName[]): void {
    this.#profile = String(
      store.prepare("SELECT value FROM items WHERE key = 'vl.v4.current-provider'").pluck().get(),
    );
    const entries = films.map((name) => ({
      id: this.#keyOf(name),
      libraryKey: this.#keyOf(name),
      providerId: this.#profile,
      providerItemId: String(this.#provider.idOf(name)),
      type: 'vod',
      name,
      lastWatchedAt: 1,
    }));
    store
      .prepare('INSERT OR REPLACE INTO items (key, value) VALUES (?, ?)')
      .run(RECENTLY_WATCHED_KEY, JSON.stringify(entries));
  }

  to(name: StreamName): string {
    return name in CHANNELS_TO_TRY
      ? linkTo('live', this.#provider.idOf(name))
      : linkTo('recent', this.#keyOf(name));
  }

  #keyOf(name: StreamName): string {
    return buildLibraryKey(this.#profile, 'movie', String(this.#provider.idOf(name)));
  }
}
