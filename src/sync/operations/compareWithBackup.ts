import { clock } from '../../native/clock';
import { contentDigest } from '../formats/contentDigest';
import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import { normalizeProviderSyncSource } from '../formats/providerSyncSnapshot';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import { decideProviderSyncRevision, type ProviderSyncRevisionDecision } from './decideProviderSyncRevision';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';

export interface LocalProviderSyncSource {
  source: ProviderSyncSource;
  digest: string;
}

/** What is here, as other devices could take it over; fails when they could not. */
export async function readValidLocalSource({
  crypto,
  getLocalSource,
}: Pick<ProviderSyncOperationContext, 'crypto' | 'getLocalSource'>): Promise<LocalProviderSyncSource> {
  const source = normalizeProviderSyncSource(await getLocalSource());
  await clock.yieldToUi();
  return { source, digest: await contentDigest(source, crypto) };
}

/** A key that has only just arrived is no agreement with what the backup holds. */
export function agreementWith(anchor: ProviderSyncAnchor | null, vaultId: string): ProviderSyncAnchor | null {
  return anchor?.vaultId === vaultId && !anchor.isUnproven ? anchor : null;
}

export interface BackupComparison {
  /** Without an earlier agreement there is no telling who has changed. */
  hasAgreement: boolean;
  decision: ProviderSyncRevisionDecision;
}

export function compareWithBackup({
  anchor,
  localDigest,
  remoteDigest,
  snapshot,
}: {
  anchor: ProviderSyncAnchor | null;
  localDigest: string;
  remoteDigest: string;
  snapshot: ProviderSyncSnapshot;
}): BackupComparison {
  const agreement = agreementWith(anchor, snapshot.vaultId);
  if (!agreement) {
    return { hasAgreement: false, decision: localDigest === remoteDigest ? 'sameContent' : 'conflict' };
  }
  const decision = decideProviderSyncRevision({
    anchor: agreement,
    localContentDigest: localDigest,
    remoteContentDigest: remoteDigest,
    remote: snapshot,
  });
  return { hasAgreement: true, decision };
}

export function anchorAt(
  { vaultId, revision, mutationId }: ProviderSyncSnapshot,
  digest: string,
): ProviderSyncAnchor {
  return { vaultId, revision, mutationId, contentDigest: digest };
}
