import { hasOnly, isDateText, isFilledText, isRecord, isRevision, pick } from './jsonChecks';
import type { ProviderSyncLineage } from './lineage';
import type { ProviderSyncSource } from './ProviderSyncSource';
import { logProviderSyncValidationWarning } from './syncLog';

/** Says that a provider or a favourite was removed, and by which change. */
export interface ProviderSyncTombstone
  extends Pick<ProviderSyncLineage, 'revision' | 'mutationId' | 'sourceDeviceId' | 'createdAt'> {
  collection: 'provider' | 'favorite';
  /** The profile's id or the favourite's library key. */
  id: string;
}

/** Strict for what this device writes, lenient for what it reads. */
export type ValidationMode = 'strict' | 'lenient';

export const PROVIDER_SYNC_TOMBSTONE_MAX_COUNT = 256;
export const PROVIDER_SYNC_TOMBSTONE_MAX_REVISION_AGE = 64;
export const PROVIDER_SYNC_TOMBSTONE_MAX_AGE_MS = 90 * 24 * 60 * 60 * 1000;

type Moment = Pick<ProviderSyncLineage, 'revision' | 'createdAt'>;

const MEMBERS = [
  'collection',
  'id',
  'revision',
  'mutationId',
  'sourceDeviceId',
  'createdAt',
] as const satisfies (keyof ProviderSyncTombstone)[];
const { compare } = new Intl.Collator('en');

const keyOf = ({ collection, id }: ProviderSyncTombstone): string => `${collection}:${id}`;

function isTombstone(value: unknown, mode: ValidationMode): value is ProviderSyncTombstone {
  return (
    isRecord(value) &&
    (mode === 'lenient' || hasOnly(value, MEMBERS)) &&
    (value.collection === 'provider' || value.collection === 'favorite') &&
    isFilledText(value.id) &&
    isRevision(value.revision) &&
    isFilledText(value.mutationId) &&
    isFilledText(value.sourceDeviceId) &&
    isDateText(value.createdAt)
  );
}

function isRecent(tombstone: ProviderSyncTombstone, { revision, createdAt }: Moment): boolean {
  return (
    revision - tombstone.revision <= PROVIDER_SYNC_TOMBSTONE_MAX_REVISION_AGE &&
    Date.parse(createdAt) - Date.parse(tombstone.createdAt) <= PROVIDER_SYNC_TOMBSTONE_MAX_AGE_MS
  );
}

export function normalizeTombstones(value: unknown, mode: ValidationMode): ProviderSyncTombstone[] {
  if (!Array.isArray(value)) throw new Error('Invalid tombstone collection');
  const byKey = new Map<string, ProviderSyncTombstone>();
  for (const entry of value) {
    const isValid = isTombstone(entry, mode);
    const isNew = isValid && !byKey.has(keyOf(entry));
    if (isNew) byKey.set(keyOf(entry), pick(entry, MEMBERS));
    else if (mode === 'strict') {
      throw new Error(isValid ? 'Duplicate tombstone record' : 'Invalid provider sync tombstone');
    }
  }
  logProviderSyncValidationWarning('tombstones', value.length - byKey.size);
  return [...byKey.values()];
}

/** What a snapshot may carry on: recent ones, the newest first, and none for what is there. */
export function retainTombstones(
  tombstones: ProviderSyncTombstone[],
  snapshot: Moment & Pick<ProviderSyncSource, 'profiles' | 'favorites'>,
  mode: ValidationMode,
): ProviderSyncTombstone[] {
  const retained = tombstones
    .filter((tombstone) => isRecent(tombstone, snapshot))
    .sort(
      (a, b) =>
        b.revision - a.revision ||
        compare(b.createdAt, a.createdAt) ||
        compare(a.collection, b.collection) ||
        compare(a.id, b.id),
    )
    .slice(0, PROVIDER_SYNC_TOMBSTONE_MAX_COUNT);
  const present = presentIds(snapshot);
  const sound = retained.filter(
    (tombstone) =>
      tombstone.revision <= snapshot.revision && !present[tombstone.collection].has(tombstone.id),
  );
  if (mode === 'strict' && sound.length < retained.length) {
    throw new Error('Invalid provider sync tombstone state');
  }
  logProviderSyncValidationWarning('tombstones', retained.length - sound.length);
  return sound;
}

function presentIds({ profiles, favorites }: Pick<ProviderSyncSource, 'profiles' | 'favorites'>) {
  return {
    provider: new Set(profiles.map(({ id }) => id)),
    favorite: new Set<string>(favorites.map(({ libraryKey }) => libraryKey)),
  };
}

/** The tombstones of a new revision: those that still count, and one for each thing that it no longer has. */
export function buildProviderSyncTombstones({
  previous,
  current,
  ...change
}: {
  previous: Pick<ProviderSyncSource, 'profiles' | 'favorites'> & { tombstones: ProviderSyncTombstone[] };
  current: Pick<ProviderSyncSource, 'profiles' | 'favorites'>;
} & Pick<
  ProviderSyncLineage,
  'revision' | 'mutationId' | 'sourceDeviceId' | 'createdAt'
>): ProviderSyncTombstone[] {
  const before = presentIds(previous);
  const now = presentIds(current);
  const tombstones = previous.tombstones.filter(
    (tombstone) => isRecent(tombstone, change) && !now[tombstone.collection].has(tombstone.id),
  );
  const byKey = new Map(tombstones.map((tombstone) => [keyOf(tombstone), tombstone]));
  for (const collection of ['provider', 'favorite'] as const) {
    for (const id of before[collection]) {
      if (now[collection].has(id)) continue;
      const tombstone = pick({ ...change, collection, id }, MEMBERS);
      byKey.set(keyOf(tombstone), tombstone);
    }
  }
  return [...byKey]
    .sort(([keyA, a], [keyB, b]) => b.revision - a.revision || compare(keyA, keyB))
    .slice(0, PROVIDER_SYNC_TOMBSTONE_MAX_COUNT)
    .map(([, tombstone]) => tombstone);
}
