import { logger } from '../../core/logging/logger';
import * as catalogueReads from '../../library/catalogue/catalogueReads';
import type { FavoriteItem } from '../../library/collectionTypes';
import {
  buildLibraryCategoryKey,
  getCategoryIdFromCategoryKey,
} from '../../library/customization/categoryKeys';
import type {
  LibraryCategoryKey,
  LibraryCustomizationState,
} from '../../library/customization/customizationTypes';
import { buildLibraryKey, parseLibraryKey } from '../../library/keys/libraryKey';
import { kindOfSection, sectionOfKind } from '../../library/keys/librarySection';
import { readLibraryItem } from '../../library/libraryReads';
import type { LibraryKey, LibrarySection } from '../../library/libraryTypes';
import { isProviderLibraryComplete } from './isProviderLibraryComplete';

export interface OutdatedPlaylistServices {
  getFavorites(): readonly FavoriteItem[];
  getLibraryCustomization(): LibraryCustomizationState;
  /** The items of all others keep their ids. */
  hasPlaylist(profileId: string): boolean;
  renewPlaylist(profileId: string): Promise<void>;
}

/** Something that people have made of an item or a category. */
interface Mark {
  key: string;
  profileId: string;
  isOfLibrary(): Promise<boolean>;
}

function markOfItem(libraryKey: LibraryKey): Mark {
  const { providerId = '', kind = 'live', itemId = '' } = parseLibraryKey(libraryKey) ?? {};
  return {
    key: libraryKey,
    profileId: providerId,
    isOfLibrary: async () =>
      (await readLibraryItem(catalogueReads, providerId, sectionOfKind(kind), itemId)) !== null,
  };
}

function markOfCategory(profileId: string, section: LibrarySection, categoryKey: LibraryCategoryKey): Mark {
  const id = getCategoryIdFromCategoryKey(section, categoryKey);
  return {
    key: buildLibraryCategoryKey(profileId, section, id ?? ''),
    profileId,
    async isOfLibrary() {
      const categories = await catalogueReads.listCategories(profileId, kindOfSection(section));
      return categories.some(({ categoryId }) => categoryId === id);
    },
  };
}

/**
 * The items of a playlist get new ids when its provider moves, and a category is another one as soon as it is renamed. A
 * device of the family that has read the list since then sends what people made of them under the new ones: as long as
 * this device has the former list, favourites lead nowhere, and what was locked is open.
 */
export class OutdatedPlaylists {
  readonly #services: OutdatedPlaylistServices;
  #known: ReadonlySet<string> | undefined;

  constructor(services: OutdatedPlaylistServices) {
    this.#services = services;
  }

  /** To be called once all that is stored here is read, and after each change of it. */
  readonly follow = (): void => {
    const before = this.#known;
    const marks = [...this.#marks()];
    this.#known = new Set(marks.map(({ key }) => key));
    if (before) void this.#renewWhereMissing(marks.filter(({ key }) => !before.has(key)));
  };

  *#marks(): Generator<Mark> {
    for (const { libraryKey } of this.#services.getFavorites()) yield markOfItem(libraryKey);
    const { profiles } = this.#services.getLibraryCustomization();
    for (const [profileId, sections] of Object.entries(profiles)) {
      for (const section of ['live', 'vod', 'series'] as const) {
        const { hiddenItemIds, adultProtectedItemIds, ...ofCategories } = sections[section];
        for (const id of [...hiddenItemIds, ...adultProtectedItemIds])
          yield markOfItem(buildLibraryKey(profileId, kindOfSection(section), id));
        const { hiddenCategoryKeys, adultProtectedCategoryKeys } = ofCategories;
        for (const key of [...hiddenCategoryKeys, ...adultProtectedCategoryKeys])
          yield markOfCategory(profileId, section, key);
      }
    }
  }

  async #renewWhereMissing(marks: readonly Mark[]): Promise<void> {
    const outdated = new Set<string>();
    try {
      for (const { profileId, isOfLibrary } of marks) {
        if (outdated.has(profileId) || !this.#services.hasPlaylist(profileId)) continue;
        if (await isOfLibrary()) continue;
        outdated.add(profileId);
        // What was never loaded here comes when it is opened.
        if (await isProviderLibraryComplete(profileId)) void this.#services.renewPlaylist(profileId);
      }
    } catch (error) {
      logger.warn('[ProviderLibrary] Failed to look for the items of another device', error);
    }
  }
}
