import type { ProviderProfile } from '../core/providerProfile';

const STALKER_IDENTITY = ['macAddress', 'deviceId', 'deviceId2', 'serialNumber'] as const;

/** The profile lacks its secrets on this device: it may neither load nor play. */
export function requiresLocalProviderCredentials(profile: ProviderProfile): boolean {
  return profile.credentialsRequired === true;
}

export function hasStalkerIdentity(profile: ProviderProfile): boolean {
  return STALKER_IDENTITY.every((field) => Boolean(profile[field]));
}

export function markProviderCredentialsConfigured(profile: ProviderProfile): ProviderProfile {
  return { ...profile, credentialsRequired: profile.type === 'stalker' && !hasStalkerIdentity(profile) };
}
