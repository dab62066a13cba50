import type { LibraryKey, LibrarySection } from '../libraryTypes';

/** A category within one provider and section, by id or, where it has none, by the group's name. */
export type LibraryCategoryKey = string;
/** The same across providers; it always names a category id. */
export type ScopedLibraryCategoryKey = string;

/** What the user made of one section. Item ids are the provider's own; records have no prototype. */
export interface LibrarySectionCustomization {
  categoryOrder: LibraryCategoryKey[];
  itemOrderByCategory: Record<LibraryCategoryKey, string[]>;
  hiddenCategoryKeys: LibraryCategoryKey[];
  hiddenItemIds: string[];
  adultProtectedCategoryKeys: LibraryCategoryKey[];
  /** The user's word that these are not adult, whatever the provider says. */
  adultAllowedCategoryKeys: LibraryCategoryKey[];
  adultProtectedItemIds: string[];
  /** Those that are protected, too, are so with a category that they were in, and are opened with the one they are in. */
  adultAllowedItemIds: string[];
  epgChannelIdByItemId: Record<string, string>;
}

export type LibraryProfileCustomization = Record<LibrarySection, LibrarySectionCustomization>;

export interface LibraryCustomizationState {
  version: 1;
  /** By profile id, without a prototype. */
  profiles: Record<string, LibraryProfileCustomization>;
  /** Absent means newest first; an empty list is an order of its own. */
  favoriteOrder?: LibraryKey[];
}

/** What one edit applies to. */
export type LibraryCustomizationTarget =
  | { type: 'category'; section: LibrarySection; categoryKey: LibraryCategoryKey; providerId?: string }
  | {
      type: 'item';
      section: LibrarySection;
      /** The provider's own id or a library key. */
      itemId: string;
      categoryKey?: LibraryCategoryKey;
      providerId?: string;
    };
