import type { EncryptedText } from '../../native/providerSyncCrypto';
import { hasExactly, isDateText, isRecord, isRevision, isText, type JsonRecord, pick } from './jsonChecks';
import { isUnbrokenLineage, LINEAGE_MEMBERS, type ProviderSyncLineage } from './lineage';
import { PROVIDER_SYNC_SCHEMA_VERSION } from './ProviderSyncSource';

/** What anybody can read of a backup, and nobody can change without its key. */
export interface ProviderSyncEnvelopeMetadata extends ProviderSyncLineage {
  schemaVersion: typeof PROVIDER_SYNC_SCHEMA_VERSION;
  state: 'active' | 'deleted';
}

/** The backup file: a snapshot, or the marker of its deletion, under the key of the vault. */
export interface ProviderSyncEnvelope extends ProviderSyncEnvelopeMetadata, EncryptedText {}

/** Takes the place of a backup that somebody with its key has deleted. */
export interface ProviderSyncDeletionMarker extends ProviderSyncEnvelopeMetadata {
  state: 'deleted';
}

export const METADATA_MEMBERS = [
  'schemaVersion',
  'state',
  ...LINEAGE_MEMBERS,
] as const satisfies (keyof ProviderSyncEnvelopeMetadata)[];

const CIPHER_MEMBERS = [
  'ciphertext',
  'nonce',
  'authenticationTag',
] as const satisfies (keyof EncryptedText)[];

export const ENVELOPE_MEMBERS = [
  ...METADATA_MEMBERS,
  ...CIPHER_MEMBERS,
] as const satisfies (keyof ProviderSyncEnvelope)[];

/** The text under which a backup is encrypted; it does not depend on the order of a stored file. */
export function canonicalProviderSyncEnvelopeMetadata(
  record: Omit<ProviderSyncEnvelopeMetadata, 'schemaVersion'> & { schemaVersion: number },
): string {
  return JSON.stringify(pick(record, METADATA_MEMBERS));
}

const isContent = (value: unknown): boolean => isText(value) && value !== '';

export const hasCipher = (record: JsonRecord): boolean =>
  CIPHER_MEMBERS.every((name) => isContent(record[name]));

export function hasMetadata(record: JsonRecord, schemaVersion: number): boolean {
  const { state, parentRevision, parentMutationId } = record;
  return (
    record.schemaVersion === schemaVersion &&
    (state === 'active' || state === 'deleted') &&
    isContent(record.vaultId) &&
    isRevision(record.revision) &&
    (parentRevision === null || isRevision(parentRevision)) &&
    (parentMutationId === null || isContent(parentMutationId)) &&
    isContent(record.mutationId) &&
    isContent(record.sourceDeviceId) &&
    isDateText(record.createdAt) &&
    isUnbrokenLineage(record as unknown as ProviderSyncLineage)
  );
}

export function normalizeEnvelope(value: unknown): ProviderSyncEnvelope {
  const isValid =
    isRecord(value) &&
    hasExactly(value, ENVELOPE_MEMBERS) &&
    hasMetadata(value, PROVIDER_SYNC_SCHEMA_VERSION) &&
    hasCipher(value);
  if (!isValid) throw new Error('Invalid provider sync envelope');
  return value as unknown as ProviderSyncEnvelope;
}

export function parseProviderSyncEnvelope(text: string): ProviderSyncEnvelope {
  let value: unknown;
  try {
    value = JSON.parse(text);
  } catch {
    // No JSON is no envelope.
  }
  return normalizeEnvelope(value);
}

export function normalizeDeletionMarker(value: unknown): ProviderSyncDeletionMarker {
  const isValid =
    isRecord(value) &&
    hasExactly(value, METADATA_MEMBERS) &&
    hasMetadata(value, PROVIDER_SYNC_SCHEMA_VERSION) &&
    value.state === 'deleted';
  if (!isValid) throw new Error('Invalid provider sync deletion marker');
  return value as unknown as ProviderSyncDeletionMarker;
}

export function createProviderSyncDeletionMarker(fields: ProviderSyncLineage): ProviderSyncDeletionMarker {
  return normalizeDeletionMarker({
    schemaVersion: PROVIDER_SYNC_SCHEMA_VERSION,
    state: 'deleted',
    ...fields,
  });
}
