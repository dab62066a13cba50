import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import type { ProfilesController } from '../profiles/ProfilesController';

/**
 * The last test before a load writes or shows anything. The signal alone is not enough: while an edit is being stored,
 * a load may begin that still has the old source.
 */
export function createShouldApply(
  profiles: Pick<ProfilesController, 'isProfileSourceCurrent'>,
  profile: ProviderProfile,
  signal: AbortSignal,
): () => boolean {
  const signature = getProviderProfileSourceSignature(profile);
  return () => !signal.aborted && profiles.isProfileSourceCurrent(profile.id, signature);
}
