/*
 * Seals snapshots and deletion markers into envelopes and opens them again. Lineage and state stay
 * readable outside the ciphertext, but are bound to it as additional data, so a changed member
 * makes decryption fail. Opening runs in a fixed order: key format, envelope shape and state,
 * decryption, content, and last the comparison of the lineage inside with the one outside. A
 * failed decryption becomes an authentication error and bad content a validation error. Opened
 * snapshots are remembered for as long as their envelope object lives.
 */
import { clock } from '../../native/clock';
import type { ProviderSyncCrypto } from '../../native/providerSyncCrypto';
import { pick } from './jsonChecks';
import { LINEAGE_MEMBERS } from './lineage';
import {
  canonicalProviderSyncEnvelopeMetadata,
  normalizeDeletionMarker,
  normalizeEnvelope,
  type ProviderSyncDeletionMarker,
  type ProviderSyncEnvelope,
  type ProviderSyncEnvelopeMetadata,
} from './ProviderSyncEnvelope';
import { PROVIDER_SYNC_SCHEMA_VERSION, type ProviderSyncSnapshot } from './ProviderSyncSource';
import { ProviderSyncAuthenticationError, ProviderSyncPayloadValidationError } from './providerSyncErrors';
import { readProviderSyncSnapshot, serializeProviderSyncSnapshot } from './providerSyncSnapshot';

/**
 * Accepts either case of the hex digits, and nothing around them.
 */
export const isVaultKey = (key: string): boolean => /^[\da-f]{64}$/i.test(key);

function assertKey(key: string): void {
  if (!isVaultKey(key)) throw new Error('Invalid provider sync encryption key');
}

export async function encryptProviderSyncEnvelope(
  snapshot: ProviderSyncSnapshot,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<ProviderSyncEnvelope> {
  assertKey(key);
  const metadata: ProviderSyncEnvelopeMetadata = {
    schemaVersion: PROVIDER_SYNC_SCHEMA_VERSION,
    state: 'active',
    ...pick(snapshot, LINEAGE_MEMBERS),
  };
  // Serializing validates strictly first, so a snapshot that is not valid throws here and is never
  // encrypted.
  return seal(metadata, await serializeProviderSyncSnapshot(snapshot), key, crypto);
}

export async function encryptProviderSyncDeletionMarker(
  marker: ProviderSyncDeletionMarker,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<ProviderSyncEnvelope> {
  assertKey(key);
  // The marker is both the metadata and the content, which lets verification compare the two
  // later.
  return seal(normalizeDeletionMarker(marker), JSON.stringify(marker), key, crypto);
}

async function seal(
  metadata: ProviderSyncEnvelopeMetadata,
  plaintext: string,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<ProviderSyncEnvelope> {
  // Sealing and opening must build this text in the same way; one differing character and the
  // envelope no longer opens.
  const additionalData = canonicalProviderSyncEnvelopeMetadata(metadata);
  return { ...metadata, ...(await crypto.encrypt({ key, plaintext, additionalData })) };
}

async function open(
  envelope: ProviderSyncEnvelope,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<string> {
  const { ciphertext, nonce, authenticationTag } = envelope;
  const additionalData = canonicalProviderSyncEnvelopeMetadata(envelope);
  try {
    return await crypto.decrypt({ key, ciphertext, nonce, authenticationTag, additionalData });
  } catch (cause) {
    throw new ProviderSyncAuthenticationError({ cause });
  }
}

/** As a task of its own: each step with a large backup takes as long as keys may wait. */
async function read<T>(parse: () => T): Promise<T> {
  // Runs the step, then gives the interface a turn before the next one. Passing undefined as the
  // message selects the error's default text.
  try {
    const value = parse();
    await clock.yieldToUi();
    return value;
  } catch (cause) {
    throw new ProviderSyncPayloadValidationError(undefined, { cause });
  }
}

/** A backup of megabytes takes long to open. */
const opened = new WeakMap<ProviderSyncEnvelope, { key: string; snapshot: ProviderSyncSnapshot }>();

export async function decryptProviderSyncEnvelope(
  envelope: ProviderSyncEnvelope,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<ProviderSyncSnapshot> {
  // Found by object identity, so a copy of the envelope is decrypted anew, and so is the same key
  // in another case. Callers that hit the memory share one snapshot object and must not change it.
  const known = opened.get(envelope);
  if (known?.key === key) return known.snapshot;
  assertKey(key);
  if (normalizeEnvelope(envelope).state !== 'active') {
    throw new Error('Provider sync envelope is not an active backup');
  }
  const text = await open(envelope, key, crypto);
  const content = await read(() => JSON.parse(text) as unknown);
  const snapshot = await read(() => readProviderSyncSnapshot(content));
  // Decryption proves only that the outer metadata is what was sealed; the content could still
  // name another lineage. The members are texts, numbers or null, so a plain comparison is enough.
  if (LINEAGE_MEMBERS.some((name) => snapshot[name] !== envelope[name])) {
    throw new ProviderSyncPayloadValidationError('Provider sync envelope metadata mismatch');
  }
  // Stored after the last check, so an envelope that failed is never answered from memory.
  opened.set(envelope, { key, snapshot });
  return snapshot;
}

export async function verifyProviderSyncDeletionEnvelope(
  envelope: ProviderSyncEnvelope,
  key: string,
  crypto: ProviderSyncCrypto,
): Promise<ProviderSyncDeletionMarker> {
  assertKey(key);
  if (normalizeEnvelope(envelope).state !== 'deleted') {
    throw new Error('Provider sync envelope is not a deletion marker');
  }
  const text = await open(envelope, key, crypto);
  const marker = await read(() => normalizeDeletionMarker(JSON.parse(text)));
  // Compares the text that was bound at sealing, built once from the content and once from the
  // envelope.
  if (canonicalProviderSyncEnvelopeMetadata(marker) !== canonicalProviderSyncEnvelopeMetadata(envelope)) {
    throw new ProviderSyncPayloadValidationError('Provider sync deletion marker metadata mismatch');
  }
  return marker;
}
