import { logger } from '../../core/logging/logger';
import * as catalogueReads from '../../library/catalogue/catalogueReads';
import type { CollectionItem } from '../../library/collectionTypes';
import { resolveAdultItemFlag } from '../../library/customization/adultFlags';
import { getLibraryCategoryKey } from '../../library/customization/categoryKeys';
import { getRawProviderItemId, getScopedProviderId } from '../../library/keys/itemIdentity';
import { parseLibraryKey } from '../../library/keys/libraryKey';
import { readLibraryItem } from '../../library/libraryReads';
import type { LibrarySection } from '../../library/libraryTypes';
import type { PlaybackStream } from '../../library/playback/PlaybackStream';
import type { StateReads } from '../StateReads';

/** What can be asked whether it is adult. */
export type AdultContentQuestion = Pick<
  PlaybackStream,
  'id' | 'type' | 'providerId' | 'providerItemId' | 'libraryKey' | 'seriesId' | 'categoryId' | 'isAdult'
>;

function sectionOfType(type: string): LibrarySection {
  if (type === 'movie') return 'vod';
  return type === 'vod' || type === 'series' ? type : 'live';
}

/** An episode is judged by its series. */
function getJudgedItemId(item: AdultContentQuestion): string {
  if (item.type !== 'series' || !item.seriesId) return getRawProviderItemId(item);
  return parseLibraryKey(item.seriesId)?.itemId ?? item.seriesId;
}

/** Judges streams and collection entries by what the library and the user say of them now. */
export class ItemClassifier {
  readonly #state;

  constructor(state: Pick<StateReads, 'getCurrentProfile' | 'getLibraryCustomization'>) {
    this.#state = state;
  }

  readonly resolveAdultContent = async (item: AdultContentQuestion): Promise<boolean> => {
    const providerId = getScopedProviderId(item, this.#state.getCurrentProfile()?.id);
    if (!providerId) return item.isAdult === true;
    const itemId = getJudgedItemId(item);
    const section = sectionOfType(item.type);
    const customization = this.#state.getLibraryCustomization().profiles[providerId]?.[section];
    const record = await readLibraryItem(catalogueReads, providerId, section, itemId).catch((error) => {
      logger.warn('[ProviderLibrary] Failed to resolve adult classification', error);
      return null;
    });
    return resolveAdultItemFlag(section, customization, itemId, item, record);
  };

  /** Whether the user hides the favourite's item or its category. */
  readonly isFavoriteHidden = async (favorite: CollectionItem): Promise<boolean> => {
    const { providerId, providerItemId: itemId, type } = favorite;
    const customization = this.#state.getLibraryCustomization().profiles[providerId]?.[type];
    if (!customization) return false;
    if (customization.hiddenItemIds.includes(itemId)) return true;
    if (customization.hiddenCategoryKeys.length === 0) return false;
    const record = await readLibraryItem(catalogueReads, providerId, type, itemId);
    return record !== null && customization.hiddenCategoryKeys.includes(getLibraryCategoryKey(type, record));
  };
}
