import type { CollectionItem } from '../collectionTypes';
import { getScopedItemId, type ItemIdentity } from '../keys/itemIdentity';
import { buildLibraryKey, parseLibraryKey } from '../keys/libraryKey';
import type { LibrarySection } from '../libraryTypes';
import { readRecordingId } from '../playback/readRecordingId';

export type FavoriteIdentity = Pick<CollectionItem, 'id' | 'libraryKey'> &
  Partial<Pick<CollectionItem, 'providerId' | 'providerItemId'>>;

/** What a favourite made from the item stands for: of an episode, the series; of a recording, its channel. */
export function resolveFavoriteItemIdentity(
  item: ItemIdentity & { seriesId?: string },
  type: LibrarySection,
): FavoriteIdentity {
  const libraryKey = getScopedItemId(item);
  const parts = parseLibraryKey(libraryKey);
  const providerId = item.providerId || parts?.providerId;
  if (type === 'series' && item.seriesId) {
    const { seriesId } = item;
    const series = parseLibraryKey(seriesId);
    if (series?.kind === 'series') {
      return {
        id: seriesId,
        libraryKey: seriesId,
        providerId: series.providerId,
        providerItemId: series.itemId,
      };
    }
    if (providerId) {
      const key = buildLibraryKey(providerId, 'series', seriesId);
      return { id: key, libraryKey: key, providerId, providerItemId: seriesId };
    }
  }
  const recording = type === 'live' ? readRecordingId(libraryKey) : null;
  if (recording) {
    const { channelId } = recording;
    const providerItemId = parseLibraryKey(channelId)?.itemId;
    return { id: channelId, libraryKey: channelId, providerId, providerItemId };
  }
  const providerItemId = item.providerItemId || parts?.itemId;
  return { id: String(item.id), libraryKey, providerId, providerItemId };
}
