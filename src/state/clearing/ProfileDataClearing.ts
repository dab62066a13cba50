import { AsyncStorage } from '../../core/storage/asyncStorage';
import { clearProviderProfilePersistence } from '../../core/storage/clearProviderPersistence';
import { EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX } from '../../core/storage/storageKeys';
import { deleteProviderLibrary, emptyProviderLibrary } from '../../library/catalogue/providerLibrary';
import { deleteProviderEpg } from '../../library/guide/deleteEpg';
import { withEpgWriter } from '../../library/guide/epgDatabase';
import { clearProviderSeriesMetadataCache } from '../../providers/series/seriesDetailsCache';
import { attempt } from './attempt';
import type { DataResets } from './DataResets';

export interface ProfileDataClearingServices {
  resets: DataResets;
  /** False once the profile is removed. */
  isListed(profileId: string): boolean;
  clearProfileRuntimeCaches(profileId: string): void;
}

const deleteGuide = (profileId: string) => withEpgWriter((db) => deleteProviderEpg(db, profileId));

/** The guide's status was stored a moment ago, for the source whose content stays. */
async function clearPersistenceOfFormerSource(profileId: string): Promise<void> {
  const statusKey = EPG_REFRESH_STATUS_STORAGE_KEY_PREFIX + profileId;
  const status = await AsyncStorage.getItem(statusKey);
  await clearProviderProfilePersistence(profileId);
  if (status !== null) await AsyncStorage.setItem(statusKey, status);
}

/** Removes what is stored of one profile. Every step is tried, whatever became of the others. */
export class ProfileDataClearing {
  readonly #services: ProfileDataClearingServices;

  constructor(services: ProfileDataClearingServices) {
    this.#services = services;
  }

  /** The library as well as the guide. */
  readonly deleteProviderEpgForProfile = (profileId: string): Promise<void> =>
    this.#services.resets.runDataResetTask(async () => {
      const outcomes = [
        // It has most of the room that the other one may need to be deleted.
        await attempt('[EPG] Failed to delete provider EPG database rows', () => deleteGuide(profileId)),
        await attempt('[ProviderLibrary] Failed to delete provider library database rows', () =>
          this.#services.isListed(profileId)
            ? emptyProviderLibrary(profileId)
            : deleteProviderLibrary(profileId),
        ),
      ];
      if (outcomes.includes(false)) throw new Error('provider-profile-cache-delete-failed');
    });

  /** For a load that has just brought the library of a new source: that one must stay. */
  readonly retryProviderProfileInvalidation = async (
    profileId: string,
    includeGuide = true,
  ): Promise<void> => {
    const { resets, clearProfileRuntimeCaches } = this.#services;
    const outcomes = [
      await attempt('[ProviderLibrary] Failed to retry profile persistence cleanup', () =>
        clearPersistenceOfFormerSource(profileId),
      ),
      await attempt('[ProviderSeriesMetadata] Failed to retry series metadata cleanup', () =>
        clearProviderSeriesMetadataCache(profileId),
      ),
    ];
    if (includeGuide) {
      const clearGuide = async () => {
        await deleteGuide(profileId);
        clearProfileRuntimeCaches(profileId);
      };
      outcomes.push(
        await attempt('[EPG] Failed to retry provider EPG cleanup', () =>
          resets.runDataResetTask(clearGuide),
        ),
      );
    }
    if (outcomes.includes(false)) throw new Error('provider-profile-cache-retry-failed');
  };
}
