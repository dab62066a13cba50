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
  localContentDigest,
  remoteContentDigest,
  settings,
  remote,
}: {
  anchor: ProviderSyncAnchor;
  localContentDigest: string;
  remoteContentDigest: string;
  /** The digests of what people have set here and there. */
  settings: { local: string; remote: string };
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
  const isNext = remote.revision === anchor.revision + 1;
  if (isNext && remote.parentMutationId !== anchor.mutationId) return 'conflict';
  if (!hasLocalChange) return 'downloadRemote';
  if (localContentDigest === remoteContentDigest) return 'sameContent';
  // An anchor of an earlier version does not know what was set.
  if ([anchor.settingsDigest, settings.remote].includes(settings.local)) return 'joinUnderRemote';
  return settings.remote === anchor.settingsDigest ? 'joinUnderLocal' : 'conflict';
}
