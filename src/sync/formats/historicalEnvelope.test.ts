/*
 * Writes backups in two older forms of schema version 4, then parses and decrypts them. Readable
 * ones must come out as a snapshot or deletion marker of version 5. The rest must fail with a
 * message that tells an unknown form, a wrong key and bad content apart.
 */
import { expect, test } from 'vitest';
import { webCrypto as crypto } from '../../native/syncCrypto/webCrypto';
import {
  decryptHistoricalProviderSyncEnvelope,
  parseHistoricalProviderSyncEnvelope,
} from './historicalEnvelope';

type Json = Record<string, unknown>;

const KEY = 'ABCDEF0123456789'.repeat(4);
const createdAt = '2023-02-01T08:00:00.000Z';
const ofFirstDraft = {
  schemaVersion: 4,
  vaultId: 'vault',
  revision: 3,
  parentRevision: 2,
  mutationId: 'change-3',
  sourceDeviceId: 'tv',
  createdAt,
};
const { schemaVersion, vaultId, revision, parentRevision, ...rest } = ofFirstDraft;
/**
 * JSON.stringify keeps the order of members, and that text is authenticated, so order counts here:
 * state follows schemaVersion, and parentMutationId follows parentRevision.
 */
const ofSecondDraft = (state: string) => ({
  schemaVersion,
  state,
  vaultId,
  revision,
  parentRevision,
  parentMutationId: 'change-2',
  ...rest,
});
const content = {
  profiles: [{ id: 'home', name: 'Home', type: 'm3u', url: 'http://tv.example' }],
  currentProviderId: null,
  providerUserAgent: 'agent',
  libraryCustomization: { version: 1, profiles: {} },
  favorites: [],
  recentlyWatched: [],
};
const gone = (collection: string, id: string) => ({
  collection,
  id,
  revision: 2,
  mutationId: 'change-2',
  sourceDeviceId: 'tv',
});

/** As the earlier versions wrote it: the metadata in clear, and the same authenticated. */
async function write(metadata: Json, plaintext: Json): Promise<string> {
  // Decryption succeeds only with the very same additional data, so the clear metadata cannot
  // differ from what was encrypted with it.
  const encrypted = await crypto.encrypt({
    key: KEY,
    plaintext: JSON.stringify(plaintext),
    additionalData: JSON.stringify(metadata),
  });
  return JSON.stringify({ ...metadata, ...encrypted });
}
/**
 * Parsing runs before any promise exists: an unknown form throws at once instead of rejecting.
 */
const open = async (text: string, key = KEY) =>
  decryptHistoricalProviderSyncEnvelope(parseHistoricalProviderSyncEnvelope(text), key, crypto);

test('the first draft is read as a backup of today, with the parents and times that it never had', async () => {
  // Neither tombstone has a time. The "recent" one is dropped, and the favourite takes the
  // createdAt of the envelope. The missing parent is named from vault and parent revision:
  // "draft-v4-a:vault:2".
  const tombstones = [gone('recent', 'a'), gone('favorite', 'home:live:1')];
  const text = await write(ofFirstDraft, { ...ofFirstDraft, ...content, tombstones });
  expect(await open(text)).toEqual({
    state: 'active',
    snapshot: {
      ...ofFirstDraft,
      ...content,
      schemaVersion: 5,
      parentMutationId: 'draft-v4-a:vault:2',
      tombstones: [{ ...gone('favorite', 'home:live:1'), createdAt }],
    },
  });
  // Replaces only the first "A", so the key keeps its length and differs in one character.
  await expect(open(text, KEY.replace('A', 'B'))).rejects.toThrow(
    'Historical provider sync authentication failed',
  );
});

test('the second draft has its own, and knows deletions', async () => {
  // The state stands in the metadata alone, neither in the encrypted snapshot nor in the one read
  // back.
  const { state, ...lineage } = ofSecondDraft('active');
  const tombstones = [{ ...gone('provider', 'club'), createdAt: '2023-01-01T00:00:00.000Z' }];
  const backup = await write(ofSecondDraft('active'), { ...lineage, ...content, tombstones });
  expect(await open(backup)).toEqual({
    state: 'active',
    snapshot: { ...lineage, ...content, schemaVersion: 5, tombstones },
  });
  // A marker has no content: its plaintext is the metadata again.
  const marker = ofSecondDraft('deleted');
  expect(await open(await write(marker, marker))).toEqual({
    state: 'deleted',
    marker: { ...marker, schemaVersion: 5 },
  });
});

test.each<[string, Json, string]>([
  ['a member of today', { globalAdditionalEpgUrls: [] }, 'Historical provider sync snapshot is invalid'],
  ['another revision inside', { revision: 4 }, 'Historical provider sync metadata mismatch'],
  [
    'two tombstones of one thing',
    { tombstones: [gone('favorite', 'a'), gone('favorite', 'a')] },
    'Historical provider sync snapshot is invalid',
  ],
  [
    'a tombstone for what is there',
    { tombstones: [gone('provider', 'home')] },
    'Invalid provider sync tombstone state',
  ],
  [
    'a provider without an address',
    { profiles: [{ id: 'a', name: 'A', type: 'm3u' }] },
    'Incomplete provider record: URL',
  ],
])('%s fails by its own name, not as a wrong key', async (_, change, message) => {
  // The change goes into the plaintext only. Metadata and key still fit, so decryption succeeds
  // and the check of the content has to fail: revision 4 inside, for example, against 3 outside.
  const text = await write(ofFirstDraft, { ...ofFirstDraft, ...content, tombstones: [], ...change });
  await expect(open(text)).rejects.toThrow(message);
});

test.each<[string, Json]>([
  ['the first draft with a state', { ...ofFirstDraft, state: 'active' }],
  ['today’s form', { ...ofSecondDraft('active'), schemaVersion: 5 }],
  ['an unknown state', ofSecondDraft('lost')],
  ['a gap in the chain', { ...ofFirstDraft, revision: 5 }],
])('%s is none of the forms', async (_, metadata) => {
  // The content does not matter, as parsing gets no key and must refuse by the metadata alone,
  // such as revision 5 on parent 2.
  const text = await write(metadata, content);
  expect(() => parseHistoricalProviderSyncEnvelope(text)).toThrow('Unsupported provider sync v4 variant');
});
