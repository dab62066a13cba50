import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { TV_TOP_SHELF_KEY } from '../../core/storage/storageKeys';
import type { FavoriteItem, RecentlyWatchedItem } from '../../library/collectionTypes';
import type { VLAndroidTvPreview } from '../../native/androidTvPreview';
import { clock } from '../../native/clock';
import { TopShelfGuideLoader, type TopShelfGuideSources } from './TopShelfGuideLoader';
import { buildTvTopShelfPayload, selectTopShelfItems } from './tvTopShelfPayload';

export interface TopShelfContent {
  currentProfile: ProviderProfile | null;
  visibleRecentlyWatched: readonly RecentlyWatchedItem[];
  visibleFavorites: readonly FavoriteItem[];
  /**
   * Only for launchers that show programmes: it costs reads for every channel of the row. Another object stands for
   * another guide.
   */
  guideSources?: TopShelfGuideSources;
}

/** Keeps the launcher's row in step with what the current profile watches and likes. */
export class TopShelfPublisher {
  readonly #preview: VLAndroidTvPreview | null;
  #guide: { loader: TopShelfGuideLoader; key: string; sources: TopShelfGuideSources } | undefined;

  constructor(preview: VLAndroidTvPreview | null) {
    this.#preview = preview;
  }

  /** Publishes the content now and when its guide grows, until the returned function is called. */
  start({
    currentProfile,
    visibleRecentlyWatched,
    visibleFavorites,
    guideSources,
  }: TopShelfContent): () => void {
    if (!currentProfile) {
      this.#guide = undefined;
      this.#preview?.clear().catch((error) => {
        logger.error('Error clearing Android TV preview channel payload', error);
      });
      return () => {};
    }
    const isOwn = (item: RecentlyWatchedItem | FavoriteItem) => item.providerId === currentProfile.id;
    const recentlyWatched = visibleRecentlyWatched.filter(isOwn);
    const favorites = visibleFavorites.filter(isOwn);
    const now = clock.now();
    let latest = '';
    const publish = () => {
      const guide = loader?.guide;
      const json = JSON.stringify(
        buildTvTopShelfPayload(currentProfile.id, recentlyWatched, favorites, now, guide),
      );
      if (json !== latest) this.#publish(json);
      latest = json;
    };
    const loader =
      guideSources && this.#getGuide(currentProfile, recentlyWatched, favorites, guideSources, now);
    if (loader) loader.onChange = publish;
    publish();
    return () => {
      if (loader) loader.onChange = null;
    };
  }

  /** The guide of an earlier run goes on while it is about the same channels and comes from the same place. */
  #getGuide(
    profile: ProviderProfile,
    recentlyWatched: readonly RecentlyWatchedItem[],
    favorites: readonly FavoriteItem[],
    sources: TopShelfGuideSources,
    now: number,
  ): TopShelfGuideLoader {
    const items = selectTopShelfItems(recentlyWatched, favorites);
    const channels = new Map(
      [...items.recent, ...items.favorites]
        .filter(({ type }) => type === 'live')
        .map((item) => [item.libraryKey, item]),
    );
    const key = JSON.stringify([profile, [...channels.keys()]]);
    const known = this.#guide;
    if (known?.key === key && known.sources === sources) return known.loader;
    const loader = new TopShelfGuideLoader(sources, now);
    this.#guide = { loader, key, sources };
    for (const item of channels.values()) void loader.load(item);
    return loader;
  }

  /** Neither is waited for: the store keeps the order of the calls. */
  #publish(json: string): void {
    AsyncStorage.setItem(TV_TOP_SHELF_KEY, json).catch((error) => {
      logger.error('Error saving tvOS Top Shelf payload', error);
    });
    this.#preview?.publishPayload(json).catch((error) => {
      logger.error('Error syncing Android TV preview channel payload', error);
    });
  }
}
