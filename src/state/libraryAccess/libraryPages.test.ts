/*
 * Checks that pages read through LibraryAccess, from one library and from three merged ones, equal
 * slices of a full list that the test filters by its own rules. The libraries are imported once,
 * and each case then arranges the customisation and reads pages at scattered offsets, with and
 * without adult items. Both cases share one LibraryAccess and the variables behind its state,
 * which nothing resets, so the plain case has to run before the customised one.
 */
import { beforeAll, expect, test } from 'vitest';
import type { ProviderProfile } from '../../core/providerProfile';
import { queryChannels } from '../../library/catalogue/catalogueReads';
import { beginProviderLibraryImport } from '../../library/catalogue/providerLibrary';
import type { LibraryCustomizationState } from '../../library/customization/customizationTypes';
import {
  createEmptyLibraryProfileCustomization,
  EMPTY_LIBRARY_CUSTOMIZATION_STATE,
} from '../../library/customization/emptyCustomization';
import type { LibraryChannel } from '../../library/libraryTypes';
import { IdentityMoves } from '../../library/playlistChanges/IdentityMoves';
import { ALL_PROVIDERS_SCOPE } from '../../library/scoping/libraryScope';
import { scopeProviderLibraryItem } from '../../library/scoping/scopeProviderLibraryItem';
import { compareProviderLibraryItems } from '../../library/search/compareProviderLibraryItems';
import { LibraryAccess } from './LibraryAccess';

/**
 * "attic" is larger than the 2,000 items that ProfilePages walks at most where the database can
 * filter by itself: without adult items it shows 2,080, so the first offset, 2,030, takes the
 * direct way. "cabin" ends within the first page.
 */
const SIZES = { attic: 2_600, boat: 1_300, cabin: 40 };
const profiles = Object.keys(SIZES).map((id): ProviderProfile => ({ id, name: id, type: 'm3u' }));

let customization: LibraryCustomizationState = EMPTY_LIBRARY_CUSTOMIZATION_STATE;
let catalogRevision = 0;
const access = new LibraryAccess({
  getProfiles: () => profiles,
  getCurrentProfile: () => profiles[0]!,
  getLibraryScope: () => ALL_PROVIDERS_SCOPE,
  getLibraryCustomization: () => customization,
  isAdultUnlocked: () => false,
  getCatalogRevision: () => catalogRevision,
  getMovesOfPlaying: () => new IdentityMoves([]),
});

/** Hides, protects and allows channels all over "attic"; the others stay as they came. */
function customizeAttic() {
  const profile = createEmptyLibraryProfileCustomization();
  // As 11 has no factor in common with the 7 categories or with the adult flag on every fifth id,
  // each combination of them turns up within 385 ids.
  const ids = (rest: number) =>
    Array.from({ length: SIZES.attic }, (_, id) => `${id}`).filter((id) => Number(id) % 11 === rest);
  Object.assign(profile.live, {
    hiddenCategoryKeys: ['live:category:3'],
    hiddenItemIds: ids(1),
    adultProtectedItemIds: ids(2),
    adultAllowedItemIds: ids(3),
    adultProtectedCategoryKeys: ['live:category:5'],
    epgChannelIdByItemId: { 0: 'one.uk' },
  });
  customization = { version: 1, profiles: { attic: profile } };
  // Without a new revision, ProfilePages would go on from positions that the former case recorded
  // under the same key, when other items were left out.
  catalogRevision += 1;
}

function isShown({ id, categoryId, isAdult }: LibraryChannel, includeAdult: boolean): boolean {
  const rest = Number(id) % 11;
  if (categoryId === '3' || rest === 1) return false;
  // The flag of an item beats that of its category, which beats the provider's. Channel 47 is in
  // protected category 5 but has rest 3, so it is shown; channel 19, in the same category with
  // rest 8, is not.
  return includeAdult || !(rest === 2 || (rest !== 3 && (categoryId === '5' || isAdult)));
}

beforeAll(async () => {
  for (const [providerId, size] of Object.entries(SIZES)) {
    const session = await beginProviderLibraryImport(providerId, { section: 'live' });
    // Names repeat after 90 ids and are alike in all libraries, so the merged list is full of
    // equal names.
    const channels = Array.from({ length: size }, (_, id) => ({
      id: `${id}`,
      name: `Channel ${(id * 7) % 90}`,
      url: `http://tv.example/${id}`,
      categoryId: `${id % 7}`,
      isAdult: id % 5 === 0,
    }));
    for (let start = 0; start < size; start += 1_000) {
      await session.insertChannelsBatch(channels.slice(start, start + 1_000));
    }
    await session.commit();
  }
});

/** All that is to be shown, in the providers' own orders. */
async function shownChannels(includeAdult: boolean) {
  const lists = profiles.map(async (profile) => {
    // Adult items are read too and left out below, so the expected list doesn't depend on the
    // database's own adult filter.
    const channels = await queryChannels(profile.id, { includeAdult: true, limit: 60_000 });
    const isCustomized = profile.id in customization.profiles;
    return channels
      .filter((each) => (isCustomized ? isShown(each, includeAdult) : includeAdult || !each.isAdult))
      .map((each) => scopeProviderLibraryItem(each, profile));
  });
  return (await Promise.all(lists)).flat();
}

const idsOf = (channels: LibraryChannel[]) => channels.map(({ id }) => id);

test.each([
  ['as they came', () => {}],
  ['as the user made them', customizeAttic],
])('pages of one and of several libraries %s are cut from one list', async (_, arrange) => {
  // This must come first, as `shownChannels` and the queries both read the customisation that it
  // sets.
  arrange();
  for (const includeAdult of [false, true]) {
    const shown = await shownChannels(includeAdult);
    const ofAttic = idsOf(shown.filter(({ providerId }) => providerId === 'attic'));
    // Only the merged list is sorted; the pages of a single library keep the provider's order.
    const ofAll = idsOf(shown.toSorted(compareProviderLibraryItems));
    // Far away, forwards as screens read them, then back and somewhere.
    for (const offset of [2_030, 0, 100, 200, 300, 1_300, 150, 777, 99, ofAll.length - 30, 9_000]) {
      const page = { includeAdult, offset, limit: 100 };
      // Both requests run at once and use the same recorded positions for "attic", so this also
      // covers reads that overlap.
      const [attic, all] = await Promise.all([
        access.queryLiveChannels({ ...page, providerId: 'attic' }),
        access.queryLiveChannels(page),
      ]);
      expect(idsOf(attic)).toEqual(ofAttic.slice(offset, offset + 100));
      // Past the end a slice is empty: at offset 9,000, beyond all 3,940 channels, an empty page
      // is expected.
      expect(idsOf(all)).toEqual(ofAll.slice(offset, offset + 100));
    }
  }
});
