/*
 * Supplies the blank values that stand for a user who has customized nothing, at the level of the
 * state, a profile and a section.
 */
import type {
  LibraryCustomizationState,
  LibraryProfileCustomization,
  LibrarySectionCustomization,
} from './customizationTypes';
import { textRecord } from './textRecord';

/**
 * One shared object, also handed out when a stored state is unreadable, so holders must replace it
 * and not change it in place.
 */
export const EMPTY_LIBRARY_CUSTOMIZATION_STATE: LibraryCustomizationState = {
  version: 1,
  profiles: textRecord(),
};

/**
 * Builds new arrays on each call, so sections never share a list.
 */
export function createEmptyLibrarySectionCustomization(): LibrarySectionCustomization {
  return {
    categoryOrder: [],
    itemOrderByCategory: textRecord(),
    hiddenCategoryKeys: [],
    hiddenItemIds: [],
    adultProtectedCategoryKeys: [],
    adultAllowedCategoryKeys: [],
    adultProtectedItemIds: [],
    adultAllowedItemIds: [],
    epgChannelIdByItemId: textRecord(),
  };
}

export function createEmptyLibraryProfileCustomization(): LibraryProfileCustomization {
  return {
    live: createEmptyLibrarySectionCustomization(),
    vod: createEmptyLibrarySectionCustomization(),
    series: createEmptyLibrarySectionCustomization(),
  };
}
