import type { ProviderProfile } from '../../core/providerProfile';
import { PROVIDER_SOURCE_SECRETS_SECURE_KEY_PREFIX } from '../../core/storage/storageKeys';
import { secureStore } from '../../native/secureStore';

/** Addresses count as secrets: many hold a login. */
const SECRET_FIELDS = ['url', 'serverUrl', 'username', 'password', 'epgUrl', 'additionalEpgUrls'] as const;

export type ProviderSourceSecrets = Pick<ProviderProfile, (typeof SECRET_FIELDS)[number]>;

const secureKey = (profileId: string) => PROVIDER_SOURCE_SECRETS_SECURE_KEY_PREFIX + profileId;

export function pickSourceSecrets(profile: ProviderProfile): ProviderSourceSecrets {
  const present = SECRET_FIELDS.filter((field) => profile[field] !== undefined);
  return Object.fromEntries(present.map((field) => [field, profile[field]]));
}

export function omitSourceSecrets(profile: ProviderProfile): ProviderProfile {
  const rest = { ...profile };
  for (const field of SECRET_FIELDS) delete rest[field];
  return rest;
}

/** `null` when there are none; fails when the store cannot be read. */
export async function readSourceSecrets(profileId: string): Promise<ProviderSourceSecrets | null> {
  const text = await secureStore.getItem(secureKey(profileId));
  try {
    return JSON.parse(text || 'null');
  } catch {
    return null;
  }
}

export function writeSourceSecrets(profileId: string, secrets: ProviderSourceSecrets): Promise<void> {
  return secureStore.setItem(secureKey(profileId), JSON.stringify(secrets), 'afterFirstUnlockThisDeviceOnly');
}

export function deleteSourceSecrets(profileId: string): Promise<void> {
  return secureStore.deleteItem(secureKey(profileId));
}
