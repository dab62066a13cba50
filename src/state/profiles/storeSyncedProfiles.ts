import { logger } from '../../core/logging/logger';
import { getProviderProfileSourceChangedIds } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import { pendingInvalidationsEntry } from '../../core/storage/pendingProviderProfileInvalidations';
import type { PendingInvalidations } from './PendingInvalidations';
import type { StoredProfileList } from './StoredProfileList';
import {
  deleteSourceSecrets,
  type ProviderSourceSecrets,
  pickSourceSecrets,
  readSourceSecrets,
  writeSourceSecrets,
} from './sourceSecrets';

type StorageEntry = readonly [key: string, text: string];

/**
 * Stores a list that comes from another device; `writeBatch` writes it with whatever must change together with it.
 * Secrets are in their place before the list names them, and the earlier ones are back if the batch fails. Profiles
 * with another source, and those that are gone, stay marked until the caller has removed what was stored of them.
 */
export async function storeSyncedProfiles({
  list,
  pendingInvalidations,
  profiles,
  writeBatch,
}: {
  list: StoredProfileList;
  pendingInvalidations: PendingInvalidations;
  profiles: readonly ProviderProfile[];
  writeBatch(entries: StorageEntry[]): Promise<void>;
}): Promise<void> {
  const before = list.get();
  const changedIds = getProviderProfileSourceChangedIds(before, profiles);
  const removedIds = before.map(({ id }) => id).filter((id) => !profiles.some((kept) => kept.id === id));
  const newlyMarked = changedIds.filter((id) => !pendingInvalidations.has(id));
  const secretsBefore = new Map<string, ProviderSourceSecrets | null>();
  try {
    // Before the new secrets: the old library must never pass for the new source's, whenever the app ends.
    if (changedIds.length > 0) await pendingInvalidations.addAll(changedIds);
    for (const profile of profiles) {
      const secrets = pickSourceSecrets(profile);
      const stored = await readSourceSecrets(profile.id);
      if (JSON.stringify(stored) !== JSON.stringify(secrets)) {
        const listed = list.find(profile.id);
        secretsBefore.set(profile.id, stored ?? (listed ? pickSourceSecrets(listed) : null));
        await writeSourceSecrets(profile.id, secrets);
      }
      list.markSecured(profile.id);
    }
    // Once more with the list: a load of the old source may have ended the mark meanwhile.
    await pendingInvalidations.addAll([...changedIds, ...removedIds], (ids) =>
      list.replace(profiles, (entry) => writeBatch([entry, pendingInvalidationsEntry(ids)])),
    );
  } catch (error) {
    for (const [profileId, secrets] of secretsBefore) await restoreSecrets(list, profileId, secrets);
    for (const id of newlyMarked) await pendingInvalidations.remove(id).catch(() => {});
    throw error;
  }
  for (const id of removedIds) {
    await deleteSourceSecrets(id).catch((error) =>
      logger.warn('[Profiles] The secrets of a removed profile are still stored', error),
    );
  }
}

export async function restoreSecrets(
  list: StoredProfileList,
  profileId: string,
  secrets: ProviderSourceSecrets | null,
): Promise<void> {
  try {
    await (secrets ? writeSourceSecrets(profileId, secrets) : deleteSourceSecrets(profileId));
  } catch (error) {
    // What the list says goes before what the secure store says.
    list.markUnsecured(profileId);
    logger.error('[Profiles] Failed to roll back source secrets', error);
  }
}
