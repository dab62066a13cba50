import { hasMissingRemoteFavoriteOrder } from '../../library/collections/favorites';
import { clock } from '../../native/clock';
import { type ContentDigests, type DigestedSource, digestContent } from '../formats/contentDigest';
import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import { normalizeProviderSyncSource } from '../formats/providerSyncSnapshot';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import { decideProviderSyncRevision, type ProviderSyncRevisionDecision } from './decideProviderSyncRevision';
import { joinSources } from './joinSources';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';

/** What is here, as other devices could take it over; fails when they could not. */
export async function readValidLocalSource({
  crypto,
  getLocalSource,
}: Pick<ProviderSyncOperationContext, 'crypto' | 'getLocalSource'>): Promise<DigestedSource> {
  const source = normalizeProviderSyncSource(await getLocalSource());
  await clock.yieldToUi();
  return { source, digests: await digestContent(source, crypto) };
}

/** A key that has only just arrived is no agreement with what the backup holds. */
export function agreementWith(anchor: ProviderSyncAnchor | null, vaultId: string): ProviderSyncAnchor | null {
  return anchor?.vaultId === vaultId && !anchor.isUnproven ? anchor : null;
}

export interface BackupComparison {
  /** Without an earlier agreement there is no telling who has changed. */
  hasAgreement: boolean;
  decision: ProviderSyncRevisionDecision | 'join';
  /** What both sides have come to, where that can be told. */
  joined?: ProviderSyncSource;
}

export function compareWithBackup({
  anchor,
  local,
  remote,
}: {
  anchor: ProviderSyncAnchor | null;
  local: DigestedSource;
  remote: DigestedSource<ProviderSyncSnapshot>;
}): BackupComparison {
  const { source: snapshot, digests: remoteDigests } = remote;
  const agreement = agreementWith(anchor, snapshot.vaultId);
  if (!agreement) {
    const isSame = local.digests.contentDigest === remoteDigests.contentDigest;
    return { hasAgreement: false, decision: isSame ? 'sameContent' : 'conflict' };
  }
  const decision = decideProviderSyncRevision({
    anchor: agreement,
    localContentDigest: local.digests.contentDigest,
    remoteContentDigest: remoteDigests.contentDigest,
    remote: snapshot,
  });
  if (decision !== 'conflict') return { hasAgreement: true, decision };
  const agreed = isBuiltOn(agreement, snapshot) ? agreement : agreement.base;
  const joined = agreed && joinSources(agreed, local, remote);
  return joined ? { hasAgreement: true, decision: 'join', joined } : { hasAgreement: true, decision };
}

/** False when another device has written over what is known here: what both had alike is older then. */
const isBuiltOn = ({ revision, mutationId }: ProviderSyncAnchor, snapshot: ProviderSyncSnapshot): boolean =>
  snapshot.revision > revision + 1 || snapshot.parentMutationId === mutationId;

/** The order of favourites here would be gone, and nobody has seen that the cloud has none. */
export const lacksFavoriteOrder = (local: ProviderSyncSource, remote: ProviderSyncSource): boolean =>
  hasMissingRemoteFavoriteOrder(local.libraryCustomization, remote.libraryCustomization);

export function anchorAt(
  { vaultId, revision, mutationId }: ProviderSyncSnapshot,
  digests: ContentDigests,
): ProviderSyncAnchor {
  return { vaultId, revision, mutationId, ...digests };
}
