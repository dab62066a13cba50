/*
 * Keeps a stored set of keys for the playlists whose ids have been moved. The set is read once, at
 * the first question, and then shared in memory by has and add.
 */
import { logger } from '../../core/logging/logger';
import { getProviderProfileSourceSignature } from '../../core/profiles/providerSourceSignature';
import type { ProviderProfile } from '../../core/providerProfile';
import {
  getM3UIdentityMigrationKey,
  loadM3UIdentityMigrationKeys,
  persistM3UIdentityMigrationKeys,
} from '../../core/storage/m3uIdentityMigrationState';

/**
 * The source is part of the key, so a profile that gets another source counts as not yet moved.
 */
const keyOf = (profile: ProviderProfile) =>
  getM3UIdentityMigrationKey(profile.id, getProviderProfileSourceSignature(profile));

/** Remembers whose items have moved from the ids of earlier versions. */
export class M3UMigrationMarks {
  #keys: Promise<Set<string>> | undefined;

  async has(profile: ProviderProfile): Promise<boolean> {
    return (await this.#load()).has(keyOf(profile));
  }

  async add(profile: ProviderProfile): Promise<void> {
    const keys = await this.#load();
    keys.add(keyOf(profile));
    // If the write fails, the mark still holds in memory for as long as this object lives.
    await persistM3UIdentityMigrationKeys(keys).catch((error) =>
      logger.warn('[M3U] Failed to persist identity migration state', error),
    );
  }

  #load(): Promise<Set<string>> {
    // The promise itself is kept, so calls at the same time share one read and one set. A failed
    // read counts as no marks.
    this.#keys ??= loadM3UIdentityMigrationKeys().catch((error) => {
      logger.warn('[M3U] Failed to load identity migration state', error);
      return new Set();
    });
    return this.#keys;
  }
}
