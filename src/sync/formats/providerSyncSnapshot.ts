/*
 * Builds, checks and reads the snapshot that devices exchange, with one function,
 * normalizeSnapshot, behind all of it. In strict mode, used for writing, anything that does not
 * fit throws; in lenient mode, used for reading and salvaging, stray members and bad collection
 * records are dropped, while broken profiles, lineage or provider references in the settings still
 * throw. Profiles are settled first, since the later checks need their ids. A source without a
 * lineage borrows a fixed one, passes through the same checks and is cut back to a source at the
 * end.
 */
import type { ProviderProfile } from '../../core/providerProfile';
import { jsonInTurns } from '../../core/storage/jsonInTurns';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import { clock } from '../../native/clock';
import {
  hasOnly,
  isDateText,
  isFilledText,
  isRecord,
  isRevision,
  isText,
  type JsonRecord,
} from './jsonChecks';
import { isUnbrokenLineage, LINEAGE_MEMBERS, type ProviderSyncLineage } from './lineage';
import {
  PROVIDER_SYNC_SCHEMA_VERSION,
  type ProviderSyncSnapshot,
  type ProviderSyncSource,
  providerOfEntry,
  sourceOf,
} from './ProviderSyncSource';
import { normalizeSyncedFavorites, normalizeSyncedRecentItems } from './syncedEntries';
import { normalizeGuideUrl, normalizeSyncedProfile } from './syncedProfile';
import { logProviderSyncValidationWarning } from './syncLog';
import {
  normalizeTombstones,
  type ProviderSyncTombstone,
  retainTombstones,
  type ValidationMode,
} from './tombstones';

/**
 * Strict mode refuses a member that is not listed here, so a new snapshot member has to be added
 * both here and where the result is built.
 */
const MEMBERS = [
  'schemaVersion',
  ...LINEAGE_MEMBERS,
  'profiles',
  'currentProviderId',
  'providerUserAgent',
  'globalAdditionalEpgUrls',
  'libraryCustomization',
  'favorites',
  'recentlyWatched',
  'tombstones',
];

/** For a source alone: it takes the way of a snapshot through all checks. */
const NO_LINEAGE: ProviderSyncLineage = {
  vaultId: 'source-validation',
  revision: 1,
  parentRevision: null,
  parentMutationId: null,
  mutationId: 'source-validation',
  sourceDeviceId: 'source-validation',
  createdAt: new Date(0).toISOString(),
};

export function createProviderSyncSnapshot(
  fields: ProviderSyncSource & ProviderSyncLineage & { tombstones: ProviderSyncTombstone[] },
): ProviderSyncSnapshot {
  return normalizeSnapshot({ schemaVersion: PROVIDER_SYNC_SCHEMA_VERSION, ...fields }, 'strict');
}

export async function serializeProviderSyncSnapshot(snapshot: ProviderSyncSnapshot): Promise<string> {
  // Checked again even when the snapshot came from createProviderSyncSnapshot, because a caller
  // may have changed or spread it since. The yield keeps this check and the writing of the text in
  // separate turns.
  const normalized = normalizeSnapshot(snapshot, 'strict');
  await clock.yieldToUi();
  return jsonInTurns(normalized);
}

export function readProviderSyncSnapshot(content: unknown): ProviderSyncSnapshot {
  try {
    return normalizeSnapshot(content, 'lenient');
  } catch (error) {
    // Messages that begin with one of these words pass through as they are. Others, such as
    // 'Unsupported provider type' or a TypeError, are wrapped and kept as the cause.
    const isOurs = error instanceof Error && /^(Invalid|Incomplete|Duplicate)/.test(error.message);
    throw isOurs ? error : new Error('Invalid provider sync snapshot', { cause: error });
  }
}

/** The source as it travels; it fails when other devices could not take it over. */
export function normalizeProviderSyncSource(source: ProviderSyncSource): ProviderSyncSource {
  // The fixed members come after the source so that they win over members of the same name. A
  // stray member survives the spread and is refused by the strict check.
  const fields = { ...source, schemaVersion: PROVIDER_SYNC_SCHEMA_VERSION, ...NO_LINEAGE, tombstones: [] };
  return sourceOf(normalizeSnapshot(fields, 'strict'));
}

/**
 * The source as far as other devices could take it over. A provider whose login is gone here is the one that the others
 * have under its id.
 */
export function salvageProviderSyncSource(
  source: ProviderSyncSource,
  others: readonly ProviderProfile[],
): ProviderSyncSource {
  // A profile that fails the strict check is replaced by the others' profile of the same id, or
  // dropped if they have none. The replacement is not checked here but in the last step, which
  // throws if it is broken.
  const profiles = source.profiles
    .map((profile) => {
      try {
        return normalizeSyncedProfile(profile, 'strict');
      } catch {
        return others.find(({ id }) => id === profile.id);
      }
    })
    .filter((profile) => profile !== undefined);
  const ids = new Set(profiles.map(({ id }) => id));
  const { currentProviderId, libraryCustomization } = source;
  // Order settings and the current provider must be cut down by hand, because even the lenient
  // check throws on an unknown provider there. If club is dropped and was current, null takes its
  // place; club's favourites need no such care, as lenient mode leaves them out.
  const customized = Object.entries(libraryCustomization.profiles).filter(([id]) => ids.has(id));
  const fields = {
    ...source,
    profiles,
    currentProviderId: currentProviderId && ids.has(currentProviderId) ? currentProviderId : null,
    libraryCustomization: { ...libraryCustomization, profiles: Object.fromEntries(customized) },
    schemaVersion: PROVIDER_SYNC_SCHEMA_VERSION,
    ...NO_LINEAGE,
    tombstones: [],
  };
  return sourceOf(normalizeSnapshot(fields, 'lenient'));
}

/**
 * Judges the outer shape only; lists, settings and the current provider are left to later steps.
 * The modes differ in one point: strict also refuses unknown members. The parents may be null but
 * not absent, and whether they suit the revision is a separate question.
 */
function isFrame(value: unknown, mode: ValidationMode): value is JsonRecord & ProviderSyncLineage {
  return (
    isRecord(value) &&
    (mode === 'lenient' || hasOnly(value, MEMBERS)) &&
    value.schemaVersion === PROVIDER_SYNC_SCHEMA_VERSION &&
    isFilledText(value.vaultId) &&
    isRevision(value.revision) &&
    (value.parentRevision === null || isRevision(value.parentRevision)) &&
    (value.parentMutationId === null || isFilledText(value.parentMutationId)) &&
    isFilledText(value.mutationId) &&
    isFilledText(value.sourceDeviceId) &&
    isDateText(value.createdAt) &&
    isText(value.providerUserAgent) &&
    (value.globalAdditionalEpgUrls === undefined || Array.isArray(value.globalAdditionalEpgUrls))
  );
}

/** Members are built in one order, so that a snapshot that is read and written again gives the same text. */
function normalizeSnapshot(value: unknown, mode: ValidationMode): ProviderSyncSnapshot {
  if (!isFrame(value, mode)) throw new Error('Invalid provider sync snapshot');
  // Revision 3 needs parent 2 and a parent change that is not empty; revision 1 needs null for
  // both.
  if (!isUnbrokenLineage(value)) throw new Error('Invalid provider sync revision lineage');
  const { vaultId, revision, parentRevision, parentMutationId, mutationId, sourceDeviceId, createdAt } =
    value;

  const profiles = normalizeProfiles(value.profiles, mode);
  const providerIds = new Set(profiles.map(({ id }) => id));
  const currentProviderId = value.currentProviderId;
  // Null means that no provider is current. An absent member is an error, and so is an id that no
  // profile has, in both modes.
  if (
    currentProviderId !== null &&
    !(isFilledText(currentProviderId) && providerIds.has(currentProviderId))
  ) {
    throw new Error('Invalid current provider');
  }
  const libraryCustomization = normalizeCustomization(value.libraryCustomization, providerIds, mode);
  // Applies one rule to both collections: an entry of an unknown provider throws when strict, and
  // is left out and counted in the log when lenient.
  const ofProviders = <T extends { libraryKey: string }>(entries: T[], logName: string): T[] => {
    const kept = entries.filter((entry) => providerIds.has(providerOfEntry(entry)));
    if (mode === 'strict' && kept.length < entries.length) {
      throw new Error('Invalid collection provider reference');
    }
    logProviderSyncValidationWarning(logName, entries.length - kept.length);
    return kept;
  };
  // Both lists are normalized before either is held against the providers, so a malformed recent
  // item is reported ahead of a favourite with an unknown provider.
  const allFavorites = normalizeSyncedFavorites(value.favorites, mode);
  const allRecent = normalizeSyncedRecentItems(value.recentlyWatched, mode);
  const favorites = ofProviders(allFavorites, 'favorites');
  const recentlyWatched = ofProviders(allRecent, 'recentlyWatched');
  // Has to come after the favourites are filtered, since a tombstone for a favourite that is still
  // there is refused or dropped.
  const tombstones = retainTombstones(
    normalizeTombstones(value.tombstones, mode),
    { revision, createdAt, profiles, favorites },
    mode,
  );
  // The cast rests on isFrame, which let through only an array or undefined.
  const guideUrls = value.globalAdditionalEpgUrls as unknown[] | undefined;

  return {
    schemaVersion: PROVIDER_SYNC_SCHEMA_VERSION,
    vaultId,
    revision,
    parentRevision,
    parentMutationId,
    mutationId,
    sourceDeviceId,
    createdAt,
    profiles,
    currentProviderId,
    providerUserAgent: value.providerUserAgent as string,
    ...(guideUrls && { globalAdditionalEpgUrls: guideUrls.map(normalizeGuideUrl) }),
    libraryCustomization,
    favorites,
    recentlyWatched,
    tombstones,
  };
}

/**
 * Never leaves a profile out: one that cannot be normalized, or a second one with the same id,
 * fails the snapshot in both modes. Ids are compared after normalizing, so blanks around them do
 * not hide a duplicate.
 */
function normalizeProfiles(value: unknown, mode: ValidationMode) {
  if (!Array.isArray(value)) throw new Error('Invalid provider snapshot');
  const seen = new Set<string>();
  return value.map((entry) => {
    const profile = normalizeSyncedProfile(entry, mode);
    if (seen.has(profile.id)) throw new Error('Duplicate provider ID');
    seen.add(profile.id);
    return profile;
  });
}

function normalizeCustomization(value: unknown, providerIds: ReadonlySet<string>, mode: ValidationMode) {
  // Lenient mode asks only for a record and leaves the rest to the normalizer; strict mode also
  // fixes the version and the members.
  const isValid =
    isRecord(value) &&
    (mode === 'lenient' ||
      (hasOnly(value, ['version', 'profiles', 'favoriteOrder']) &&
        value.version === 1 &&
        isRecord(value.profiles)));
  if (!isValid) throw new Error('Invalid library customization');
  const customization = normalizeLibraryCustomizationState(value);
  // Tested on the normalized settings, so only entries that survive normalizing have to name a
  // known provider.
  if (!Object.keys(customization.profiles).every((id) => providerIds.has(id))) {
    throw new Error('Invalid library customization provider reference');
  }
  return customization;
}
