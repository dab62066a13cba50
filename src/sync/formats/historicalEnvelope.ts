/*
 * Recognises, decrypts and checks provider sync backups written in older forms, and hands them
 * back in the shapes used today. Text is first sorted into one of two v4 drafts by its exact
 * member names and its metadata. The vault key then opens it to plain JSON, which must repeat the
 * envelope's metadata before a snapshot or a deletion marker is built. The legacy-v5-kvs variant
 * goes a shorter way: parsing here does not yield it, and the imported decrypt and verify
 * functions deliver its finished result. Failures throw, so no partly checked data is returned.
 */
import type { EncryptedText, ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import type { HistoricalProviderSyncVariant } from '../../state/providerSync/ProviderSyncState';
import {
  hasExactly,
  isDateText,
  isFilledText,
  isRecord,
  isRevision,
  type JsonRecord,
  pick,
} from './jsonChecks';
import type { ProviderSyncLineage } from './lineage';
import {
  canonicalProviderSyncEnvelopeMetadata,
  createProviderSyncDeletionMarker,
  ENVELOPE_MEMBERS,
  hasCipher,
  hasMetadata,
  METADATA_MEMBERS,
  type ProviderSyncDeletionMarker,
  type ProviderSyncEnvelope,
} from './ProviderSyncEnvelope';
import type { ProviderSyncSnapshot, ProviderSyncSource } from './ProviderSyncSource';
import {
  decryptProviderSyncEnvelope,
  isVaultKey,
  verifyProviderSyncDeletionEnvelope,
} from './providerSyncEncryption';
import { createProviderSyncSnapshot, normalizeProviderSyncSource } from './providerSyncSnapshot';
import type { ProviderSyncTombstone } from './tombstones';

/** The first draft knew no deletion and did not name the change before. */
export interface FirstDraftEnvelope extends Omit<ProviderSyncLineage, 'parentMutationId'>, EncryptedText {
  schemaVersion: 4;
}

export type SecondDraftEnvelope = Omit<ProviderSyncEnvelope, 'schemaVersion'> & { schemaVersion: 4 };

/** A backup in a form that earlier versions wrote. */
export type HistoricalProviderSyncEnvelope =
  | { variant: 'draft-v4-a'; envelope: FirstDraftEnvelope }
  | { variant: 'draft-v4-b'; envelope: SecondDraftEnvelope }
  | { variant: 'legacy-v5-kvs'; envelope: ProviderSyncEnvelope };

export type OpenedProviderSyncEnvelope =
  | { state: 'active'; snapshot: ProviderSyncSnapshot }
  | { state: 'deleted'; marker: ProviderSyncDeletionMarker };

const SCHEMA_VERSION = 4;
/**
 * The order counts as well as the names: these members are serialised in this order as the
 * additional data of the decryption. Moving one would change that text, and existing first drafts
 * would no longer authenticate.
 */
const FIRST_DRAFT_METADATA = [
  'schemaVersion',
  'vaultId',
  'revision',
  'parentRevision',
  'mutationId',
  'sourceDeviceId',
  'createdAt',
] as const satisfies (keyof FirstDraftEnvelope)[];
export const FIRST_DRAFT_MEMBERS = [
  ...FIRST_DRAFT_METADATA,
  'ciphertext',
  'nonce',
  'authenticationTag',
] as const satisfies (keyof FirstDraftEnvelope)[];

const CONTENT_MEMBERS = [
  'profiles',
  'currentProviderId',
  'providerUserAgent',
  'libraryCustomization',
  'favorites',
  'recentlyWatched',
  'tombstones',
];
const TOMBSTONE_MEMBERS = ['collection', 'id', 'revision', 'mutationId', 'sourceDeviceId'];

const invalidSnapshot = () => new Error('Historical provider sync snapshot is invalid');

/** The first draft as if it had named its state and the change before it. */
function asSecondDraft(record: JsonRecord): JsonRecord {
  // A first revision has no parent and gets null. A later one gets an id that can be derived again
  // at any time: vault "v" at revision 5 with parentRevision 4 yields "draft-v4-a:v:4".
  const { vaultId, revision, parentRevision } = record;
  return {
    ...record,
    state: 'active',
    parentMutationId: revision === 1 ? null : `draft-v4-a:${vaultId}:${parentRevision}`,
  };
}

export function parseHistoricalProviderSyncEnvelope(text: string): HistoricalProviderSyncEnvelope {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    // No JSON is none of the forms.
  }
  if (isRecord(value) && hasCipher(value)) {
    // The exact member check runs on the raw value, the metadata check on a copy that has state
    // and parentMutationId added. The raw value is what gets returned, so the added members stay
    // out of the envelope and of the text that is authenticated later.
    if (hasExactly(value, FIRST_DRAFT_MEMBERS) && hasMetadata(asSecondDraft(value), SCHEMA_VERSION)) {
      return { variant: 'draft-v4-a', envelope: value as unknown as FirstDraftEnvelope };
    }
    if (hasExactly(value, ENVELOPE_MEMBERS) && hasMetadata(value, SCHEMA_VERSION)) {
      return { variant: 'draft-v4-b', envelope: value as unknown as SecondDraftEnvelope };
    }
  }
  throw new Error('Unsupported provider sync v4 variant');
}

export function stateOfHistorical(historical: HistoricalProviderSyncEnvelope): 'active' | 'deleted' {
  return historical.variant === 'draft-v4-a' ? 'active' : historical.envelope.state;
}

/** Opens a historical backup as one of today's form. */
export async function decryptHistoricalProviderSyncEnvelope(
  historical: HistoricalProviderSyncEnvelope,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<OpenedProviderSyncEnvelope> {
  if (!isVaultKey(key)) throw new Error('Historical provider sync encryption key is invalid');
  // Only a failure to open gets this message, with the first error kept as its cause. Content that
  // decrypts but is malformed throws other errors further down.
  const opened = await open(historical, key, crypto).catch((cause) => {
    throw new Error('Historical provider sync authentication failed', { cause });
  });
  // A result that is no string is already complete. Only the two drafts come back as plain text
  // that still has to be parsed and checked.
  if (typeof opened !== 'string') return opened;

  let content: unknown;
  try {
    content = JSON.parse(opened);
  } catch {
    throw invalidSnapshot();
  }
  // The cast holds because a first draft counts as active and a legacy-v5-kvs backup has already
  // returned above, which leaves the second draft as the one that can be deleted here.
  return stateOfHistorical(historical) === 'deleted'
    ? { state: 'deleted', marker: parseDeletionMarker(content, historical.envelope as SecondDraftEnvelope) }
    : { state: 'active', snapshot: parseActiveSnapshot(content, historical) };
}

async function open(
  { variant, envelope }: HistoricalProviderSyncEnvelope,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<OpenedProviderSyncEnvelope | string> {
  if (variant === 'legacy-v5-kvs') {
    return envelope.state === 'deleted'
      ? { state: 'deleted', marker: await verifyProviderSyncDeletionEnvelope(envelope, key, crypto) }
      : { state: 'active', snapshot: await decryptProviderSyncEnvelope(envelope, key, crypto) };
  }
  // Decryption needs the same additional data that was used when encrypting. The first draft takes
  // the plain JSON of its seven metadata members, the second the canonical form it shares with the
  // current envelope, so the choice has to follow the variant.
  const additionalData =
    variant === 'draft-v4-a'
      ? JSON.stringify(pick(envelope, FIRST_DRAFT_METADATA))
      : canonicalProviderSyncEnvelopeMetadata(envelope);
  const { ciphertext, nonce, authenticationTag } = envelope;
  return crypto.decrypt({ key, ciphertext, nonce, authenticationTag, additionalData });
}

/**
 * Strict comparison suits the texts, numbers and null that metadata consists of; two separately
 * parsed objects would never be equal. One differing name is enough to throw.
 */
function assertSameLineage(content: JsonRecord, envelope: object, names: readonly string[]): void {
  if (names.some((name) => content[name] !== (envelope as JsonRecord)[name])) {
    throw new Error('Historical provider sync metadata mismatch');
  }
}

function parseActiveSnapshot(
  content: unknown,
  { variant, envelope }: HistoricalProviderSyncEnvelope,
): ProviderSyncSnapshot {
  const isFirstDraft = variant === 'draft-v4-a';
  // The decrypted content of an active second draft does not repeat the state, so that name is
  // taken out before the exact check. The content of a deletion marker does include it.
  const metadata = isFirstDraft ? FIRST_DRAFT_METADATA : METADATA_MEMBERS.filter((name) => name !== 'state');
  if (
    !isRecord(content) ||
    !hasExactly(content, [...metadata, ...CONTENT_MEMBERS]) ||
    content.schemaVersion !== SCHEMA_VERSION
  ) {
    throw invalidSnapshot();
  }
  assertSameLineage(content, envelope, metadata);
  // A first draft stores no parentMutationId, so it is derived here by the same rule that was used
  // when the envelope was recognised.
  const lineage = isFirstDraft ? asSecondDraft(envelope as unknown as JsonRecord) : envelope;
  const { vaultId, revision, parentRevision, mutationId, sourceDeviceId, createdAt } = envelope;
  const { profiles, currentProviderId, providerUserAgent, libraryCustomization, favorites, recentlyWatched } =
    content;
  const source = normalizeProviderSyncSource({
    profiles,
    currentProviderId,
    providerUserAgent,
    libraryCustomization,
    favorites,
    recentlyWatched,
  } as ProviderSyncSource);
  return createProviderSyncSnapshot({
    ...source,
    vaultId,
    revision,
    parentRevision,
    parentMutationId: (lineage as ProviderSyncLineage).parentMutationId,
    mutationId,
    sourceDeviceId,
    createdAt,
    tombstones: parseTombstones(content.tombstones, { isFirstDraft, createdAt }),
  });
}

function parseTombstones(
  value: unknown,
  { isFirstDraft, createdAt }: { isFirstDraft: boolean; createdAt: string },
): ProviderSyncTombstone[] {
  if (!Array.isArray(value)) throw invalidSnapshot();
  // Entries of a first draft have no time of their own, and because the check is exact, one that
  // brings a createdAt is rejected.
  const members = isFirstDraft ? TOMBSTONE_MEMBERS : [...TOMBSTONE_MEMBERS, 'createdAt'];
  const seen = new Set<string>();
  const tombstones: ProviderSyncTombstone[] = [];
  for (const entry of value) {
    const isValid =
      isRecord(entry) &&
      hasExactly(entry, members) &&
      ['provider', 'favorite', 'recent', 'customization'].includes(String(entry.collection)) &&
      isFilledText(entry.id) &&
      isRevision(entry.revision) &&
      isFilledText(entry.mutationId) &&
      isFilledText(entry.sourceDeviceId) &&
      (isFirstDraft || isDateText(entry.createdAt));
    if (!isValid) throw invalidSnapshot();
    // These two collections must be well formed but are not carried over. As they are skipped
    // before the duplicate check, a repeated "recent" entry passes, while a repeated "provider" or
    // "favorite" rejects the whole snapshot.
    if (entry.collection === 'recent' || entry.collection === 'customization') continue;
    const key = `${entry.collection}:${entry.id}`;
    if (seen.has(key)) throw invalidSnapshot();
    seen.add(key);
    // The entry is spread last, so a second draft keeps its own createdAt. A first draft entry has
    // none and takes the one of the envelope.
    tombstones.push({ createdAt, ...entry } as unknown as ProviderSyncTombstone);
  }
  return tombstones;
}

/**
 * The content must be the metadata and nothing else, with equal values throughout. The marker is
 * then built from the envelope, without schemaVersion and state.
 */
function parseDeletionMarker(content: unknown, envelope: SecondDraftEnvelope): ProviderSyncDeletionMarker {
  if (
    !isRecord(content) ||
    !hasExactly(content, METADATA_MEMBERS) ||
    content.schemaVersion !== SCHEMA_VERSION ||
    content.state !== 'deleted'
  ) {
    throw new Error('Historical provider sync deletion marker is invalid');
  }
  assertSameLineage(content, envelope, METADATA_MEMBERS);
  const { vaultId, revision, parentRevision, parentMutationId, mutationId, sourceDeviceId, createdAt } =
    envelope;
  return createProviderSyncDeletionMarker({
    vaultId,
    revision,
    parentRevision,
    parentMutationId,
    mutationId,
    sourceDeviceId,
    createdAt,
  });
}

export type ProviderSyncFormat = 'final-v5' | HistoricalProviderSyncVariant;
