/*
 * Cuts a source down to the profiles whose ids the household lists too, and reconciles the adult
 * lists of both sides. The customization of each side is normalized over the same ids, and then
 * the live, vod and series sections of each profile are combined in pairs. Apart from those four
 * lists a section stays as the device has it. Ids are compared as they are, so both sources must
 * already use the same ones.
 */
import type {
  LibraryCustomizationState,
  LibrarySectionCustomization,
} from '../../library/customization/customizationTypes';
import { normalizeLibraryCustomizationState } from '../../library/customization/normalizeLibraryCustomizationState';
import type { ProviderSyncSource } from '../formats/ProviderSyncSource';

/**
 * What a device brings into a household: all that it has made of the providers there. What it has opened itself stays
 * behind, and what is locked there stays locked: without a PIN, anybody could have opened it.
 */
export function asNewcomer(source: ProviderSyncSource, household: ProviderSyncSource): ProviderSyncSource {
  const listed = new Set(household.profiles.map(({ id }) => id));
  const [libraryCustomization, { profiles: customizedThere }] = [source, household].map(
    (each) => each.libraryCustomization,
  ) as [LibraryCustomizationState, LibraryCustomizationState];
  const customizedHere = libraryCustomization.profiles;
  // A profile that neither side has customized gets no entry.
  const ids = [...listed].filter((id) => customizedHere[id] ?? customizedThere[id]);
  const customizationOf = (profiles: LibraryCustomizationState['profiles']) =>
    normalizeLibraryCustomizationState({ profiles: Object.fromEntries(ids.map((id) => [id, profiles[id]])) })
      .profiles;
  // One side may have no entry for an id that the other has customized. The loop below relies on
  // normalization to give both sides all three sections.
  const [own, theirs] = [customizationOf(customizedHere), customizationOf(customizedThere)];
  for (const id of ids) {
    for (const section of ['live', 'vod', 'series'] as const) {
      own[id]![section] = asAllowed(own[id]![section], theirs[id]![section]);
    }
  }
  return {
    ...source,
    profiles: source.profiles.filter(({ id }) => listed.has(id)),
    libraryCustomization: { ...libraryCustomization, profiles: own },
  };
}

function asAllowed(
  own: LibrarySectionCustomization,
  theirs: LibrarySectionCustomization,
): LibrarySectionCustomization {
  const ofBoth = (name: 'adultAllowedCategoryKeys' | 'adultAllowedItemIds') => {
    const opened = new Set(theirs[name]);
    return own[name].filter((key) => opened.has(key));
  };
  const ofEither = (name: 'adultProtectedCategoryKeys' | 'adultProtectedItemIds') => [
    ...new Set([...own[name], ...theirs[name]]),
  ];
  // With x and y allowed here and y and z there, only y stays allowed. With p protected here and q
  // there, both are protected.
  return {
    ...own,
    adultAllowedCategoryKeys: ofBoth('adultAllowedCategoryKeys'),
    adultAllowedItemIds: ofBoth('adultAllowedItemIds'),
    adultProtectedCategoryKeys: ofEither('adultProtectedCategoryKeys'),
    adultProtectedItemIds: ofEither('adultProtectedItemIds'),
  };
}
