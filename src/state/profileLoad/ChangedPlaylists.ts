/*
 * Carries favourites, recently watched items and customizations over to the new ids when a
 * playlist changes. Changes gather in a queue, and a pass inside the provider mutation queue takes
 * all of them at once. It works out the new state, stores it, and only then publishes it to the
 * two controllers. If a step fails, the former state is written back, the changes return to the
 * queue and a timer starts another pass. The markers in the database are cleared only for changes
 * that a pass has carried out.
 */
import { logger } from '../../core/logging/logger';
import type { AsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { clearPendingM3UIdentityAliases, findFilmsOfChannels } from '../../library/catalogue/providerLibrary';
import type { CollectionsController } from '../../library/collections/CollectionsController';
import { normalizeFavoriteCollection } from '../../library/collections/favorites';
import { normalizeRecentlyWatchedCollection } from '../../library/collections/recentlyWatched';
import { storeCollections } from '../../library/collections/storeCollections';
import type { LibraryCustomizationController } from '../../library/customization/LibraryCustomizationController';
import { takeOver } from '../../library/persistence/takeOver';
import { IdentityMoves } from '../../library/playlistChanges/IdentityMoves';
import { migrateM3UCollections } from '../../library/playlistChanges/migrateM3UCollections';
import { migrateM3UCustomization } from '../../library/playlistChanges/migrateM3UCustomization';
import type { PlaylistChange } from '../../library/playlistChanges/PlaylistChange';
import { clock } from '../../native/clock';
import type { Off } from '../../native/off';
import { migrateProviderSeriesMetadataCache } from '../../providers/series/seriesDetailsCache';

const RETRY_MS = 1_000;

export interface ChangedPlaylistServices {
  collections: CollectionsController;
  customization: LibraryCustomizationController;
  runProviderMutation: AsyncMutationQueue;
  /** Before that there is nothing to move: the changes wait. */
  areCollectionsLoaded(): boolean;
}

/**
 * The items and groups of a playlist become others with its next version. What people have made of them moves along, in
 * whole passes one after another.
 */
export class ChangedPlaylists {
  readonly #services: ChangedPlaylistServices;
  #queued: PlaylistChange[] = [];
  #stopRetry: Off | undefined;

  constructor(services: ChangedPlaylistServices) {
    this.#services = services;
  }

  /** Completes with the pass that covers the changes. Never to be waited for inside a provider mutation. */
  readonly migrateM3UIdentities = async (changes: readonly PlaylistChange[] = []): Promise<void> => {
    // Queued before anything else, so changes that come too early are kept. A later call without
    // changes picks them up.
    this.#queued = [...this.#queued, ...changes];
    if (!this.#services.areCollectionsLoaded()) return;
    // The pass may give more than this call brought, or nothing if an earlier pass has already
    // taken its changes.
    const moved = await this.#services.runProviderMutation(() => this.#runPass());
    // Not within the pass: an import may write for seconds before it is their turn, and whatever people mark waits for a pass.
    await clearPendingM3UIdentityAliases(moved).catch((error) =>
      logger.warn('[M3U] Identity migration marker cleanup deferred', error),
    );
  };

  stop(): void {
    // Only the timer goes. Changes in the queue stay there for the next call.
    this.#stopRetry?.();
    this.#stopRetry = undefined;
  }

  /** Gives the changes that are carried out. */
  async #runPass(): Promise<readonly PlaylistChange[]> {
    const changes = this.#queued;
    // Two calls may each queue a change before the first pass begins. That pass takes both, and
    // the second one finds nothing and ends here.
    if (changes.length === 0) return [];
    // Emptied before the first wait, so that changes which arrive during the pass are left for the
    // next one and not lost.
    this.#queued = [];
    const { collections, customization } = this.#services;
    // Without success no change is given back, so its markers stay for the next try.
    return (await takeOver([collections, customization], () => this.#move(changes))) ? changes : [];
  }

  /** Of all films that were channels, only those that people have made something of. */
  async #findFilmsOfChannels(changes: readonly PlaylistChange[]) {
    const { collections, customization } = this.#services;
    const favoriteIds = collections.favoritesRef.current.map(({ providerItemId }) => providerItemId);
    const moves = changes.filter((change) => 'wasOfChannels' in change && change.wasOfChannels);
    // Several changes of one provider need only one search: three for the same id become one.
    const providerIds = [...new Set(moves.map(({ providerId }) => providerId))];
    const films = providerIds.map((providerId) => {
      const marks = customization.libraryCustomizationRef.current.profiles[providerId]?.live;
      // A provider without customizations has no marks, but its favourites still have to be looked
      // up.
      const markedIds = marks ? [...marks.adultProtectedItemIds, ...marks.hiddenItemIds] : [];
      return findFilmsOfChannels(providerId, [...favoriteIds, ...markedIds]);
    });
    return (await Promise.all(films)).flat();
  }

  async #move(changes: PlaylistChange[]): Promise<boolean> {
    const { collections, customization } = this.#services;
    // Reads the present state at each call, which is why it is called again after the slow steps.
    const readMarks = () => ({
      favorites: collections.favoritesRef.current,
      recentlyWatched: collections.recentlyWatchedRef.current,
      libraryCustomization: customization.libraryCustomizationRef.current,
    });
    // Taken once before the try block, so the rollback has something to write back even if the
    // first step fails.
    let before = readMarks();
    try {
      const moves = await IdentityMoves.inTurns(changes);
      const films = await this.#findFilmsOfChannels(changes);
      // People go on meanwhile.
      before = readMarks();
      // Everything is worked out from the one state just read, so favourites, history and
      // customizations move by the same rules.
      const moved = {
        ...migrateM3UCollections(before.favorites, before.recentlyWatched, changes, films, moves),
        libraryCustomization: migrateM3UCustomization(before.libraryCustomization, changes, films, moves),
      };
      // Stored before it is published: if this fails, the controllers still hold the old state,
      // which fits what the rollback writes.
      await storeCollections(moved);
      // The cache goes by provider, so each one is done once, however many changes it has.
      for (const providerId of new Set(changes.map((change) => change.providerId))) {
        await migrateProviderSeriesMetadataCache(providerId, changes, moves);
      }
      collections.publishPersistedCollections(
        normalizeFavoriteCollection(moved.favorites),
        normalizeRecentlyWatchedCollection(moved.recentlyWatched),
      );
      customization.publishPersistedLibraryCustomization(moved.libraryCustomization);
      return true;
    } catch (error) {
      // A failed rollback is only logged, as the changes have to get back into the queue in either
      // case.
      await storeCollections(before).catch((failure) =>
        logger.warn('[M3U] Identity migration rollback failed', failure),
      );
      // The failed changes go before those that came meanwhile, since a later version builds on an
      // earlier one. If A fails while B arrives, the next pass takes A, then B.
      this.#queued = [...changes, ...this.#queued];
      // One timer is enough for all failures, as its pass takes the whole queue.
      this.#stopRetry ??= clock.setTimer(() => {
        // Cleared before the new pass, or a further failure would find the old timer and set none.
        this.#stopRetry = undefined;
        void this.migrateM3UIdentities();
      }, RETRY_MS);
      logger.warn('[M3U] Identity migration deferred', error);
      return false;
    }
  }
}
