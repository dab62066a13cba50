import type { ProviderProfile } from '../../core/providerProfile';
import { setStorageEntries } from '../../core/storage/asyncStorage';
import { PROFILES_STORAGE_KEY } from '../../core/storage/storageKeys';
import { stripProviderCredentialsForStorage } from '../../providers/profileCredentials';
import { omitSourceSecrets } from './sourceSecrets';

type StorageEntry = readonly [key: string, text: string];

/** The list with the entry in the place of the one with its id, or else at `index`; without one it is taken out. */
function withEntry(
  profiles: readonly ProviderProfile[],
  id: string,
  entry: ProviderProfile | undefined,
  index = profiles.length,
): readonly ProviderProfile[] {
  const present = profiles.findIndex((profile) => profile.id === id);
  if (present >= 0) return entry ? profiles.with(present, entry) : profiles.toSpliced(present, 1);
  return entry ? profiles.toSpliced(index, 0, entry) : profiles;
}

/**
 * The profiles as they are and as they are stored. Whoever writes the stored list does it here, so that it never
 * holds a secret that the secure store has, nor loses one that it has not.
 */
export class StoredProfileList {
  #profiles: readonly ProviderProfile[] = [];
  #writes = 0;
  /** Their secrets are in no other place than the list. */
  readonly #unsecured = new Set<string>();
  /** Their secrets could not be read: that they are missing is true of this session only. */
  readonly #unread = new Set<string>();

  /** The latest list, ahead of what screens are shown. */
  get(): readonly ProviderProfile[] {
    return this.#profiles;
  }

  find(profileId: string): ProviderProfile | undefined {
    return this.#profiles.find(({ id }) => id === profileId);
  }

  /** Without storing it. */
  set(profiles: readonly ProviderProfile[]): void {
    this.#profiles = profiles;
  }

  markUnsecured(profileId: string): void {
    this.#unsecured.add(profileId);
  }

  markUnread(profileId: string): void {
    this.#unread.add(profileId);
  }

  isUnread(profileId: string): boolean {
    return this.#unread.has(profileId);
  }

  /** The secure store holds the profile's secrets as they are now. */
  markSecured(profileId: string): void {
    this.#unsecured.delete(profileId);
    this.#unread.delete(profileId);
  }

  /** For a batch with whatever else must change with the list. */
  entryOf(profiles: readonly ProviderProfile[]): StorageEntry {
    return [PROFILES_STORAGE_KEY, JSON.stringify(profiles.map((profile) => this.#storedForm(profile)))];
  }

  store(also: readonly StorageEntry[] = []): Promise<void> {
    this.#writes += 1;
    return setStorageEntries([this.entryOf(this.#profiles), ...also]);
  }

  /**
   * For another list that `write` stores together with whatever belongs to it. Whoever stores the list meanwhile stores
   * the new one, too: the former one would come back with the next start.
   */
  async replace(
    profiles: readonly ProviderProfile[],
    write: (entry: StorageEntry) => Promise<void>,
  ): Promise<void> {
    const before = this.#profiles;
    const writes = this.#writes;
    this.#profiles = profiles;
    try {
      await write(this.entryOf(profiles));
    } catch (error) {
      this.#profiles = before;
      if (writes !== this.#writes) await this.store().catch(() => {});
      throw error;
    }
  }

  /**
   * Changes one entry and stores the list in the same step; a write that fails takes back this entry alone.
   * `undefined` stands for no entry.
   */
  async storeEntry(
    profileId: string,
    change: (listed: ProviderProfile | undefined) => ProviderProfile | undefined,
    also?: readonly StorageEntry[],
  ): Promise<void> {
    const index = this.#profiles.findIndex(({ id }) => id === profileId);
    const listed = this.#profiles[index];
    this.#profiles = withEntry(this.#profiles, profileId, change(listed));
    const written = this.store(also);
    const write = this.#writes;
    try {
      await written;
    } catch (error) {
      this.#profiles = withEntry(this.#profiles, profileId, listed, index < 0 ? undefined : index);
      // A later write may have stored the entry all the same.
      if (write !== this.#writes) await this.store().catch(() => {});
      throw error;
    }
  }

  #storedForm(profile: ProviderProfile): ProviderProfile {
    const stored = stripProviderCredentialsForStorage(profile);
    if (this.#unsecured.has(profile.id)) return stored;
    const open = omitSourceSecrets(stored);
    return this.#unread.has(profile.id) && profile.type !== 'stalker'
      ? { ...open, credentialsRequired: false }
      : open;
  }
}
