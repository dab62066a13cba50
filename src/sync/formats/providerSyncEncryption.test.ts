/*
 * Runs sealing and opening with the real web crypto, on one snapshot and one deletion marker that
 * share a lineage. The cases follow an envelope through its text and back, then change its
 * members, its key or its sealed content and look at which error comes out. The exact messages
 * matter, since they keep a wrong key apart from damaged content. The last cases watch that
 * invalid content never reaches the cipher and how the remote identity behaves.
 */
import { expect, test, vi } from 'vitest';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import {
  createProviderSyncDeletionMarker,
  type ProviderSyncEnvelope,
  parseProviderSyncEnvelope,
} from './ProviderSyncEnvelope';
import {
  decryptProviderSyncEnvelope,
  encryptProviderSyncDeletionMarker,
  encryptProviderSyncEnvelope,
  verifyProviderSyncDeletionEnvelope,
} from './providerSyncEncryption';
import { createProviderSyncSnapshot } from './providerSyncSnapshot';
import { getProviderSyncV5RemoteIdentity } from './remoteIdentity';

/**
 * Sixteen hex digits four times over give the 64 that a vault key needs.
 */
const KEY = '0123456789abcdef'.repeat(4);
/**
 * Revision 2 with parent 1 and a parent change is the smallest lineage that has a predecessor, so
 * the cases below can break each side of it.
 */
const lineage = {
  vaultId: 'vault',
  revision: 2,
  parentRevision: 1,
  parentMutationId: 'change-1',
  mutationId: 'change-2',
  sourceDeviceId: 'tv',
  createdAt: '2024-05-01T12:00:00.000Z',
};
const snapshot = createProviderSyncSnapshot({
  ...lineage,
  profiles: [{ id: 'home', name: 'Home', type: 'm3u', url: 'http://tv.example' }],
  currentProviderId: 'home',
  providerUserAgent: '',
  libraryCustomization: { version: 1, profiles: {} },
  favorites: [],
  recentlyWatched: [],
  tombstones: [],
});
const marker = createProviderSyncDeletionMarker(lineage);

test('a backup and its deletion come back through the text of the file, with the key alone', async () => {
  const backup = await encryptProviderSyncEnvelope(snapshot, KEY, crypto);
  // Pins the order of members as well as their names, because the metadata is spread in first and
  // the cipher's three members follow.
  expect(Object.keys(backup).join()).toBe(
    'schemaVersion,state,vaultId,revision,parentRevision,parentMutationId,mutationId,sourceDeviceId,createdAt,' +
      'ciphertext,nonce,authenticationTag',
  );
  const read = parseProviderSyncEnvelope(JSON.stringify(backup));
  // The upper-case key has to open what the lower-case one sealed. Comparing texts rather than
  // objects also catches members that come back in another order.
  expect(JSON.stringify(await decryptProviderSyncEnvelope(read, KEY.toUpperCase(), crypto))).toBe(
    JSON.stringify(snapshot),
  );
  const deletion = await encryptProviderSyncDeletionMarker(marker, KEY, crypto);
  expect(await verifyProviderSyncDeletionEnvelope(deletion, KEY, crypto)).toEqual(marker);

  // Both envelopes have the right key here; it is the state that turns them away, before anything
  // is decrypted.
  await expect(decryptProviderSyncEnvelope(deletion, KEY, crypto)).rejects.toThrow('is not an active backup');
  await expect(verifyProviderSyncDeletionEnvelope(backup, KEY, crypto)).rejects.toThrow(
    'is not a deletion marker',
  );
});

test.each<[string, object]>([
  ['a member more', { colour: 'red' }],
  ['a member less', { nonce: undefined }],
  ['an empty text', { ciphertext: '' }],
  ['another format', { schemaVersion: 4 }],
  ['another state', { state: 'lost' }],
  ['no parent', { parentMutationId: null }],
  ['a gap before it', { revision: 3 }],
  ['a first revision with a parent', { revision: 1, parentRevision: null, parentMutationId: '' }],
  ['half a revision', { revision: 1.5 }],
  ['no date', { createdAt: 'yesterday' }],
])('an envelope with %s is none', async (_, change) => {
  // Going through JSON makes the undefined nonce vanish from the text, which is how the case with
  // a member less comes about.
  const backup = await encryptProviderSyncEnvelope(snapshot, KEY, crypto);
  expect(() => parseProviderSyncEnvelope(JSON.stringify({ ...backup, ...change }))).toThrow(
    'Invalid provider sync envelope',
  );
});

/** The right key, but other metadata around the content. */
async function sealedAs(change: object): Promise<ProviderSyncEnvelope> {
  // Calls the cipher directly, since encryptProviderSyncEnvelope would refuse such a snapshot. The
  // metadata must give the same text as the canonical form, or opening would fail at
  // authentication and never reach the content.
  const plaintext = JSON.stringify({ ...snapshot, ...change });
  const metadata = { schemaVersion: 5 as const, state: 'active' as const, ...lineage };
  const additionalData = JSON.stringify(metadata);
  return { ...metadata, ...(await crypto.encrypt({ key: KEY, plaintext, additionalData })) };
}

test('a wrong key and altered metadata are told from content that is damaged', async () => {
  const backup = await encryptProviderSyncEnvelope(snapshot, KEY, crypto);
  // Folds a rejection into one text, so name and message are compared together.
  const opening = (envelope: ProviderSyncEnvelope, key = KEY) =>
    decryptProviderSyncEnvelope(envelope, key, crypto).catch(({ name, message }) => `${name}: ${message}`);
  const refused = 'ProviderSyncAuthenticationError: Provider sync authentication failed';
  // Only the first 0 changes, so the key still has 64 hex digits and passes the format check; the
  // cipher is what refuses it.
  expect(await opening(backup, KEY.replace('0', '1'))).toBe(refused);
  expect(await opening({ ...backup, sourceDeviceId: 'phone' })).toBe(refused);
  expect(await opening(await sealedAs({ profiles: null }))).toBe(
    'ProviderSyncPayloadValidationError: Provider sync payload validation failed',
  );
  // The same moment written without milliseconds is a mismatch, because lineage members are
  // compared as they stand.
  expect(await opening(await sealedAs({ createdAt: '2024-05-01T12:00:00Z' }))).toBe(
    'ProviderSyncPayloadValidationError: Provider sync envelope metadata mismatch',
  );
  // The key is checked before the envelope, so even an empty object gets the message about the
  // key.
  expect(await opening({} as never, KEY.slice(1))).toBe('Error: Invalid provider sync encryption key');
});

test('what other devices could not read is never encrypted', async () => {
  // Wraps the real function, so the test can tell that no plaintext was handed over.
  const encrypt = vi.fn(crypto.encrypt);
  const broken = { ...snapshot, currentProviderId: 'club' };
  await expect(encryptProviderSyncEnvelope(broken, KEY, { ...crypto, encrypt })).rejects.toThrow(
    'Invalid current provider',
  );
  expect(encrypt).not.toHaveBeenCalled();
});

test('a backup has one identity in whatever order its file stands, and each writing another', async () => {
  const backup = await encryptProviderSyncEnvelope(snapshot, KEY, crypto);
  const turned = Object.fromEntries(Object.entries(backup).reverse()) as unknown as ProviderSyncEnvelope;
  const identity = await getProviderSyncV5RemoteIdentity(backup, crypto);
  expect(await getProviderSyncV5RemoteIdentity(turned, crypto)).toBe(identity);
  // Snapshot, key and metadata are the same as before, so the difference has to come from what the
  // cipher returns.
  const again = await encryptProviderSyncEnvelope(snapshot, KEY, crypto);
  expect(await getProviderSyncV5RemoteIdentity(again, crypto)).not.toBe(identity);
});
