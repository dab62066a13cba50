import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import { joinEntries, ofProviders } from './joinSources';
import { ThreeWayJoin } from './ThreeWayJoin';
import { underSharedIds } from './underSharedIds';

/**
 * The backup that a device joins, with what people have watched and liked there in the same providers: a television that
 * was set up by hand would lose it.
 */
export function bringAlong(
  local: ProviderSyncSource,
  snapshot: ProviderSyncSnapshot,
  anchor: ProviderSyncAnchor | null,
): ProviderSyncSnapshot {
  const known = (!anchor?.isUnproven && anchor?.things) || [];
  const own = ofProviders(snapshot.profiles, underSharedIds(local, snapshot.profiles));
  return { ...snapshot, ...joinEntries(new ThreeWayJoin(known, false), own, snapshot) };
}
