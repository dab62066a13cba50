import type { ProviderProfile } from '../../core/providerProfile';
import { AsyncStorage, setStorageEntries } from '../../core/storage/asyncStorage';
import {
  STALKER_CREDENTIAL_CLEANUP_STORAGE_KEY,
  STALKER_CREDENTIALS_SECURE_KEY_PREFIX,
  STALKER_SHOWN_IDENTITIES_SECURE_KEY,
} from '../../core/storage/storageKeys';
import { createAsyncMutationQueue } from '../../core/timing/createAsyncMutationQueue';
import { secureStore } from '../../native/secureStore';
import {
  forgetShownIdentities,
  listShownIdentities,
  macAddressOrNull,
  normalizeStalkerCredentials,
  rememberShownIdentity,
  type StalkerCredentials,
} from './stalkerCredentials';

// Functions that run in the queue must not call one another: the inner one would wait for ever.
const inQueue = createAsyncMutationQueue();

const ON_THIS_DEVICE = 'afterFirstUnlockThisDeviceOnly';
const secureKey = (profileId: string) => STALKER_CREDENTIALS_SECURE_KEY_PREFIX + profileId;
const namesProfile = (id: unknown): id is string => typeof id === 'string' && id.trim() !== '';
const distinctIds = (ids: readonly unknown[]) => [...new Set(ids.filter(namesProfile))];

/** The profiles whose identity is to be deleted: until it is, nobody may use it. */
async function readPendingIds(): Promise<string[]> {
  const text = await AsyncStorage.getItem(STALKER_CREDENTIAL_CLEANUP_STORAGE_KEY);
  try {
    const ids: unknown = JSON.parse(text || '[]');
    return Array.isArray(ids) ? distinctIds(ids) : [];
  } catch {
    return [];
  }
}

const pendingEntry = (ids: readonly string[]) =>
  [STALKER_CREDENTIAL_CLEANUP_STORAGE_KEY, JSON.stringify(ids)] as const;

function writePendingIds(ids: readonly string[]): Promise<void> {
  return ids.length > 0
    ? setStorageEntries([pendingEntry(ids)])
    : AsyncStorage.removeItem(STALKER_CREDENTIAL_CLEANUP_STORAGE_KEY);
}

/** Writes the entries and the longer list in one batch. */
async function writeWithPendingIds(
  entries: readonly (readonly [string, string])[],
  profileIds: readonly string[],
): Promise<void> {
  const added = distinctIds(profileIds);
  if (added.length === 0) {
    if (entries.length > 0) await setStorageEntries(entries);
    return;
  }
  const ids = distinctIds([...(await readPendingIds()), ...added]);
  await setStorageEntries([...entries, pendingEntry(ids)]);
}

/** Gives the profiles whose identity is still there. */
async function deleteIdentities(profileIds: readonly string[]): Promise<string[]> {
  const failed: string[] = [];
  for (const id of profileIds) await secureStore.deleteItem(secureKey(id)).catch(() => failed.push(id));
  return failed;
}

const cleanupFailure = () => new Error('stalker-credentials-cleanup-failed');

export async function isStalkerCredentialCleanupPending(profileId: string): Promise<boolean> {
  return (await readPendingIds()).includes(profileId);
}

export async function readStalkerCredentials(profileId: string): Promise<StalkerCredentials | null> {
  if (await isStalkerCredentialCleanupPending(profileId)) return null;
  const text = await secureStore.getItem(secureKey(profileId));
  try {
    return normalizeStalkerCredentials(JSON.parse(text || 'null'));
  } catch {
    return null;
  }
}

export function writeStalkerCredentials(profileId: string, credentials: StalkerCredentials): Promise<void> {
  return inQueue(async () => {
    const identity = normalizeStalkerCredentials(credentials);
    if (!identity) throw new Error('invalid-stalker-credentials');
    const text = JSON.stringify(identity);
    await secureStore.setItem(secureKey(profileId), text, ON_THIS_DEVICE);
    const pending = await readPendingIds();
    if (pending.includes(profileId)) await writePendingIds(pending.filter((id) => id !== profileId));
  });
}

export function deleteStalkerCredentials(profileId: string): Promise<void> {
  return inQueue(() => secureStore.deleteItem(secureKey(profileId)));
}

export function markStalkerCredentialsForCleanup(profileIds: readonly string[]): Promise<void> {
  return inQueue(() => writeWithPendingIds([], profileIds));
}

/** For a profile list that no longer holds some profiles: list and marks are written together or not at all. */
export function setStorageEntriesWithStalkerCredentialCleanup(
  entries: readonly (readonly [string, string])[],
  profileIds: readonly string[],
): Promise<void> {
  return inQueue(() => writeWithPendingIds(entries, profileIds));
}

/** Identities that cannot be deleted are marked; then it fails with "stalker-credentials-cleanup-failed". */
export function deleteStalkerCredentialsForProfiles(profileIds: readonly string[]): Promise<void> {
  return inQueue(async () => {
    const failed = await deleteIdentities(distinctIds(profileIds));
    if (failed.length === 0) return;
    await writeWithPendingIds([], failed).catch(() => {});
    throw cleanupFailure();
  });
}

export function retryPendingStalkerCredentialCleanup(): Promise<void> {
  return inQueue(async () => {
    const pending = await readPendingIds();
    if (pending.length === 0) return;
    const failed = await deleteIdentities(pending);
    await writePendingIds(failed);
    if (failed.length > 0) throw cleanupFailure();
  });
}

/** It outlives its profile: whoever types the MAC address again must be the same device to the portal. */
async function keepShownIdentity(identity: StalkerCredentials): Promise<void> {
  if (!rememberShownIdentity(identity)) return;
  const text = JSON.stringify(listShownIdentities());
  await secureStore.setItem(STALKER_SHOWN_IDENTITIES_SECURE_KEY, text, ON_THIS_DEVICE);
}

/** Before a MAC address can be typed. */
export async function recallShownIdentities(): Promise<void> {
  const stored: unknown = JSON.parse(
    (await secureStore.getItem(STALKER_SHOWN_IDENTITIES_SECURE_KEY)) || '[]',
  );
  for (const entry of Array.isArray(stored) ? stored : []) {
    const identity = normalizeStalkerCredentials(entry);
    if (identity) rememberShownIdentity(identity);
  }
}

/** With everything else that the app knows. */
export async function deleteShownIdentities(): Promise<void> {
  if (listShownIdentities().length === 0) return;
  forgetShownIdentities();
  await secureStore.deleteItem(STALKER_SHOWN_IDENTITIES_SECURE_KEY);
}

function fits(profile: ProviderProfile, identity: StalkerCredentials): boolean {
  const { credentialSourceSignature: wanted, macAddress } = profile;
  const isSigned = wanted !== undefined || identity.sourceSignature !== undefined;
  if (isSigned && (!wanted || wanted !== identity.sourceSignature)) return false;
  return !macAddress || macAddressOrNull(macAddress) === identity.macAddress;
}

/** Joins a stored profile with its identity; without a fitting one it comes back with `credentialsRequired`. */
export function hydrateStalkerProfile(
  profile: ProviderProfile,
  readIdentity: (profileId: string) => Promise<StalkerCredentials | null> = readStalkerCredentials,
): Promise<ProviderProfile> {
  return inQueue(async () => {
    const isPending = await isStalkerCredentialCleanupPending(profile.id);
    const identity = isPending ? null : await readIdentity(profile.id);
    if (!identity || !fits(profile, identity)) return { ...profile, credentialsRequired: true };
    await keepShownIdentity(identity).catch(() => {});
    return { ...profile, ...identity, credentialsRequired: false };
  });
}

export function hydrateStalkerProfileSafely(
  ...question: Parameters<typeof hydrateStalkerProfile>
): Promise<ProviderProfile> {
  return hydrateStalkerProfile(...question).catch(() => ({ ...question[0], credentialsRequired: true }));
}
