import { hasMissingRemoteFavoriteOrder } from '../../library/collections/favorites';
import { clock } from '../../native/clock';
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { type ContentDigests, type DigestedSource, digestContent } from '../formats/contentDigest';
import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import { normalizeProviderSyncSource } from '../formats/providerSyncSnapshot';
import { type ProviderSyncAnchor, thingsOfAnchor } from '../local/providerSyncRecords';
import { decideProviderSyncRevision, type ProviderSyncRevisionDecision } from './decideProviderSyncRevision';
import { isFromElsewhere } from './isFromElsewhere';
import { type JoinedSources, joinSources, type SourcesToJoin } from './joinSources';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { findTwins } from './underSharedIds';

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

export interface Sides {
  anchor: ProviderSyncAnchor | null;
  local: DigestedSource;
  remote: DigestedSource<ProviderSyncSnapshot>;
}

export interface BackupComparison {
  /** Without an earlier agreement there is no telling who has changed. */
  hasAgreement: boolean;
  decision: Exclude<ProviderSyncRevisionDecision, 'remoteBehind'> | 'join';
  /** What both sides have come to, unless one of them has it already. */
  joined?: JoinedSources;
}

export async function compareWithBackup(
  sides: Sides,
  crypto: Pick<ProviderSyncCrypto, 'digest'>,
): Promise<BackupComparison> {
  const { anchor, local, remote } = sides;
  const agreement = agreementWith(anchor, remote.source.vaultId);
  const hasAgreement = agreement !== null;
  const decision = agreement ? decide(agreement, sides) : decideAnew(sides);
  if (decision !== 'conflict' && decision !== 'remoteBehind') {
    const isJoined =
      (decision === 'downloadRemote' &&
        (lacksFavoriteOrder(local.source, remote.source) ||
          isFromElsewhere(agreement, agreement ?? {}, local.source, remote.source))) ||
      ((decision === 'downloadRemote' || decision === 'uploadLocal') &&
        (await isTypedAnew(local.source, remote.source)));
    if (!isJoined) return { hasAgreement, decision };
  }
  const joined = await joinWithBackup(sides, crypto);
  return { hasAgreement, decision: joined.hasQuestion ? 'conflict' : 'join', joined };
}

const decide = (anchor: ProviderSyncAnchor, { local, remote }: Sides) =>
  decideProviderSyncRevision({
    anchor,
    localContentDigest: local.digests.contentDigest,
    remoteContentDigest: remote.digests.contentDigest,
    remote: remote.source,
  });

const decideAnew = ({ local, remote }: Sides) =>
  local.digests.contentDigest === remote.digests.contentDigest ? 'sameContent' : 'conflict';

/** The order of favourites here would be gone, and nobody has seen that the cloud has none. */
const lacksFavoriteOrder = (local: ProviderSyncSource, remote: ProviderSyncSource): boolean =>
  hasMissingRemoteFavoriteOrder(local.libraryCustomization, remote.libraryCustomization);

/** Whoever removes a provider and types it anew has not removed what the family has locked and liked in it. */
const isTypedAnew = async (local: ProviderSyncSource, remote: ProviderSyncSource): Promise<boolean> =>
  (await findTwins(local.profiles, remote.profiles)).size > 0;

/** Joins what is here with the backup, by what this device remembers of it. */
export function joinWithBackup(
  { anchor, local, remote }: Sides,
  crypto: Pick<ProviderSyncCrypto, 'digest'>,
  answer?: SourcesToJoin['answer'],
): Promise<JoinedSources> {
  const { source: snapshot } = remote;
  const own = anchor?.vaultId === snapshot.vaultId ? anchor : null;
  const isJoining = own?.isUnproven === true;
  const isBehind = own !== null && !isJoining && snapshot.revision < own.revision;
  const isAgreed = own !== null && !isJoining && (isBehind || isBuiltOn(own, snapshot));
  const agreed: Partial<ContentDigests> = (isAgreed ? own : own?.base) ?? {};
  const isOutdatedThere = isBehind || (!isJoining && isFromElsewhere(own, agreed, local.source, snapshot));
  // Whoever has gone on from the earlier state has the newer word.
  const isOlderThere = isOutdatedThere && !(snapshot.createdAt > (own?.createdAt ?? snapshot.createdAt));
  const preferred = isOlderThere ? 'here' : 'there';
  const mayBringBack = isOutdatedThere || !isAgreed || own.backFrom !== undefined;
  const former = own && !isJoining && mayBringBack ? [...(own.former ?? []), ...thingsOfAnchor(own)] : [];
  const terms = { isJoining, isOutdatedThere, former, preferred, answer } as const;
  return joinSources({ agreed, sent: own?.sent, local, remote, ...terms }, crypto);
}

/** False when another device has written over what is known here: what both had alike is older then. */
const isBuiltOn = ({ revision, mutationId }: ProviderSyncAnchor, snapshot: ProviderSyncSnapshot): boolean =>
  snapshot.revision > revision + 1 ||
  (snapshot.revision === revision && snapshot.mutationId === mutationId) ||
  snapshot.parentMutationId === mutationId;

export function anchorAt(
  { vaultId, revision, mutationId, createdAt }: ProviderSyncSnapshot,
  digests: ContentDigests,
): ProviderSyncAnchor {
  return { vaultId, revision, mutationId, createdAt, ...digests };
}
