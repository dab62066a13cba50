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

/** The form for the plain store: the device identity of a Stalker profile lies in the secure one. */
export function stripProviderCredentialsForStorage(profile: ProviderProfile): ProviderProfile {
  if (profile.type !== 'stalker') return profile;
  const stored: ProviderProfile = { ...profile, credentialsRequired: true };
  for (const field of STALKER_IDENTITY) delete stored[field];
  return stored;
}
