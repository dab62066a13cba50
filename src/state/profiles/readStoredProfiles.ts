import { logger } from '../../core/logging/logger';
import type { ProviderProfile } from '../../core/providerProfile';
import { isJsonObject } from '../../providers/jsonObject';
import { hydrateStalkerProfileSafely } from '../../providers/stalker/stalkerCredentialStore';
import { pickSourceSecrets, readSourceSecrets, writeSourceSecrets } from './sourceSecrets';

export interface RestoredProfile {
  profile: ProviderProfile;
  /** Where its secrets were found; an earlier version kept them in the list. */
  secrets: 'secured' | 'plain' | 'missing' | 'unread';
}

const isProfile = (entry: unknown): entry is ProviderProfile =>
  isJsonObject(entry) && typeof entry.id === 'string' && entry.id !== '';

/** The identity's own signature stays with it: the profile has one of its own, under another name. */
async function restoreStalkerProfile(stored: ProviderProfile): Promise<ProviderProfile> {
  const hydrated: ProviderProfile & { sourceSignature?: string } = await hydrateStalkerProfileSafely(stored);
  const { sourceSignature: _, ...profile } = hydrated;
  return profile;
}

async function restoreProfile(stored: ProviderProfile): Promise<RestoredProfile> {
  const profile = stored.type === 'stalker' ? await restoreStalkerProfile(stored) : stored;
  const plain = pickSourceSecrets(stored);
  const isPlain = Object.keys(plain).length > 0;
  try {
    const secured = await readSourceSecrets(stored.id);
    if (secured || isPlain) {
      return { profile: { ...profile, ...secured, ...plain }, secrets: isPlain ? 'plain' : 'secured' };
    }
    return { profile: { ...profile, credentialsRequired: true }, secrets: 'missing' };
  } catch (error) {
    logger.warn('[Profiles] The secure store could not be read', error);
    return isPlain
      ? { profile, secrets: 'plain' }
      : { profile: { ...profile, credentialsRequired: true }, secrets: 'unread' };
  }
}

/** The stored list with every profile's secrets. Fails when the text is no list. */
export async function readStoredProfiles(text: string): Promise<RestoredProfile[]> {
  const stored: unknown = JSON.parse(text);
  if (!Array.isArray(stored)) throw new Error('profiles payload is not an array');
  return Promise.all(stored.filter(isProfile).map(restoreProfile));
}

/** Moves plain secrets into the secure store; false when they have to stay in the list for now. */
export async function secureSourceSecrets(profile: ProviderProfile): Promise<boolean> {
  try {
    await writeSourceSecrets(profile.id, pickSourceSecrets(profile));
    return true;
  } catch (error) {
    logger.warn('[Profiles] Secrets stay in the list until the secure store takes them', error);
    return false;
  }
}
