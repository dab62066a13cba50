import type { ProviderProfile } from '../../core/providerProfile';
import { markProviderCredentialsConfigured } from '../../providers/profileCredentials';
import {
  deleteStalkerCredentials,
  readStalkerCredentials,
  writeStalkerCredentials,
} from '../../providers/stalker/stalkerCredentialStore';
import {
  createStalkerCredentials,
  macAddressOrNull,
  normalizeStalkerCredentials,
} from '../../providers/stalker/stalkerCredentials';
import { getStalkerCredentialSourceSignature } from '../../providers/stalker/stalkerSource';

export interface PreparedProfile {
  /** As it works in memory, with its device identity. */
  profile: ProviderProfile;
  /** Puts the identity back that was stored before. */
  restoreIdentity(): Promise<void>;
}

async function prepareStalkerProfile(profile: ProviderProfile): Promise<PreparedProfile> {
  const stored = await readStalkerCredentials(profile.id);
  // A portal that knows this device must go on knowing it, at whatever address.
  const isSameDevice = stored && macAddressOrNull(profile.macAddress) === stored.macAddress;
  const identity =
    normalizeStalkerCredentials(profile) ??
    (isSameDevice ? stored : null) ??
    (profile.macAddress ? createStalkerCredentials(profile.macAddress) : null);
  if (!identity) {
    return { profile: { ...profile, credentialsRequired: true }, restoreIdentity: async () => {} };
  }
  const { sourceSignature: _, ...device } = identity;
  const signature = getStalkerCredentialSourceSignature(profile, identity.macAddress);
  await writeStalkerCredentials(profile.id, { ...device, sourceSignature: signature });
  return {
    profile: { ...profile, ...device, credentialSourceSignature: signature, credentialsRequired: false },
    restoreIdentity: () =>
      stored ? writeStalkerCredentials(profile.id, stored) : deleteStalkerCredentials(profile.id),
  };
}

/** Makes a new or edited profile ready for use. The identity of a Stalker profile is stored by then. */
export async function prepareProfile(profile: ProviderProfile): Promise<PreparedProfile> {
  if (profile.type === 'stalker') return prepareStalkerProfile(profile);
  return { profile: markProviderCredentialsConfigured(profile), restoreIdentity: async () => {} };
}
