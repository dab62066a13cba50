import { afterEach, expect, test, vi } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage } from '../../core/storage/asyncStorage';
import { secureStore } from '../../native/secureStore';
import {
  deleteShownIdentities,
  deleteStalkerCredentialsForProfiles,
  hydrateStalkerProfile,
  hydrateStalkerProfileSafely,
  markStalkerCredentialsForCleanup,
  readStalkerCredentials,
  recallShownIdentities,
  retryPendingStalkerCredentialCleanup,
  setStorageEntriesWithStalkerCredentialCleanup,
  writeStalkerCredentials,
} from './stalkerCredentialStore';
import {
  createStalkerCredentials,
  forgetShownIdentities,
  normalizeStalkerCredentials,
} from './stalkerCredentials';
import {
  getStalkerCredentialSourceSignature,
  isSameStalkerSource,
  mergeStalkerProfileCredentials,
  shouldInvalidateStalkerCredentialsForSync,
} from './stalkerSource';

const PENDING = 'vl.v5.stalker.credentials.pending-cleanup';
const MAC = '00:1A:79:AB:CD:EF';
const identity = { macAddress: MAC, deviceId: 'a', deviceId2: 'b', serialNumber: 'c' };
const portal = (more: Partial<ProviderProfile> = {}): ProviderProfile => ({
  id: 'tv',
  name: 'Portal',
  type: 'stalker',
  url: 'http://tv.example/c/',
  ...more,
});
const pendingIds = async () => JSON.parse((await AsyncStorage.getItem(PENDING)) ?? 'null');

afterEach(async () => {
  vi.restoreAllMocks();
  await AsyncStorage.removeItem(PENDING);
});

function refuseToDelete(...profileIds: string[]): void {
  const deleteItem = secureStore.deleteItem.bind(secureStore);
  vi.spyOn(secureStore, 'deleteItem').mockImplementation((key) =>
    profileIds.some((id) => key.endsWith(`.${id}`)) ? Promise.reject(new Error('locked')) : deleteItem(key),
  );
}

test('an identity is kept in one form', async () => {
  const given = {
    ...identity,
    macAddress: ' 00-1a-79-ab-cd-ef ',
    credentialSourceSignature: ' s ',
    extra: 1,
  };
  await writeStalkerCredentials('tv', given);
  expect(await secureStore.getItem('velmora.stalker.credentials.tv')).toBe(
    `{"macAddress":"${MAC}","deviceId":"a","deviceId2":"b","serialNumber":"c","sourceSignature":"s"}`,
  );
  for (const bad of [null, [], { ...identity, serialNumber: ' ' }, { ...identity, macAddress: '00:1A' }]) {
    expect(normalizeStalkerCredentials(bad)).toBeNull();
  }
  await expect(writeStalkerCredentials('tv', { ...identity, deviceId: '' })).rejects.toThrow(
    'invalid-stalker-credentials',
  );
});

test('the identity of a MAC address is that of other players', () => {
  const deviceId = 'A446559A63A6A489959198534E649760C6A9A6474DEE7C20314C2F1903B36422';
  const made = createStalkerCredentials(' 00-1a-79-ab-cd-ef ');
  expect(made).toEqual({ macAddress: MAC, deviceId, deviceId2: deviceId, serialNumber: 'FA30BAAEA4EE0' });
});

test('an identity of an earlier version outlives its profile and the app, but not a reset', async () => {
  const earlier = { ...identity, macAddress: '00:1A:79:00:00:01' };
  const typedAgain = () => createStalkerCredentials(earlier.macAddress);
  const derived = typedAgain();
  await hydrateStalkerProfile(portal(), async () => earlier);
  expect(typedAgain()).toEqual(earlier);
  forgetShownIdentities();
  await recallShownIdentities();
  expect(typedAgain()).toEqual(earlier);
  await deleteShownIdentities();
  await recallShownIdentities();
  expect(typedAgain()).toEqual(derived);
});

test('a marked identity is gone for everybody until a new one is written', async () => {
  await writeStalkerCredentials('tv', identity);
  await setStorageEntriesWithStalkerCredentialCleanup([['list', '[]']], ['tv', ' ', 'tv']);
  expect([await AsyncStorage.getItem('list'), await pendingIds()]).toEqual(['[]', ['tv']]);
  expect(await readStalkerCredentials('tv')).toBeNull();
  expect(await hydrateStalkerProfile(portal(), async () => identity)).toMatchObject({
    credentialsRequired: true,
  });
  await writeStalkerCredentials('tv', identity);
  expect([await readStalkerCredentials('tv'), await pendingIds()]).toEqual([identity, null]);
});

test('identities that cannot be deleted stay marked and are tried again', async () => {
  for (const id of ['a', 'b', 'c']) await writeStalkerCredentials(id, identity);
  refuseToDelete('b');
  const failure = 'stalker-credentials-cleanup-failed';
  // Both at once: neither may lose the other's marks.
  const marking = markStalkerCredentialsForCleanup(['a']);
  await expect(deleteStalkerCredentialsForProfiles(['a', 'b', 'c'])).rejects.toThrow(failure);
  await marking;
  expect(await pendingIds()).toEqual(['a', 'b']);
  await expect(retryPendingStalkerCredentialCleanup()).rejects.toThrow(failure);
  expect(await pendingIds()).toEqual(['b']);
  vi.restoreAllMocks();
  await retryPendingStalkerCredentialCleanup();
  expect([await pendingIds(), await secureStore.getItem('velmora.stalker.credentials.b')]).toEqual([
    null,
    null,
  ]);
});

test.each([
  ['["x","x"," ",7,"y"]', ['x', 'y', 'z']],
  ['{', ['z']],
])('a damaged list of marks %s is read as far as it is good', async (stored, expected) => {
  await AsyncStorage.setItem(PENDING, stored);
  await markStalkerCredentialsForCleanup(['z']);
  expect(await pendingIds()).toEqual(expected);
});

test.each([
  [{}, {}, true],
  [{ macAddress: '001a79abcdef' }, {}, true],
  [{ macAddress: '001a79abcdee' }, {}, false],
  [{ credentialSourceSignature: 's' }, { sourceSignature: 's' }, true],
  [{ credentialSourceSignature: 's' }, {}, false],
  [{}, { sourceSignature: 's' }, false],
  [{ credentialSourceSignature: '' }, {}, false],
])('the profile with %j and the identity with %j belong together: %s', async (profile, more, fits) => {
  const hydrated = await hydrateStalkerProfile(portal(profile), async () => ({ ...identity, ...more }));
  expect(hydrated).toEqual(
    fits
      ? { ...portal(profile), ...identity, ...more, credentialsRequired: false }
      : { ...portal(profile), credentialsRequired: true },
  );
});

test('an unreadable store leaves the profile without its identity', async () => {
  const unreadable = () => Promise.reject(new Error('locked'));
  expect(await hydrateStalkerProfileSafely(portal(), unreadable)).toEqual(
    portal({ credentialsRequired: true }),
  );
});

test.each([
  [{ url: 'HTTP://user:pw@TV.example//?x=1#y' }, true],
  [{ url: 'http://tv.example/portal.php' }, false],
  [{ portalEndpoint: ' http://tv.example/portal.php ' }, false],
  [{ portalEndpoint: 'http://tv.example/' }, false],
  [{ url: 'tv.example' }, false],
  [{ type: 'xtream' as const }, false],
])('the source %j is the same as the bare portal: %s', (other, expected) => {
  expect(isSameStalkerSource(portal(), portal(other))).toBe(expected);
  expect(shouldInvalidateStalkerCredentialsForSync(portal(), portal(other))).toBe(!expected);
});

test('a profile that comes from another device takes over the identity of this one', () => {
  const signature = getStalkerCredentialSourceSignature(portal(), MAC);
  // Stored beside identities: it must never come out otherwise.
  expect(signature).toBe('stalker:ce5d476efa7a923a');
  const merged = mergeStalkerProfileCredentials(portal({ name: 'New' }), portal(), identity);
  expect(merged).toEqual({
    ...portal({ name: 'New' }),
    ...identity,
    credentialSourceSignature: signature,
    credentialsRequired: false,
  });
  const signed = portal({ credentialSourceSignature: 'stalker:other' });
  expect(mergeStalkerProfileCredentials(signed, portal(), identity)).toBe(signed);
  const elsewhere = portal({ url: 'http://b.example' });
  expect(mergeStalkerProfileCredentials(elsewhere, portal(), identity)).toBe(elsewhere);

  const local = portal({ macAddress: MAC });
  expect(shouldInvalidateStalkerCredentialsForSync(local, portal({ macAddress: '001a79abcdef' }))).toBe(
    false,
  );
  expect(shouldInvalidateStalkerCredentialsForSync(portal(), portal({ macAddress: MAC }))).toBe(true);
  expect(shouldInvalidateStalkerCredentialsForSync(local, undefined)).toBe(true);
  expect(shouldInvalidateStalkerCredentialsForSync(undefined, local)).toBe(false);
});
