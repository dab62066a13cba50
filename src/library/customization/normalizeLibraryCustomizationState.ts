/*
 * Turns unknown JSON into a complete customization state, working down from the state through
 * profiles and sections to single lists and records. Each reader accepts any value and falls back
 * to an empty one, so a broken part costs only itself and nothing here throws on a wrong shape.
 */
import { isLibraryKey } from '../keys/libraryKey';
import type {
  LibraryCustomizationState,
  LibraryProfileCustomization,
  LibrarySectionCustomization,
} from './customizationTypes';
import { EMPTY_LIBRARY_CUSTOMIZATION_STATE } from './emptyCustomization';
import { textRecord } from './textRecord';

type JsonObject = Record<string, unknown>;

/**
 * Arrays are refused as well, as their indexes would otherwise be read as names.
 */
function asObject(value: unknown): JsonObject | undefined {
  return typeof value === 'object' && value !== null && !Array.isArray(value)
    ? (value as JsonObject)
    : undefined;
}

function readTexts(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((element) => typeof element === 'string') : [];
}

/**
 * A name is kept even if its member is unusable: `{ k: 1 }` read with `readTexts` gives k an empty
 * list.
 */
function readRecord<T>(value: unknown, read: (value: unknown) => T): Record<string, T> {
  const entries = Object.entries(asObject(value) ?? {});
  // `Object.fromEntries` defines own properties, so a member named `__proto__` stays plain data.
  return textRecord(Object.fromEntries(entries.map(([name, member]) => [name, read(member)])));
}

/**
 * Trims both sides before testing them, so a match with a blank id or channel is dropped. If two
 * ids become equal by trimming, the later one wins.
 */
function readGuideMatches(value: unknown): Record<string, string> {
  const matches = Object.entries(asObject(value) ?? {}).map(
    ([itemId, channelId]) => [itemId.trim(), typeof channelId === 'string' ? channelId.trim() : ''] as const,
  );
  return textRecord(Object.fromEntries(matches.filter(([itemId, channelId]) => itemId && channelId)));
}

function readSection(value: unknown): LibrarySectionCustomization {
  const section = asObject(value) ?? {};
  return {
    categoryOrder: readTexts(section.categoryOrder),
    itemOrderByCategory: readRecord(section.itemOrderByCategory, readTexts),
    hiddenCategoryKeys: readTexts(section.hiddenCategoryKeys),
    hiddenItemIds: readTexts(section.hiddenItemIds),
    adultProtectedCategoryKeys: readTexts(section.adultProtectedCategoryKeys),
    adultAllowedCategoryKeys: readTexts(section.adultAllowedCategoryKeys),
    adultProtectedItemIds: readTexts(section.adultProtectedItemIds),
    adultAllowedItemIds: readTexts(section.adultAllowedItemIds),
    epgChannelIdByItemId: readGuideMatches(section.epgChannelIdByItemId),
  };
}

function readProfile(value: unknown): LibraryProfileCustomization {
  // A profile of `null` still gets all three sections, each empty.
  const profile = asObject(value) ?? {};
  return {
    live: readSection(profile.live),
    vod: readSection(profile.vod),
    series: readSection(profile.series),
  };
}

/** Reads parsed JSON from the store or from another device; whatever does not fit is left out. */
export function normalizeLibraryCustomizationState(value: unknown): LibraryCustomizationState {
  const state = asObject(value);
  if (!state) return EMPTY_LIBRARY_CUSTOMIZATION_STATE;
  // The version is written as 1 whatever the input says, and members not named here are lost.
  const normalized: LibraryCustomizationState = {
    version: 1,
    profiles: readRecord(state.profiles, readProfile),
  };
  // A list without a single valid key still becomes an empty order, which differs from an absent
  // one.
  if (Array.isArray(state.favoriteOrder)) {
    normalized.favoriteOrder = [...new Set(state.favoriteOrder.filter(isLibraryKey))];
  }
  return normalized;
}
