import { logger } from '../../core/logging/logger';
import * as catalogueReads from '../../library/catalogue/catalogueReads';
import type { FavoriteItem } from '../../library/collectionTypes';
import type { LibraryCustomizationState } from '../../library/customization/customizationTypes';
import { buildLibraryKey, parseLibraryKey } from '../../library/keys/libraryKey';
import { kindOfSection, sectionOfKind } from '../../library/keys/librarySection';
import { readLibraryItem } from '../../library/libraryReads';
import type { LibraryKey } from '../../library/libraryTypes';
import { isProviderLibraryComplete } from './isProviderLibraryComplete';

export interface OutdatedPlaylistServices {
  getFavorites(): readonly FavoriteItem[];
  getLibraryCustomization(): LibraryCustomizationState;
  /** The items of all others keep their ids. */
  hasPlaylist(profileId: string): boolean;
  renewPlaylist(profileId: string): Promise<void>;
}

/**
 * The items of a playlist get new ids when its provider moves. A device of the family that has read the list since then
 * sends what people made of them under the new ones: as long as this device has the former list, favourites lead nowhere,
 * and locked channels are open.
 */
export class OutdatedPlaylists {
  readonly #services: OutdatedPlaylistServices;
  #known: ReadonlySet<LibraryKey> | undefined;

  constructor(services: OutdatedPlaylistServices) {
    this.#services = services;
  }

  /** To be called once all that is stored here is read, and after each change of it. */
  readonly follow = (): void => {
    const before = this.#known;
    this.#known = new Set(this.#markedItems());
    if (before) void this.#renewWhereMissing([...this.#known].filter((key) => !before.has(key)));
  };

  *#markedItems(): Generator<LibraryKey> {
    for (const { libraryKey } of this.#services.getFavorites()) yield libraryKey;
    const { profiles } = this.#services.getLibraryCustomization();
    for (const [profileId, sections] of Object.entries(profiles)) {
      for (const section of ['live', 'vod', 'series'] as const) {
        const { hiddenItemIds, adultProtectedItemIds } = sections[section];
        for (const id of [...hiddenItemIds, ...adultProtectedItemIds])
          yield buildLibraryKey(profileId, kindOfSection(section), id);
      }
    }
  }

  async #renewWhereMissing(keys: readonly LibraryKey[]): Promise<void> {
    const outdated = new Set<string>();
    try {
      for (const key of keys) {
        const { providerId = '', kind = 'live', itemId = '' } = parseLibraryKey(key) ?? {};
        if (outdated.has(providerId) || !this.#services.hasPlaylist(providerId)) continue;
        if (await readLibraryItem(catalogueReads, providerId, sectionOfKind(kind), itemId)) continue;
        outdated.add(providerId);
        // What was never loaded here comes when it is opened.
        if (await isProviderLibraryComplete(providerId)) void this.#services.renewPlaylist(providerId);
      }
    } catch (error) {
      logger.warn('[ProviderLibrary] Failed to look for the items of another device', error);
    }
  }
}
