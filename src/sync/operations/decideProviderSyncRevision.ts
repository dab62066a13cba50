/*
 * Decides by lineage first and by content second: identity, then revision, then digests, and the
 * first test that applies settles it. It is a pure function, so the caller carries out the
 * decision.
 */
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
  | 'sameContent';

/** Who has changed since this device and the cloud last agreed. */
export function decideProviderSyncRevision({
  anchor,
  localContentDigest,
  remoteContentDigest,
  remote,
}: {
  anchor: ProviderSyncAnchor;
  localContentDigest: string;
  remoteContentDigest: string;
  remote: ProviderSyncLineage;
}): ProviderSyncRevisionDecision {
  if (remote.vaultId !== anchor.vaultId || remote.revision < 1 || !isUnbrokenLineage(remote))
    return 'blocked';
  if (remote.revision < anchor.revision) return 'remoteBehind';
  const hasLocalChange = localContentDigest !== anchor.contentDigest;
  if (remote.revision === anchor.revision) {
    if (remote.mutationId !== anchor.mutationId) return 'conflict';
    return hasLocalChange ? 'uploadLocal' : 'upToDate';
  }
  // The parent can be checked only one step ahead. From anchor 4, revision 5 has to name the
  // anchor's mutation, while revision 7 names that of revision 6, unknown here.
  const isNext = remote.revision === anchor.revision + 1;
  if (isNext && remote.parentMutationId !== anchor.mutationId) return 'conflict';
  if (!hasLocalChange) return 'downloadRemote';
  return localContentDigest === remoteContentDigest ? 'sameContent' : 'conflict';
}
