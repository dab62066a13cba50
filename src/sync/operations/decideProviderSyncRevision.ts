import type { ContentDigests } from '../formats/contentDigest';
import { isUnbrokenLineage, type ProviderSyncLineage } from '../formats/lineage';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';

export type ProviderSyncRevisionDecision =
  | 'blocked'
  | 'remoteBehind'
  | 'conflict'
  | 'uploadLocal'
  | 'upToDate'
  | 'downloadRemote'
  /** Both sides have come to the same content on their own. */
  | 'sameContent'
  /** Both have watched, and one alone has changed anything else: the cloud, or this device. */
  | 'joinUnderRemote'
  | 'joinUnderLocal';

/** Who has changed since this device and the cloud last agreed. */
export function decideProviderSyncRevision({
  anchor,
  local,
  remote,
  lineage,
}: {
  anchor: ProviderSyncAnchor;
  local: Required<ContentDigests>;
  remote: Required<ContentDigests>;
  /** Of the cloud's revision. */
  lineage: ProviderSyncLineage;
}): ProviderSyncRevisionDecision {
  if (lineage.vaultId !== anchor.vaultId || lineage.revision < 1 || !isUnbrokenLineage(lineage))
    return 'blocked';
  if (lineage.revision < anchor.revision) return 'remoteBehind';
  const hasLocalChange = local.contentDigest !== anchor.contentDigest;
  if (lineage.revision === anchor.revision) {
    if (lineage.mutationId !== anchor.mutationId) return 'conflict';
    return hasLocalChange ? 'uploadLocal' : 'upToDate';
  }
  const isNext = lineage.revision === anchor.revision + 1;
  if (isNext && lineage.parentMutationId !== anchor.mutationId) return 'conflict';
  if (!hasLocalChange) return 'downloadRemote';
  if (local.contentDigest === remote.contentDigest) return 'sameContent';
  // An anchor of an earlier version does not know what was set.
  if ([anchor.settingsDigest, remote.settingsDigest].includes(local.settingsDigest)) return 'joinUnderRemote';
  return remote.settingsDigest === anchor.settingsDigest ? 'joinUnderLocal' : 'conflict';
}
