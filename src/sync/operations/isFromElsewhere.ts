import type { ContentDigests } from '../formats/contentDigest';
import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import { favoriteThing } from '../formats/syncedThings';
import {
  PROVIDER_SYNC_TOMBSTONE_MAX_AGE_MS as MAX_AGE_MS,
  PROVIDER_SYNC_TOMBSTONE_MAX_COUNT as MAX_COUNT,
  PROVIDER_SYNC_TOMBSTONE_MAX_REVISION_AGE as MAX_REVISION_AGE,
} from '../formats/tombstones';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';

/**
 * Each removal leaves a mark in the backup for a while. Where a favourite is gone without one, the cloud had been set back
 * to an earlier state, and somebody has gone on from there: nothing that it lacks was removed.
 */
export function isFromElsewhere(
  anchor: Pick<ProviderSyncAnchor, 'createdAt' | 'revision'> | null,
  { things = [] }: Partial<ContentDigests>,
  { favorites }: ProviderSyncSource,
  { tombstones, revision, createdAt, ...snapshot }: ProviderSyncSnapshot,
): boolean {
  if (!anchor?.createdAt || tombstones.length >= MAX_COUNT) return false;
  const age = Date.parse(createdAt) - Date.parse(anchor.createdAt);
  if (age > MAX_AGE_MS || revision - anchor.revision > MAX_REVISION_AGE) return false;
  const accounted = new Set<string>([
    ...snapshot.favorites.map(({ libraryKey }) => libraryKey),
    ...tombstones.map(({ id }) => id),
  ]);
  const missing = favorites.filter(({ libraryKey }) => !accounted.has(libraryKey));
  if (missing.length === 0) return false;
  const known = new Set(things);
  return missing.some((favorite) => known.has(favoriteThing(favorite)));
}
