import { hasMissingRemoteFavoriteOrder } from '../../library/collections/favorites';
import { clock } from '../../native/clock';
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { type ContentDigests, type DigestedSource, digestContent } from '../formats/contentDigest';
import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import { normalizeProviderSyncSource } from '../formats/providerSyncSnapshot';
import type { ProviderSyncAnchor } from '../local/providerSyncRecords';
import { decideProviderSyncRevision, type ProviderSyncRevisionDecision } from './decideProviderSyncRevision';
import { type JoinedSources, joinSources, type SourcesToJoin } from './joinSources';
import type { ProviderSyncOperationContext } from './ProviderSyncOperationContext';
import { findSituation, type Sides, termsOfJoin } from './situations';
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
  const agreement = agreementWith(sides.anchor, sides.remote.source.vaultId);
  const hasAgreement = agreement !== null;
  const decision = agreement ? decide(agreement, sides) : decideAnew(sides);
  if (decision !== 'conflict' && decision !== 'remoteBehind' && !(await wouldLose(decision, sides))) {
    return { hasAgreement, decision };
  }
  const joined = await joinWithBackup(sides, crypto);
  return { hasAgreement, decision: joined.hasQuestion ? 'conflict' : 'join', joined };
}

/** Only one side has changed. With its content alone, something would be gone that nobody has removed. */
async function wouldLose(decision: ProviderSyncRevisionDecision, sides: Sides): Promise<boolean> {
  const [local, remote] = [sides.local.source, sides.remote.source];
  switch (decision) {
    case 'downloadRemote':
      return (
        // Nobody here has seen that the cloud has no order of favourites.
        hasMissingRemoteFavoriteOrder(local.libraryCustomization, remote.libraryCustomization) ||
        findSituation(sides) === 'setBack' ||
        (await isTypedAnew(local, remote))
      );
    case 'uploadLocal':
      return isTypedAnew(local, remote);
    default:
      return false;
  }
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

/** Whoever removes a provider and types it anew has not removed what the family has locked and liked in it. */
const isTypedAnew = async (local: ProviderSyncSource, remote: ProviderSyncSource): Promise<boolean> =>
  (await findTwins(local.profiles, remote.profiles)).size > 0;

/** Joins what is here with the backup, by what this device remembers of it. */
export const joinWithBackup = (
  sides: Sides,
  crypto: Pick<ProviderSyncCrypto, 'digest'>,
  answer?: SourcesToJoin['answer'],
): Promise<JoinedSources> =>
  joinSources({ ...termsOfJoin(sides), local: sides.local, remote: sides.remote, answer }, crypto);

export function anchorAt(
  { vaultId, revision, mutationId, createdAt }: ProviderSyncSnapshot,
  digests: ContentDigests,
): ProviderSyncAnchor {
  return { vaultId, revision, mutationId, createdAt, ...digests };
}
