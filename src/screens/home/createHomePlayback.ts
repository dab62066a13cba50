/*
 * Turns a press on the dashboard into playback or a details page. Movies and series open their
 * details from here, while recent entries and favourites are left to the entry playback. The key
 * of the tile travels along as the place to return to.
 */
import { createEntryPlayback, type EntryPlaybackServices } from '../../browse/createEntryPlayback';
import type { LibraryMovie, LibrarySeries } from '../../library/libraryTypes';
import { movieToPlaybackStream } from '../../library/playback/movieToPlaybackStream';
import { titleDetails } from '../../library/playback/titleDetails';
import type { FeaturedRecommendation } from './featuredRecommendation';
import { HERO_KEY, type HomeTile } from './homeTiles';

/** What pressing something on the dashboard leads to: the player, or the details of the title. */
export function createHomePlayback(services: EntryPlaybackServices) {
  const entries = createEntryPlayback({ returnTab: 'home', leading: 'entry' }, services);
  // The featured title passes no key, so `returnContentKey` is undefined for it.
  const openTitleDetails = (item: LibraryMovie | LibrarySeries, returnContentKey?: string) =>
    entries.openDetails({ ...titleDetails(item), returnContentKey });

  // Each check of `kind` narrows `item` as well, which leaves a favourite for the last branch.
  async function press({ kind, key, item }: HomeTile): Promise<void> {
    if (kind === 'movie' || kind === 'series') openTitleDetails(item, key);
    else if (kind === 'recent') await entries.pressRecent(item, key);
    else await entries.pressFavorite(item, key);
  }

  return {
    /** A title that the library cannot find any more does nothing. */
    pressTile: (tile: HomeTile): void => void press(tile).catch(() => {}),

    openTileDetails({ kind, key, item }: HomeTile): void {
      if (kind === 'movie' || kind === 'series') openTitleDetails(item, key);
      else entries.openEntryDetails(item, key);
    },

    playFeatured({ kind, item }: FeaturedRecommendation) {
      // A movie can start at once only with a stream address or a locator, and an empty
      // `streamUrl` counts as none. A series has no single stream to start, so it opens its
      // details.
      if (kind === 'series' || (!item.streamUrl && !item.playbackLocator)) return openTitleDetails(item);
      entries.play(movieToPlaybackStream(item), HERO_KEY);
    },

    openFeaturedDetails: ({ item }: FeaturedRecommendation): void => openTitleDetails(item),
  };
}

export type HomePlayback = ReturnType<typeof createHomePlayback>;
