import type { FavoriteItem } from '../collectionTypes';
import type { LibraryKey, M3UIdentityAlias } from '../libraryTypes';
import type { AliasScope } from './AliasChains';

/** What has become of a category, which is a group of the playlist. */
export interface CategoryMove extends AliasScope {
  categoryId: string;
  /** These stand in its place. */
  heirs: string[];
  /** These are new and have parts of it: they are locked if all are that they have parts of. */
  partedCategoryIds: string[];
  /** If it was locked, so are these items, wherever they are now, … */
  leftItemIds: string[];
  /** … and these are not, though its lock holds where they are. */
  strangeItemIds: string[];
  /** Its name stands for something else now. */
  isOutdated: boolean;
  /**
   * Its films stood among the channels: if they were locked or hidden there, so is it here. One without an id stands for
   * all that have come here before: only their locked films and favourites follow.
   */
  wasOfChannels: boolean;
}

/** What a channel of earlier versions is now: a film, or the series that it is an episode of. */
export interface FilmOfChannel extends Omit<FavoriteItem, 'id' | 'addedAt'> {
  channelId: string;
  channelKey: LibraryKey;
}

/** What has become of an item or of a category between two versions of its playlist. */
export type PlaylistChange = M3UIdentityAlias | CategoryMove;

export const isCategoryMove = (change: PlaylistChange): change is CategoryMove => 'categoryId' in change;

export const listItemAliases = (changes: readonly PlaylistChange[]): M3UIdentityAlias[] =>
  changes.filter((change): change is M3UIdentityAlias => !isCategoryMove(change));
