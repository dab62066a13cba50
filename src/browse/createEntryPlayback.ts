import type { HomeTabId, MediaInfoRouteParams, PlayerRouteParams } from '../core/routeParams';
import type { CollectionItem, FavoriteItem, ShownWatchedItem } from '../library/collectionTypes';
import { entryDetails } from '../library/playback/entryDetails';
import { entryToPlaybackStream } from '../library/playback/entryToPlaybackStream';
import type { PlaybackStream } from '../library/playback/PlaybackStream';
import type { IPTVLibraryAccessValue } from '../state/contexts/contextValues';
import { findWatchedTitle } from '../state/playback/findWatchedTitle';
import type { EntrySources } from '../state/playback/useEntrySources';

export interface EntryPlaybackServices
  extends EntrySources,
    Pick<IPTVLibraryAccessValue, 'getProviderLibraryCounts'> {
  /** True: it has taken the request. */
  playStream(stream: PlaybackStream): boolean;
  openPlayer(params: PlayerRouteParams): unknown;
  openDetails(params: MediaInfoRouteParams): void;
  /** Says why a channel does not play: its provider has others and not this one, or none have been loaded yet. */
  tellChannelMissing(hasOthers: boolean): void;
}

export interface EntryPlaybackPlace {
  returnTab: HomeTabId;
  /** Whose name and picture the player shows of something watched, where the library has its own. */
  leading: 'entry' | 'record';
}

/** What pressing a favourite or something watched leads to: the player, or the details of the title. */
export function createEntryPlayback(place: EntryPlaybackPlace, services: EntryPlaybackServices) {
  const { returnTab, leading } = place;
  const { getChannelById, getCatchupUrl, playStream } = services;
  let latest = 0;

  /** `null` when something else was pressed meanwhile: a slow provider must not take its place. */
  async function look<T>(search: Promise<T>): Promise<{ record: T } | null> {
    latest += 1;
    const own = latest;
    const record = await search;
    return own === latest ? { record } : null;
  }
  const play = (stream: PlaybackStream, returnContentKey: string, way: PlayerRouteParams = {}) => {
    latest += 1;
    if (!playStream(stream)) return;
    // A channel gives its own name, which changes when people zap.
    const title = stream.type === 'live' ? undefined : (way.title ?? stream.name);
    services.openPlayer({ ...way, title, returnTab, returnScreen: 'Home', returnContentKey });
  };
  const openDetails = (params: MediaInfoRouteParams) => {
    latest += 1;
    services.openDetails({ ...params, returnTab });
  };
  /** A favourite outlives its channel. */
  async function tellMissing({ providerId }: CollectionItem): Promise<void> {
    const found = await look(services.getProviderLibraryCounts(providerId));
    if (found) services.tellChannelMissing(found.record.channels > 0);
  }
  const openEntryDetails = (entry: CollectionItem, returnContentKey: string) =>
    openDetails({ ...entryDetails(entry), returnContentKey });

  return {
    play,
    openDetails,
    openEntryDetails,

    async pressRecent(entry: ShownWatchedItem, key: string): Promise<void> {
      if (entry.type === 'live') {
        const found = await look(getChannelById(entry.id, entry.providerId));
        if (!found) return;
        const stream = entryToPlaybackStream(entry, found.record, leading, getCatchupUrl);
        const way = { focusChannelId: entry.id, returnGroupId: found.record?.group ?? null };
        return stream ? play(stream, key, way) : tellMissing(entry);
      }
      const found = await look(findWatchedTitle(entry, services));
      if (!found) return;
      const stream = entryToPlaybackStream(entry, found.record, leading);
      const title = entry.episodeName || entry.name;
      return stream ? play(stream, key, { title }) : openEntryDetails(entry, key);
    },

    /** Whether it has led anywhere: a channel may have gone, and something else been pressed meanwhile. */
    async pressFavorite(favorite: FavoriteItem, key: string): Promise<boolean> {
      if (favorite.type !== 'live') {
        openEntryDetails(favorite, key);
        return true;
      }
      const found = await look(getChannelById(favorite.id, favorite.providerId));
      if (!found) return false;
      const stream = entryToPlaybackStream(favorite, found.record, 'record');
      if (stream) play(stream, key, { focusChannelId: favorite.id });
      else await tellMissing(favorite);
      return stream !== null;
    },
  };
}
