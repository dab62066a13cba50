import type { ContentDigests, DigestedSource } from '../formats/contentDigest';
import type { ProviderSyncSnapshot, ProviderSyncSource } from '../formats/ProviderSyncSource';
import { favoriteThing } from '../formats/syncedThings';
import {
  PROVIDER_SYNC_TOMBSTONE_MAX_AGE_MS as MAX_AGE_MS,
  PROVIDER_SYNC_TOMBSTONE_MAX_COUNT as MAX_COUNT,
  PROVIDER_SYNC_TOMBSTONE_MAX_REVISION_AGE as MAX_REVISION_AGE,
} from '../formats/tombstones';
import { type ProviderSyncAnchor, thingsOfAnchor } from '../local/providerSyncRecords';
import type { SourcesToJoin } from './joinSources';

/** This device and the backup, and what the device remembers of it. */
export interface Sides {
  anchor: ProviderSyncAnchor | null;
  local: DigestedSource;
  remote: DigestedSource<ProviderSyncSnapshot>;
}

interface Meaning {
  /** The agreement that tells what each side has removed since. */
  agreement: 'none' | 'last' | 'oneBefore';
  isJoining?: true;
  /** What the cloud lacks was never removed. */
  isOutdatedThere?: true;
  /** Somebody who has not heard of it can bring back what was replaced here. */
  bringsBack?: true;
}

/** What can have happened since this device and the backup last agreed, and what it means for their join. */
const SITUATIONS = {
  /** They have never met, or nothing tells of it. */
  strangers: { agreement: 'none' },
  /** This device has just got the household's key. It may have been a member before. */
  newcomer: { agreement: 'oneBefore', isJoining: true },
  /** Others have gone on from what is known here, however long this device was away. */
  goneOn: { agreement: 'last' },
  /** Two have written at the same moment, and the other one came last. */
  writtenOver: { agreement: 'oneBefore', bringsBack: true },
  /** The cloud is back at an earlier state, or somebody has gone on from there. */
  setBack: { agreement: 'last', isOutdatedThere: true, bringsBack: true },
  /** The same, and the revision that is known here has been written anew by somebody else. */
  setBackAndWrittenOver: { agreement: 'oneBefore', isOutdatedThere: true, bringsBack: true },
  /** It has all again, but not yet as many revisions: whoever was away then has yet to come. */
  recovering: { agreement: 'last', bringsBack: true },
} satisfies Record<string, Meaning>;

export function findSituation({ anchor, local, remote }: Sides): keyof typeof SITUATIONS {
  const snapshot = remote.source;
  if (anchor?.vaultId !== snapshot.vaultId) return 'strangers';
  if (anchor.isUnproven) return 'newcomer';
  if (snapshot.revision < anchor.revision) return 'setBack';
  const isSetBackFrom = ({ things }: Partial<ContentDigests> = {}) =>
    lacksWithoutMark(anchor, things, local.source, snapshot);
  if (!isBuiltOn(anchor, snapshot)) {
    return isSetBackFrom(anchor.base) ? 'setBackAndWrittenOver' : 'writtenOver';
  }
  if (isSetBackFrom(anchor)) return 'setBack';
  return anchor.backFrom === undefined ? 'goneOn' : 'recovering';
}

/** What a join has to know of the past. */
export function termsOfJoin(sides: Sides): Omit<SourcesToJoin, 'local' | 'remote' | 'answer'> {
  const { agreement, isJoining, isOutdatedThere, bringsBack }: Meaning = SITUATIONS[findSituation(sides)];
  const { anchor, remote } = sides;
  if (!anchor || agreement === 'none') return { agreed: {} };
  const { createdAt } = remote.source;
  // Whoever has gone on from the earlier state has the newer word.
  const isNewerThere = createdAt > (anchor.createdAt ?? createdAt);
  return {
    agreed: (agreement === 'last' ? anchor : anchor.base) ?? {},
    sent: anchor.sent,
    former: bringsBack && [...(anchor.former ?? []), ...thingsOfAnchor(anchor)],
    isJoining,
    isOutdatedThere,
    preferred: isOutdatedThere && !isNewerThere ? 'here' : 'there',
  };
}

/** As far as the revisions tell: each names only the one before it. */
const isBuiltOn = ({ revision, mutationId }: ProviderSyncAnchor, snapshot: ProviderSyncSnapshot): boolean =>
  snapshot.revision > revision + 1 ||
  (snapshot.revision === revision && snapshot.mutationId === mutationId) ||
  snapshot.parentMutationId === mutationId;

/**
 * Each removal leaves a mark in the backup for a while. A favourite of an agreement that is gone without one was never
 * removed: the backup comes from a state before it.
 */
function lacksWithoutMark(
  anchor: ProviderSyncAnchor,
  agreedThings: ContentDigests['things'],
  { favorites }: ProviderSyncSource,
  { tombstones, revision, createdAt, ...snapshot }: ProviderSyncSnapshot,
): boolean {
  if (!anchor.createdAt || tombstones.length >= MAX_COUNT) return false;
  const age = Date.parse(createdAt) - Date.parse(anchor.createdAt);
  if (age > MAX_AGE_MS || revision - anchor.revision > MAX_REVISION_AGE) return false;
  const accounted = new Set<string>([
    ...snapshot.favorites.map(({ libraryKey }) => libraryKey),
    ...tombstones.map(({ id }) => id),
  ]);
  const missing = favorites.filter(({ libraryKey }) => !accounted.has(libraryKey));
  if (missing.length === 0) return false;
  const known = new Set(agreedThings);
  return missing.some((favorite) => known.has(favoriteThing(favorite)));
}
