/*
 * Decides whether an item counts as adult and whether a favourite is hidden, from the library's
 * record and the user's customization. Each question is first reduced to a provider, a section and
 * the id of the item that is judged, which for episodes and recordings is their parent. The full
 * adult check reads the record and then hands over to the synchronous one, which can also be asked
 * alone. Profile and customization are fetched from the state at each question, so edits count
 * from the next one on.
 */
import { logger } from '../../core/logging/logger';
import * as catalogueReads from '../../library/catalogue/catalogueReads';
import type { CollectionItem } from '../../library/collectionTypes';
import { resolveAdultItemFlag } from '../../library/customization/adultFlags';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import { getRawProviderItemId, getScopedProviderId } from '../../library/keys/itemIdentity';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import { type LibraryItem, readLibraryItem } from '../../library/libraryReads';
import type { LibrarySection } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import { readRecordingId } from '../../library/playback/readRecordingId';
import type { StateReads } from '../StateReads';

/** What can be asked whether it is adult. */
export type AdultContentQuestion = Pick<
  PlaybackStream,
  'id' | 'type' | 'providerId' | 'providerItemId' | 'libraryKey' | 'seriesId' | 'categoryId' | 'isAdult'
>;

/**
 * Stream types are wider than library sections: "movie" means "vod", and whatever is neither a
 * film nor a series is treated as live.
 */
function sectionOfType(type: string): LibrarySection {
  if (type === 'movie') return 'vod';
  return type === 'vod' || type === 'series' ? type : 'live';
}

/** An episode is judged by its series, a recording by its channel. */
function getJudgedItemId(item: AdultContentQuestion): string {
  // The scoped id "home:series:9" becomes "9". A series id that does not parse as a library key is
  // used as it stands.
  if (item.type === 'series' && item.seriesId) return parseLibraryKey(item.seriesId)?.itemId ?? item.seriesId;
  const itemId = getRawProviderItemId(item);
  return readRecordingId(itemId)?.channelId ?? itemId;
}

/** Judges streams and collection entries by what the library and the user say of them now. */
export class ItemClassifier {
  readonly #state;

  constructor(state: Pick<StateReads, 'getCurrentProfile' | 'getLibraryCustomization'>) {
    this.#state = state;
  }

  readonly resolveAdultContent = async (item: AdultContentQuestion): Promise<boolean> => {
    const providerId = this.#providerIdOf(item);
    // Without a provider there is neither a record nor a customization to consult, so the item's
    // own flag decides.
    if (!providerId) return item.isAdult === true;
    const section = sectionOfType(item.type);
    // A failed read is logged and counts as no record. The judgement then rests on the item and
    // the customization instead of failing the caller.
    const record = await readLibraryItem(catalogueReads, providerId, section, getJudgedItemId(item)).catch(
      (error) => {
        logger.warn('[ProviderLibrary] Failed to resolve adult classification', error);
        return null;
      },
    );
    return this.isMarkedAdult(item, record);
  };

  /** By what the item says itself, for as long as the library has not been asked for its record. */
  readonly isMarkedAdult = (item: AdultContentQuestion, record?: LibraryItem | null): boolean => {
    // Section and judged id must be derived as in the full check, or the customization would be
    // applied to another item than the record.
    const section = sectionOfType(item.type);
    const customizations = this.#state.getLibraryCustomization().profiles;
    const customization = customizations[this.#providerIdOf(item) ?? '']?.[section];
    return resolveAdultItemFlag(section, customization, getJudgedItemId(item), item, record);
  };

  /** Whether the user hides the favourite's item or its category. */
  readonly isFavoriteHidden = async (favorite: CollectionItem): Promise<boolean> => {
    const { providerId, type } = favorite;
    const itemId = getJudgedItemId(favorite);
    const customization = this.#state.getLibraryCustomization().profiles[providerId]?.[type];
    if (!customization) return false;
    // The cheap checks come first: the library is read for the category only if the item is not
    // hidden itself and some category is. A failed read rejects here, unlike in the adult check.
    if (customization.hiddenItemIds.includes(itemId)) return true;
    if (customization.hiddenCategoryKeys.length === 0) return false;
    const record = await readLibraryItem(catalogueReads, providerId, type, itemId);
    // An item that the library no longer has belongs to no known category and so does not count as
    // hidden.
    return record !== null && customization.hiddenCategoryKeys.includes(getLibraryCategoryKey(type, record));
  };

  #providerIdOf(item: AdultContentQuestion): string | undefined {
    // The current profile is offered for items that name no provider, such as a bare id "5".
    return getScopedProviderId(item, this.#state.getCurrentProfile()?.id);
  }
}
